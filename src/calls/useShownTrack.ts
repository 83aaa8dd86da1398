import { watch } from 'vue'
import type { CallVideoTrack } from './CallMediaRoom'

/** Shows a camera's picture in a video element, whichever of the two is there first. */
export function useShownTrack(
  video: () => HTMLVideoElement | null,
  track: () => CallVideoTrack | null | undefined,
): void {
  watch(
    [video, track],
    ([element, shown], _before, onCleanup) => {
      if (!element || !shown) return
      shown.attach(element)
      onCleanup(() => void shown.detach(element))
    },
    { flush: 'post', immediate: true },
  )
}
