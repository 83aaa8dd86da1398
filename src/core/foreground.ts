import { onMounted, onScopeDispose, readonly, ref, type Ref } from 'vue'
import { onLookChange } from './platform/lifecycle'

let inForeground = true

/** Push notifications keep this up to date on phones. In a browser the page itself knows whether it is hidden. */
export const setAppForegroundFlag = (value: boolean): void => void (inForeground = value)
export const isAppInForeground = (): boolean =>
  inForeground && globalThis.document?.visibilityState !== 'hidden'

/** Whether somebody looks at the app, for as long as the calling component lives. */
export function useAppForeground(): Readonly<Ref<boolean>> {
  const isForeground = ref(true)
  let stop = () => {}
  onMounted(() => {
    isForeground.value = document.visibilityState === 'visible'
    stop = onLookChange((isLooking) => (isForeground.value = isLooking))
  })
  onScopeDispose(() => stop())
  return readonly(isForeground)
}
