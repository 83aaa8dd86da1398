import type { Size, StoryStroke } from './storyEdits'

/** Draws lines of two points and more, the stroke's later part only when told so. */
export function drawStroke(
  surface: CanvasRenderingContext2D,
  { color, widthUnit, points }: StoryStroke,
  { width, height }: Size,
  from = 0,
): void {
  if (points.length - from < 2) return
  surface.lineCap = surface.lineJoin = 'round'
  surface.lineWidth = widthUnit * width
  surface.strokeStyle = color
  surface.beginPath()
  for (let at = from; at < points.length; at += 1)
    surface.lineTo(points[at]!.x * width, points[at]!.y * height)
  surface.stroke()
}
