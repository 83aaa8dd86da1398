// The community whose channels are on screen, or lie under the open chat: there a closed chat leads back to.
import { computed, onScopeDispose, shallowRef, type ComputedRef } from 'vue'
import { useRoute, useRouter, type RouteLocationNormalizedLoaded as Location } from 'vue-router'
import { useConversationsStore } from '@/messages/conversationsStore'

interface Marker {
  /** A page that replaces another inherits its history state, and with it a marker that is not its own. */
  page: string
  communityId: string | null
}

const markerOf = (state: unknown): Marker | undefined =>
  (state as { __communityBefore?: Marker } | null)?.__communityBefore

/** The community that was there when this page was opened. Under a chat that is no channel it still is. */
const before = shallowRef<string | null>(null)

/** Nothing when the chat lies over the list. */
export function communityUnder(conversationId: number): string | null {
  const conversation = useConversationsStore().byId.get(conversationId)
  return conversation?.type === 'community' ? conversation.communityId : before.value
}

/** Such a community leads back to the chat over which it was opened. */
export const isFromElsewhere = (communityId: string): boolean => before.value !== communityId

function communityOf({ name, params }: Pick<Location, 'name' | 'params'>): string | null {
  if (name === 'messenger-community') return [params.communityId].flat()[0] || null
  return name === 'messenger-conversation' ? communityUnder(Number(params.conversationId)) : null
}

/** For the page that shows chats and communities over each other. */
export function useOpenCommunity(): ComputedRef<string | null> {
  const route = useRoute()
  const router = useRouter()

  const marker = markerOf(history.state)
  before.value = marker?.page === route.path ? marker.communityId : null
  const stop = router.afterEach((to, from, failure) => {
    if (failure || (to.name !== 'messenger-conversation' && to.name !== 'messenger-community')) return
    const marker = markerOf(history.state)
    // Back and Forward find what was there.
    if (marker?.page === to.path) before.value = marker.communityId
    else {
      before.value = communityOf(from)
      const __communityBefore: Marker = { page: to.path, communityId: before.value }
      history.replaceState({ ...history.state, __communityBefore }, '')
    }
  })
  onScopeDispose(stop)

  return computed(() => communityOf(route))
}
