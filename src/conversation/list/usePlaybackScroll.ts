import { nextTick, watch } from 'vue'
import { voicePlaybackStore } from '@/messages/voicePlaybackStore'

/** Takes the list to the playing message when the player asks for it. `scrollTo` answers whether the message is there. */
export function usePlaybackScroll(
  conversationId: number,
  messageCount: () => number,
  scrollTo: (messageId: number) => boolean,
): void {
  let awaitedId: number | null = null

  async function tryScroll(): Promise<void> {
    await nextTick()
    if (awaitedId !== null && scrollTo(awaitedId)) awaitedId = null
  }

  function follow(): void {
    const request = voicePlaybackStore.scrollRequest
    if (request?.conversationId !== conversationId) return
    awaitedId = request.messageId
    void tryScroll()
  }
  // A voice note plays on while its chat is opened; only who follows a circle out of its window wants to see it.
  if (voicePlaybackStore.kind === 'circle') follow()
  watch(() => voicePlaybackStore.scrollRequest, follow)
  watch(messageCount, tryScroll)
}
