// The community whose channels are on screen, or lie under the open chat: there a closed chat leads back to.
import { computed, onScopeDispose, shallowRef, type ComputedRef } from 'vue'
import { useRoute, useRouter, type RouteLocationNormalizedLoaded as Location } from 'vue-router'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useCommunitiesStore } from './communitiesStore'

/** How the user came to a chat or a community. Its entry in the browser's history holds it, for Back and a reload. */
interface Way {
  /** A page that replaces another inherits its history state, and with it a way that is not its own. */
  page: string
  /** The community that was there before. Under a chat that is no channel it still is. */
  communityId: string | null
  /** The community was opened from a chat that has nothing to do with it. */
  isFromChat: boolean
}

const way = shallowRef<Way | null>(null)

const wayTo = ({ path }: Location): Way | null => {
  const held = (history.state as { __communityWay?: Way } | null)?.__communityWay
  return held?.page === path ? held : null
}

/** Nothing when the chat lies over the list, as it does for whoever is no longer in the community. */
export function communityUnder(conversationId: number): string | null {
  const conversation = useConversationsStore().byId.get(conversationId)
  const id = conversation?.type === 'community' ? conversation.communityId : way.value?.communityId
  const communities = useCommunitiesStore()
  return id && (communities.byId(id) || !communities.loaded) ? id : null
}

/** An open community leads back to that chat. */
export const isOpenedFromChat = (): boolean => way.value?.isFromChat ?? false

function communityOf({ name, params }: Pick<Location, 'name' | 'params'>): string | null {
  if (name === 'messenger-community') return [params.communityId].flat()[0] || null
  return name === 'messenger-conversation' ? communityUnder(Number(params.conversationId)) : null
}

/** For the page that shows chats and communities over each other. */
export function useOpenCommunity(): ComputedRef<string | null> {
  const route = useRoute()
  const router = useRouter()

  way.value = wayTo(route)
  const stop = router.afterEach((to, from, failure) => {
    if (failure || (to.name !== 'messenger-conversation' && to.name !== 'messenger-community')) return
    const held = wayTo(to)
    if (held) return void (way.value = held)
    const communityId = communityOf(from)
    const isStepOn = router.options.history.state.back === from.fullPath
    const isFromChat =
      to.name === 'messenger-community' &&
      (from.name === 'messenger-community'
        ? isOpenedFromChat() // one took the place of the other
        : isStepOn && from.name === 'messenger-conversation' && communityId !== communityOf(to))
    way.value = { page: to.path, communityId, isFromChat }
    history.replaceState({ ...history.state, __communityWay: way.value }, '')
  })
  onScopeDispose(stop)

  return computed(() => communityOf(route))
}
