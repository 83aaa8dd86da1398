import { onScopeDispose, readonly, ref } from 'vue'
import { holdSession } from '@/core/session/generation'
import { tellElsewhere } from '@/core/ui/problem'

const lifeMs = 2500

/**
 * A short text over the conversation. A newer one takes the place of the one on show. Whoever has left the chat reads it
 * elsewhere, after the chat's name.
 */
export function useNotice(chatName: () => string) {
  const notice = ref('')
  const holds = holdSession()
  let isOpen = true
  let timer: ReturnType<typeof setTimeout> | undefined

  function showNotice(text: string): void {
    if (!isOpen) return void (holds() && tellElsewhere(chatName(), text))
    clearTimeout(timer)
    notice.value = text
    timer = setTimeout(() => (notice.value = ''), lifeMs)
  }
  onScopeDispose(() => {
    isOpen = false
    clearTimeout(timer)
  })

  return { notice: readonly(notice), showNotice }
}
