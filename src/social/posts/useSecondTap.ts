import { onScopeDispose, readonly, ref } from 'vue'

const sureMs = 3000

/** For what is not taken back easily: the first tap asks, and a second one within three seconds does it. */
export function useSecondTap(act: () => void) {
  const isAsking = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  function forget(): void {
    clearTimeout(timer)
    isAsking.value = false
  }
  function tap(): void {
    const isSure = isAsking.value
    forget()
    if (isSure) return act()
    isAsking.value = true
    timer = setTimeout(forget, sureMs)
  }
  onScopeDispose(forget)

  return { isAsking: readonly(isAsking), tap, forget }
}
