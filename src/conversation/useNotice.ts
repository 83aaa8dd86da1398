import { onScopeDispose, readonly, ref } from 'vue'

const lifeMs = 2500

/** A short text over the conversation. A newer one takes the place of the one on show. */
export function useNotice() {
  const notice = ref('')
  let timer: ReturnType<typeof setTimeout> | undefined

  function showNotice(text: string): void {
    clearTimeout(timer)
    notice.value = text
    timer = setTimeout(() => (notice.value = ''), lifeMs)
  }
  onScopeDispose(() => clearTimeout(timer))

  return { notice: readonly(notice), showNotice }
}
