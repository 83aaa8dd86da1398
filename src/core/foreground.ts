import { onMounted, onScopeDispose, readonly, ref, type Ref } from 'vue'
import { onActiveChange } from './platform/lifecycle'

let inForeground = true

/** Push notifications keep this up to date on phones; in a browser the app always counts as in front. */
export const setAppForegroundFlag = (value: boolean): void => void (inForeground = value)
export const isAppInForeground = (): boolean => inForeground

/** Whether somebody looks at the app, for as long as the calling component lives. */
export function useAppForeground(): Readonly<Ref<boolean>> {
  const isForeground = ref(true)
  const look = () => (isForeground.value = document.visibilityState === 'visible')
  let stop = () => {}
  onMounted(() => {
    look()
    document.addEventListener('visibilitychange', look)
    stop = onActiveChange((active) => (isForeground.value = active))
  })
  onScopeDispose(() => {
    document.removeEventListener('visibilitychange', look)
    stop()
  })
  return readonly(isForeground)
}
