// Zooms the camera with two fingers, or with one that goes up and down.
import { computed, ref } from 'vue'
import { triggerHaptic } from '@/core/haptics'
import { CameraRecorder } from '@/core/platform/cameraRecorder'

interface Point {
  x: number
  y: number
}

export function useCircleZoom(isRecording: () => boolean) {
  const zoom = ref(1)
  const largest = ref(1)
  const fingers = new Map<number, Point>()
  let pinch: { distance: number; zoom: number } | null = null
  // The zoom last asked for. It runs ahead of `zoom` until the next frame, so several moves within
  // one frame add up.
  let wanted = 1
  let frame = 0

  const distance = (): number => {
    const [a, b] = [...fingers.values()]
    return a && b ? Math.hypot(a.x - b.x, a.y - b.y) : 0
  }

  /** At most once a frame. */
  function apply(next: number): void {
    // `largest` stays 1 until the camera tells its range, so until then nothing zooms.
    wanted = Math.min(largest.value, Math.max(1, next))
    // Later calls in the same frame only change `wanted`, which is read when the frame comes.
    frame ||= requestAnimationFrame(() => {
      frame = 0
      zoom.value = wanted
      CameraRecorder.setZoom({ zoom: wanted }).catch(() => {})
    })
  }

  function forget(): void {
    // Otherwise a waiting frame would still set the zoom after the recording has ended.
    cancelAnimationFrame(frame)
    frame = 0
    fingers.clear()
    pinch = null
  }

  return {
    label: computed(() => (zoom.value > 1.05 ? `${zoom.value.toFixed(1)}×` : '')),
    onPointerDown({ pointerId, clientX: x, clientY: y, target }: PointerEvent): void {
      if (!isRecording() || (target as Element).closest('button')) return
      fingers.set(pointerId, { x, y })
      if (fingers.size === 2) pinch = { distance: distance(), zoom: zoom.value }
    },
    onPointerMove({ pointerId, clientX: x, clientY: y }: PointerEvent): void {
      const before = fingers.get(pointerId)
      if (!before) return
      fingers.set(pointerId, { x, y })
      // Two fingers scale the zoom they began with: from 100 to 200 px apart, 1.5 becomes 3. A
      // distance of 0 is skipped, as it can't be divided by. One finger adds to `wanted`: with a
      // height of 800 and a largest zoom of 5, 100 px up adds 100 / 400 × 4 = 1.
      if (pinch?.distance) apply((pinch.zoom * distance()) / pinch.distance)
      else if (fingers.size === 1)
        apply(wanted + ((before.y - y) / (innerHeight / 2)) * Math.min(4, Math.max(0.5, largest.value - 1)))
    },
    onPointerUp({ pointerId }: PointerEvent): void {
      fingers.delete(pointerId)
      // The finger that stays goes on alone from its last position, without a jump.
      if (fingers.size < 2) pinch = null
    },
    /** What the camera says */
    changed(now: number, max: number): void {
      zoom.value = now
      largest.value = Math.max(1, max)
      // A report that comes while a frame is waiting must not undo what the fingers just asked
      // for.
      if (!frame) wanted = now
    },
    forget,
    resetZoom(): void {
      forget()
      CameraRecorder.resetZoom().catch(() => {})
      triggerHaptic('light')
    },
  }
}
