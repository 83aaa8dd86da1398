import { onMounted, onScopeDispose, readonly, ref, type Ref } from 'vue'
import { onLookChange } from './platform/lifecycle'

let inForeground = true

/** Push notifications keep this up to date on phones; in a browser the app always counts as in front. */
export const setAppForegroundFlag = (value: boolean): void => void (inForeground = value)
export const isAppInForeground = (): boolean => inForeground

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
