import { onScopeDispose, watch, type Ref } from 'vue'
import './cameraPreview.css'

const holders = new Set<symbol>()
const mark = () => document.documentElement.classList.toggle('camera-preview-active', holders.size > 0)

/** The phone draws its camera behind the page: the page lets it through while anybody's `isShown` is true. */
export function useCameraPreviewMark(isShown: Readonly<Ref<boolean>>): void {
  const holder = Symbol()
  const hold = (isHeld: boolean) => {
    if (isHeld) holders.add(holder)
    else holders.delete(holder)
    mark()
  }
  watch(isShown, hold, { immediate: true })
  onScopeDispose(() => hold(false))
}
