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
  (state as { __communityUnder?: Marker } | null)?.__communityUnder

/** Under a chat that is no channel lies what its user came from. */
const under = shallowRef<string | null>(null)

/** Nothing when the chat lies over the list. */
export function communityUnder(conversationId: number): string | null {
  const conversation = useConversationsStore().byId.get(conversationId)
  return conversation?.type === 'community' ? conversation.communityId : under.value
}

function communityOf({ name, params }: Pick<Location, 'name' | 'params'>): string | null {
  if (name === 'messenger-community') return [params.communityId].flat()[0] || null
  return name === 'messenger-conversation' ? communityUnder(Number(params.conversationId)) : null
}

/** For the page that shows chats and communities over each other. */
export function useOpenCommunity(): ComputedRef<string | null> {
  const route = useRoute()
  const router = useRouter()

  under.value = markerOf(history.state)?.page === route.path ? markerOf(history.state)!.communityId : null
  const stop = router.afterEach((to, from, failure) => {
    if (failure || to.name !== 'messenger-conversation') return
    const marker = markerOf(history.state)
    // Back and Forward find what was there.
    if (marker?.page === to.path) under.value = marker.communityId
    else {
      under.value = communityOf(from)
      const __communityUnder: Marker = { page: to.path, communityId: under.value }
      history.replaceState({ ...history.state, __communityUnder }, '')
    }
  })
  onScopeDispose(stop)

  return computed(() => communityOf(route))
}
