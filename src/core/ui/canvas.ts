// Canvases on which photos are drawn to become new files.

/** With a white ground: in a JPEG, what is transparent would turn black for good. */
export function createSurface(width: number, height: number): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const surface = canvas.getContext('2d')
  if (!surface) throw new Error('no canvas')
  surface.fillStyle = 'white'
  surface.fillRect(0, 0, width, height)
  return surface
}

/** iPhones up to iOS 17 draw nothing on a canvas of more pixels. */
const mostPixels = 4096 * 4096

/** What a picture of this size has to be scaled by to fit on a canvas. */
export const canvasScale = (width: number, height: number): number =>
  Math.min(1, Math.sqrt(mostPixels / (width * height)))
