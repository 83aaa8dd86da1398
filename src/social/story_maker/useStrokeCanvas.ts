// The lines on the stage. While one is drawn only its new part is added, once a frame.
import { markRaw, onScopeDispose, watch, type Ref } from 'vue'
import { drawStroke } from './drawStrokes'
import {
  clamp,
  firstPen,
  newStoryEditId,
  type Size,
  type StoryEditorMode,
  type StoryEdits,
  type StoryStroke,
} from './storyEdits'

interface Stage {
  canvas: Readonly<Ref<HTMLCanvasElement | null>>
  size: () => Size
  edits: () => StoryEdits
  mode: () => StoryEditorMode
}

/**
 * Sum of the steps in x and y, as fractions of the stage: on one 400 px wide, a sideways step must
 * exceed 1.2 px.
 */
const leastDistance = 0.003

/**
 * A new stroke is pushed into the edits at once, and the changed length causes a full redraw. Its
 * later points trigger nothing, because the stroke is raw; move() asks for a frame that paints
 * just them.
 */
export function useStrokeCanvas({ canvas, size, edits, mode }: Stage) {
  let pen = firstPen
  let stroke: StoryStroke | null = null
  let drawnPoints = 0
  let frame = 0

  function redraw(): void {
    const surface = canvas.value?.getContext('2d')
    if (!surface) return
    // Above 2 the extra pixels are not drawn: 390 px at a ratio of 3 gives 780, not 1170.
    const ratio = Math.min(devicePixelRatio, 2)
    const [width, height] = [Math.round(size().width * ratio), Math.round(size().height * ratio)]
    // Setting a canvas size wipes it and resets its transform even if the value is the same, so it
    // is set only on change and before setTransform.
    if (surface.canvas.width !== width) surface.canvas.width = width
    if (surface.canvas.height !== height) surface.canvas.height = height
    surface.setTransform(ratio, 0, 0, ratio, 0, 0)
    surface.clearRect(0, 0, size().width, size().height)
    for (const one of edits().strokes) drawStroke(surface, one, size())
    // The stroke in progress is among those just drawn, so the next frame must go on from its end.
    drawnPoints = stroke?.points.length ?? 0
  }
  watch([() => edits().strokes.length, size, edits, mode, canvas], redraw, { flush: 'post' })

  function drawNewPart(): void {
    frame = 0
    const surface = canvas.value?.getContext('2d')
    if (!surface || !stroke) return
    // With 5 points drawn this passes 4, the last drawn point, so that the new part joins the old.
    drawStroke(surface, stroke, size(), Math.max(0, drawnPoints - 1))
    drawnPoints = stroke.points.length
  }
  onScopeDispose(() => cancelAnimationFrame(frame))

  function pointOf({ clientX, clientY }: PointerEvent) {
    const { left, top, width, height } = canvas.value!.getBoundingClientRect()
    return { x: clamp((clientX - left) / width, 0, 1), y: clamp((clientY - top) / height, 0, 1) }
  }

  function begin(event: PointerEvent): void {
    event.preventDefault()
    if (stroke || event.button !== 0) return
    // Moves keep coming when the finger leaves the canvas; pointOf then holds them at the edge.
    canvas.value!.setPointerCapture(event.pointerId)
    pointerId = event.pointerId
    // Points are many, and nobody but this canvas watches them.
    stroke = markRaw({ id: newStoryEditId(), ...pen, points: [pointOf(event)] })
    drawnPoints = 1
    edits().strokes.push(stroke)
  }
  let pointerId = 0

  function move(event: PointerEvent): void {
    if (!stroke || event.pointerId !== pointerId) return
    // A fast finger leaves several points between two frames.
    const events = event.getCoalescedEvents?.() ?? []
    for (const one of events.length ? events : [event]) {
      const point = pointOf(one)
      // Measured from the last point kept, not the last event, so slow movement adds up: two steps
      // of 0.002 give one point.
      const last = stroke.points.at(-1)!
      if (Math.abs(point.x - last.x) + Math.abs(point.y - last.y) > leastDistance) stroke.points.push(point)
    }
    if (stroke.points.length > drawnPoints) frame ||= requestAnimationFrame(drawNewPart)
  }

  function end(event: PointerEvent): void {
    if (!stroke || event.pointerId !== pointerId) return
    cancelAnimationFrame(frame)
    // Points still waiting for the cancelled frame are painted now, as drawNewPart does nothing
    // once stroke is null.
    drawNewPart()
    stroke = null
  }
  // The stroke stays in its edits; only further moves are ignored.
  watch([mode, edits], () => (stroke = null))

  return {
    on: { pointerdown: begin, pointermove: move, pointerup: end, pointercancel: end, pointerleave: end },
    // A stroke in progress has copied the old pen and keeps its look.
    setStyle: (color: string, widthUnit: number): void => void (pen = { color, widthUnit }),
  }
}
