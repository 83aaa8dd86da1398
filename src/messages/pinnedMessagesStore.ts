// The pinned messages of each chat, newest pin first.
import { defineStore } from 'pinia'
import { shallowReactive, toRaw } from 'vue'
import { createLoader } from '@/core/async'
import type { t } from '@/core/i18n'
import { onUserDataReset } from '@/core/userDataReset'
import { messageTypePreviewText } from '@/data/messageDisplay'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import type { AttachmentType, MessageType, PinnedMessageItem } from '@/data/types'
import { fetchPinnedMessages, pinMessage, unpinMessage } from './pinsApi'

/**
 * One array for all chats without pins, so that `listFor` returns the same reference each time;
 * nobody may change it in place.
 */
const none: PinnedMessageItem[] = []

interface PinnedList {
  items: PinnedMessageItem[]
  canManage: boolean
}

/**
 * The map keeps one item per id, the later of two. Times are compared as text, which orders them
 * rightly only while all are written in one format; a missing one is '' and goes last. At equal
 * times the higher id comes first.
 */
const sorted = (items: PinnedMessageItem[]): PinnedMessageItem[] =>
  [...new Map(items.map((item) => [item.id, item])).values()].sort((a, b) =>
    a.pinnedAt === b.pinnedAt ? b.id - a.id : a.pinnedAt < b.pinnedAt ? 1 : -1,
  )

export const usePinnedMessagesStore = defineStore('messenger.pinnedMessages', () => {
  // Only setting or deleting an entry is noticed, not a change inside a list: every change has to
  // put a new object in.
  const lists = shallowReactive(new Map<number, PinnedList>())
  /** They fail when the service does not answer; what was loaded stays. */
  const { load: refresh, outdate } = createLoader(async (isCurrent, conversationId: number) => {
    const answer = await fetchPinnedMessages(conversationId)
    // A pin may have gone while the answer was on its way; an outdated answer would bring it back.
    if (!isCurrent()) return
    const items = sorted(answer.items)
    lists.set(conversationId, { items, canManage: answer.canManage })
    // Not waited for: the list shows at once, and names may follow.
    void usePeerProfilesStore().ensure(items.flatMap(({ senderId, pinnedBy }) => [senderId, pinnedBy]))
  })
  // The change itself has already happened, so a failed reading must not look like a refusal of
  // it; the old list stays.
  const refreshAfterChange = (conversationId: number) => refresh(conversationId).catch(() => {})

  // A chat loaded without pins has an entry too and is not asked for again. After a failure there
  // is none, so the next call tries once more.
  const ensure = async (conversationId: number): Promise<void> => {
    if (!lists.has(conversationId)) await refresh(conversationId)
  }

  /** After a drop of the connection. */
  const refreshLoaded = async (): Promise<void> =>
    void (await Promise.allSettled([...lists.keys()].map(refresh)))

  async function onRemotePinned({ conversationId }: { conversationId: number }): Promise<void> {
    if (lists.has(conversationId)) await refreshAfterChange(conversationId)
  }

  // Outdates even without a list, since the first one may be loading right now. `toRaw` reads
  // without tracking: an effect that calls this would otherwise depend on the very entry it sets.
  function onRemoteUnpinned(conversationId: number, messageId: number): void {
    outdate(conversationId)
    const list = toRaw(lists).get(conversationId)
    if (list)
      lists.set(conversationId, { ...list, items: list.items.filter((item) => item.id !== messageId) })
  }

  function onHistoryCleared(conversationId: number): void {
    outdate(conversationId)
    const list = toRaw(lists).get(conversationId)
    if (list) lists.set(conversationId, { ...list, items: none })
  }

  /** Its new text is to stand here too. */
  async function onMessageEdited(conversationId: number, messageId: number): Promise<void> {
    if (
      toRaw(lists)
        .get(conversationId)
        ?.items.some(({ id }) => id === messageId)
    )
      await refreshAfterChange(conversationId)
  }

  /** Fails when the service refuses. */
  async function pin(conversationId: number, messageId: number, notify: boolean): Promise<void> {
    await pinMessage(conversationId, messageId, notify)
    // The list is read anew because the time of pinning, by which it is sorted, comes from the
    // service.
    await refreshAfterChange(conversationId)
  }

  /** Likewise. */
  async function unpin(conversationId: number, messageId: number): Promise<void> {
    await unpinMessage(conversationId, messageId)
    onRemoteUnpinned(conversationId, messageId)
  }

  onUserDataReset(() => lists.clear())

  return {
    listFor: (conversationId: number): PinnedMessageItem[] => lists.get(conversationId)?.items ?? none,
    canManageFor: (conversationId: number): boolean => lists.get(conversationId)?.canManage ?? false,
    refresh,
    ensure,
    refreshLoaded,
    onRemotePinned,
    onRemoteUnpinned,
    onHistoryCleared,
    onMessageEdited,
    pin,
    unpin,
  }
})

/** Where the bar above the messages leads: to the next older pin, and at the oldest it stays. */
export function nextPinnedMessageId(
  items: readonly PinnedMessageItem[],
  current?: number | null,
): number | null {
  // Goes by message id, whatever the order of `items`. Without `current` it starts at the highest:
  // of 3, 9 and 5 that is 9, then 5, then 3, where nothing lower is found and the last id stands
  // in. No items give null.
  const ids = items.map(({ id }) => id).sort((a, b) => b - a)
  return (current ? ids.find((id) => id < current) : ids[0]) ?? ids.at(-1) ?? null
}

const typeOfAttachment: Record<AttachmentType, MessageType> = {
  image: 'image',
  video: 'video',
  audio: 'voice',
  file: 'file',
  sticker: 'sticker',
}

/** A pinned message in one line. */
export function pinnedPreviewText(
  { body, attachment, type, hasMedia }: PinnedMessageItem,
  translate: typeof t,
): string {
  const written = body.trim()
  if (written) return written
  if (attachment?.type === 'file' && attachment.fileName) return attachment.fileName
  // Media known only by `hasMedia` reads as a file, but only where the type says no more than
  // 'text'; a 'video_circle' keeps its own label.
  const kind = attachment ? typeOfAttachment[attachment.type] : type === 'text' && hasMedia ? 'file' : type
  return messageTypePreviewText({ type: kind, content: null }, translate)
}
