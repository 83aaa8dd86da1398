import { onScopeDispose } from 'vue'
import { chatApi } from '@/core/session/http'

const stopAfterMs = 2200

const pathOf = (conversationId: number): string => `/v1/chat/conversations/${conversationId}/typing`
const ignore = (): void => {}

const sendTypingStart = (conversationId: number): Promise<unknown> =>
  chatApi.post(pathOf(conversationId)).catch(ignore)
const sendTypingStop = (conversationId: number): Promise<unknown> =>
  chatApi.delete(pathOf(conversationId)).catch(ignore)

/** Tells the others in a chat that somebody is writing to them, and when that has stopped. */
export function useTypingNotifier() {
  /** The chat whose members believe so */
  let announced: number | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  /** Completes when the service knows; never fails. */
  async function flushStopTyping(): Promise<void> {
    clearTimeout(timer)
    const conversationId = announced
    announced = null
    if (conversationId !== null) await sendTypingStop(conversationId)
  }

  function notifyKeystroke(conversationId: number): void {
    if (!(conversationId > 0)) return
    if (announced !== conversationId) {
      void flushStopTyping()
      announced = conversationId
      void sendTypingStart(conversationId)
    }
    clearTimeout(timer)
    timer = setTimeout(flushStopTyping, stopAfterMs)
  }

  onScopeDispose(() => void flushStopTyping())
  return { notifyKeystroke, flushStopTyping }
}
