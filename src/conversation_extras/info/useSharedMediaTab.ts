/*
 * Collects the shared messages or links of a chat in refs, one page after the other. `loadPage`
 * fetches without touching the lists and hands back a function that appends, which `load` calls
 * only if the list has not been reset meanwhile. A reset raises `turn`, and a request from an
 * earlier turn may change neither the lists nor the flags.
 */
import { ref, shallowRef } from 'vue'
import { currentUser } from '@/core/session/useAuth'
import type { Message } from '@/data/types'
import {
  fetchSharedLinks,
  fetchSharedMedia,
  type SharedLinkItem,
  type SharedMediaKind,
} from '@/messages/sharedMedia'

/** What a chat holds of one kind, the newest first, page by page. */
export function useSharedMediaTab(conversationId: () => number | null, kind: SharedMediaKind | 'link') {
  const messages = shallowRef<Message[]>([])
  const links = shallowRef<SharedLinkItem[]>([])
  const hasMore = ref(true)
  const isLoading = ref(false)
  const isLoadingMore = ref(false)
  const loadError = ref(false)
  /** Answers for a list that was emptied since are dropped: the pages between would be missing. */
  let turn = 0

  function reset(): void {
    turn += 1
    messages.value = []
    links.value = []
    hasMore.value = true
    // Requests of the earlier turn no longer clear these flags themselves; left at true,
    // `isLoadingMore` would block all later pages.
    loadError.value = isLoading.value = isLoadingMore.value = false
  }

  async function loadPage(id: number): Promise<() => boolean> {
    // Only one of the lists is filled, depending on `kind`. With 9 and 8 loaded the next request
    // asks for what is before 8.
    const ids = [...messages.value.map((message) => message.id), ...links.value.map((link) => link.messageId)]
    const before = ids.length ? { before_id: Math.min(...ids) } : {}
    if (kind === 'link') {
      const page = await fetchSharedLinks(id, before)
      return () => {
        links.value = [...links.value, ...page.links]
        return page.hasMore && page.links.length > 0
      }
    }
    const page = await fetchSharedMedia(id, kind, before, currentUser.value?.id ?? null)
    return () => {
      messages.value = [...messages.value, ...page.messages]
      // An empty page ends the paging even if the service promises more: the smallest id would
      // stay the same, and so would the request.
      return page.hasMore && page.messages.length > 0
    }
  }

  /** The first page, or the next one. */
  async function load(isFirst: boolean): Promise<void> {
    const id = conversationId()
    if (!id || (!isFirst && (!hasMore.value || isLoading.value || isLoadingMore.value))) return
    if (isFirst) reset()
    const mine = turn
    const isUnderWay = isFirst ? isLoading : isLoadingMore
    isUnderWay.value = true
    loadError.value = false
    try {
      const append = await loadPage(id)
      if (turn === mine) hasMore.value = append()
    } catch {
      if (turn !== mine) return
      loadError.value = true
      // A later page that failed can be asked for again by scrolling on; after a failed first page
      // only another first load helps.
      if (isFirst) hasMore.value = false
    } finally {
      if (turn === mine) isUnderWay.value = false
    }
  }

  return { messages, links, hasMore, isLoading, isLoadingMore, loadError, reset, load }
}
