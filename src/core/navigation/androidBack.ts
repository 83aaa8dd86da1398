import { onScopeDispose, watch, type Ref } from 'vue'
import { onBackButton } from '../platform/lifecycle'

/** Hands every press of the phone's Back button to `handler` while `active` is true. In a browser there is none. */
export function useAndroidBackButton(active: Readonly<Ref<boolean>>, handler: () => void): void {
  let stop = () => {}
  watch(
    active,
    (isActive) => {
      stop()
      stop = isActive ? onBackButton(handler) : () => {}
    },
    { immediate: true },
  )
  onScopeDispose(() => stop())
}
