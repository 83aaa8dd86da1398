import { computed } from 'vue'
import { useRoute, useRouter, type RouteLocationRaw, type Router } from 'vue-router'
import { waitAtMost } from '@/core/async'
import { longestStepMs, withoutOverlaySteps } from '@/core/navigation/overlayBack'
import { shellParts } from './shellParts'

/** The close under way: a second one would take another step back, and a chat opened meanwhile would be taken away. */
let closing: Promise<void> | undefined

let lastOpening = { conversationId: 0, at: 0 }

/** Whether the user has opened another conversation since a moment (in milliseconds): then what was under way for
 * this one must no longer take them back to it. */
export const wasOtherConversationOpenedSince = (moment: number, conversationId: number): boolean =>
  lastOpening.at > moment && lastOpening.conversationId !== conversationId

/** Leaves for the page that lies under this one, by a step back when it is the page before, whatever is open over it. */
export const leaveFor = (router: Router, next: RouteLocationRaw): Promise<void> =>
  withoutOverlaySteps(async () => {
    const { history } = router.options
    if (history.state.back !== router.resolve(next).fullPath) return router.replace(next)
    // Replaced, it would be there twice, and the next Back would seem to do nothing.
    const arrived = new Promise<void>((resolve) => {
      const stop = router.afterEach(() => {
        stop()
        resolve()
      })
    })
    router.back()
    await waitAtMost(longestStepMs, arrived)
  })

/** Opens, closes and names the conversation on screen. */
export function useMessengerConversationRoute() {
  const route = useRoute()
  const router = useRouter()

  const activeConversationId = computed(() => {
    if (route.name !== 'messenger-conversation') return null
    const id = Number([route.params.conversationId].flat()[0])
    return Number.isFinite(id) && id > 0 ? id : null
  })

  async function openConversation(conversationId: number): Promise<void> {
    lastOpening = { conversationId, at: Date.now() }
    await closing
    const wanted = String(conversationId)
    if (route.name === 'messenger-conversation' && route.params.conversationId === wanted) return
    await router.push({ name: 'messenger-conversation', params: { conversationId: wanted } })
  }

  async function close(inCommunity?: string): Promise<void> {
    const id = activeConversationId.value
    const communityId = inCommunity ?? (id === null ? null : shellParts.communityOf(id))
    await leaveFor(
      router,
      communityId ? { name: 'messenger-community', params: { communityId } } : { name: 'messenger' },
    )
  }

  /** Whoever closes a channel that is gone already has to name its community. */
  async function closeConversation(inCommunity?: string): Promise<void> {
    if (route.name !== 'messenger-conversation') return
    closing ??= close(inCommunity).finally(() => (closing = undefined))
    await closing
  }

  return {
    activeConversationId,
    isConversationOpen: computed(() => activeConversationId.value !== null),
    openConversation,
    closeConversation,
  }
}
