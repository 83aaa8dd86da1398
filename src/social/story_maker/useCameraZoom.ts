// Two fingers zoom the camera; how far it went is what the camera says.
import { onScopeDispose, ref } from 'vue'
import { CameraRecorder } from '@/core/platform/cameraRecorder'
import { listenTo } from '@/core/platform/listener'
import { clamp } from './storyEdits'
import { gripOf, useFingers } from './useFingers'

const ignore = () => {}

export function useCameraZoom() {
  const zoom = ref(1)
  // Until the camera has reported its limit, a pinch can ask for no more than 1.
  let largest = 1
  let start: { distance: number; zoom: number } | null = null

  onScopeDispose(
    listenTo(() =>
      CameraRecorder.addListener('zoomChanged', (now) => {
        zoom.value = now.zoom
        largest = now.max
      }),
    ),
  )

  const fingers = useFingers({
    changed(now) {
      // Each finger that comes or goes starts the measure anew from the current zoom, so the
      // picture does not jump.
      start = now.length < 2 ? null : { distance: gripOf(now).distance, zoom: zoom.value }
    },
    moved(now) {
      if (!start) return
      // From zoom 2, fingers going from 100 to 150 pixels apart ask for 3. `zoom` itself changes
      // only when the camera reports it.
      const wanted = (start.zoom * gripOf(now).distance) / start.distance
      CameraRecorder.setZoom({ zoom: clamp(wanted, 1, Math.max(1, largest)) }).catch(ignore)
    },
  })

  return {
    zoom,
    hold: fingers.hold,
    reset: (): void => void CameraRecorder.resetZoom().catch(ignore),
  }
}
