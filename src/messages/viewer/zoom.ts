// How a zoomed picture lies on the screen: scaled about its middle, then moved by x and y. All distances are pixels of the
// screen and all points are measured from the screen's middle, so that a drag moves the picture as far as the finger.

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Zoom extends Point {
  scale: number
}

export const unzoomed: Zoom = { scale: 1, x: 0, y: 0 }

const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max)

export const clampScale = (scale: number): number => clamp(scale, 0.5, 5)

/** Zooms so that what lay under the point `from` comes to lie under `to`. */
export function zoomAbout(zoom: Zoom, scale: number, from: Point, to: Point = from): Zoom {
  const growth = scale / zoom.scale
  return { scale, x: to.x - (from.x - zoom.x) * growth, y: to.y - (from.y - zoom.y) * growth }
}

/** Small pictures are shown in their own size. */
export function fitInto(screen: Size, { width, height }: Size): Size {
  const factor = Math.min(screen.width / width, screen.height / height, 1)
  return { width: width * factor, height: height * factor }
}

/** No edge of the picture comes further in than the edge of the screen. */
export function keepOnScreen({ scale, x, y }: Zoom, picture: Size, screen: Size): Zoom {
  const roomX = Math.max(0, (picture.width * scale - screen.width) / 2)
  const roomY = Math.max(0, (picture.height * scale - screen.height) / 2)
  return { scale, x: clamp(x, -roomX, roomX), y: clamp(y, -roomY, roomY) }
}
