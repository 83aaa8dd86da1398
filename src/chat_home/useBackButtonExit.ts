// The phone's Back button on the home screen: it closes what is open, goes back, and at the very beginning leaves the app
// when it is pressed twice.
import { onScopeDispose, readonly, ref, type Ref } from 'vue'
import { useAndroidBackButton } from '@/core/navigation/androidBack'
import { hideKeyboard, useKeyboardVisible } from '@/core/keyboard/keyboard'
import { hasOpenOverlays } from '@/core/navigation/overlayBack'
import { exitApp } from '@/core/platform/lifecycle'

const hintMs = 2000

/** The router counts its entries. */
const isFirstPage = (): boolean => !(Number(history.state?.position) > 0)

export function useBackButtonExit(isActive: Readonly<Ref<boolean>>) {
  const showExitHint = ref(false)
  const keyboardShown = useKeyboardVisible()
  let timer: ReturnType<typeof setTimeout> | undefined

  function hideHint() {
    clearTimeout(timer)
    showExitHint.value = false
  }
  onScopeDispose(hideHint)

  useAndroidBackButton(isActive, () => {
    if (keyboardShown.value) return hideKeyboard()
    if (hasOpenOverlays() || !isFirstPage()) return history.back()
    const isSecondPress = showExitHint.value
    hideHint()
    if (isSecondPress) return void exitApp().catch(() => {})
    showExitHint.value = true
    timer = setTimeout(hideHint, hintMs)
  })

  return { showExitHint: readonly(showExitHint) }
}
