// What a tap on a channel does: it opens the channel's conversation or, while chats are chosen, chooses it.
import { computed, inject, ref } from 'vue'
import { t } from '@/core/i18n'
import { useMovingOn } from '@/core/navigation/useMovingOn'
import { useMessengerConversationRoute } from '@/core/shell/useMessengerConversationRoute'
import { toast } from '@/core/ui/toast'
import { useConversationsStore } from '@/messages/conversationsStore'
import { fetchChannelConversationId } from './communityApi'
import { useNotificationMutesStore } from './notificationMutesStore'
import type { CommunityChannel } from './records'
import { targetPicker } from './targetPicker'

/**
 * Has to be called during a component's setup, because it injects the picker.
 */
export function useChannelOpening() {
  const conversations = useConversationsStore()
  const mutes = useNotificationMutesStore()
  const { openConversation } = useMessengerConversationRoute()
  // Null where no page provides a picker; a tap then always opens the channel.
  const picker = inject(targetPicker, null)
  /** Whose conversation is being looked up; the only one at a time. */
  const openingId = ref<string | null>(null)
  // Watches the picking state, so that a choice cancelled during a lookup makes that lookup count
  // as left behind.
  const wait = useMovingOn(() => picker?.active.value)

  // The conversations at hand come first, then what earlier lookups left in the mutes store. Null
  // means that the service has to be asked.
  const knownId = ({ id, community_id }: CommunityChannel): number | null =>
    conversations.byChannelId.get(id)?.id ?? mutes.channelConversationId(community_id, id)

  async function findConversationId(channel: CommunityChannel): Promise<number> {
    const { id: channelId, community_id } = channel
    const id = knownId(channel) ?? (await fetchChannelConversationId(community_id, channelId))
    // Kept before the record is loaded, so that `isChosen` and the next tap know the id even if
    // that fails.
    mutes.registerChannelConversation(community_id, channelId, id)
    // The chat opens without its record, too.
    if (!conversations.byId.get(id)?.channelId) await conversations.ensureConversation(id).catch(() => {})
    return id
  }

  async function take(conversationId: number): Promise<void> {
    if (picker?.active.value) picker.toggle(conversationId)
    else await openConversation(conversationId)
  }

  /** `found` is called when nothing can fail any more, just before the chat opens. */
  async function choose(channel: CommunityChannel, found = () => {}): Promise<void> {
    // A tap during a lookup is dropped, whichever channel it is on.
    if (openingId.value) return
    const known = conversations.byChannelId.get(channel.id)
    // With the conversation at hand there is nothing to wait for, so neither the lock nor the
    // check for moving on is needed.
    if (known) {
      found()
      return take(known.id)
    }
    // Has to start before the lookup, or leaving while it runs would go unnoticed.
    const movedOn = wait()
    openingId.value = channel.id
    try {
      const id = await findConversationId(channel)
      if (movedOn.aborted) return
      found()
      await take(id)
    } catch (error) {
      // Whoever has moved on is not bothered with an error about a channel they left.
      if (movedOn.aborted) return
      console.error('[CommunityPanel] channel not opened:', error)
      toast(t('messenger.communities.openChannelFailed'))
    } finally {
      // Runs after the early returns too; otherwise every later tap would be dropped.
      openingId.value = null
    }
  }

  return {
    openingId,
    choose,
    isPicking: computed(() => picker?.active.value ?? false),
    isChosen: (channel: CommunityChannel): boolean => {
      const id = knownId(channel)
      return id !== null && (picker?.selectedIds.value.includes(id) ?? false)
    },
  }
}
