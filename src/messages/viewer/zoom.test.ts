/*
 * Checks the zoom arithmetic on plain numbers, without a page. `seen` goes from picture to screen,
 * and the first test undoes that step to find the picture point under the fingers before zooming.
 */
import { expect, it } from 'vitest'
import { fitInto, keepOnScreen, unzoomed, zoomAbout, type Zoom } from './zoom'

/** Where a point of the unzoomed picture is seen. */
const seen = ({ scale, x, y }: Zoom, point: { x: number; y: number }) => ({
  x: point.x * scale + x,
  y: point.y * scale + y,
})

it.each([
  {
    name: 'from the whole picture',
    zoom: unzoomed,
    scale: 2.5,
    from: { x: 100, y: -40 },
    to: { x: 100, y: -40 },
  },
  {
    name: 'from a zoomed and moved one',
    zoom: { scale: 2, x: 60, y: -30 },
    scale: 3,
    from: { x: 20, y: 50 },
    to: { x: 20, y: 50 },
  },
  {
    name: 'out, while the fingers wander',
    zoom: { scale: 4, x: -200, y: 90 },
    scale: 1.5,
    from: { x: 70, y: 0 },
    to: { x: -10, y: 35 },
  },
])('what lies under the fingers stays there: $name', ({ zoom, scale, from, to }) => {
  // In the second row this is (-20, 40). Zooming to 3 moves the picture to (80, -70), and -20 * 3
  // + 80 = 20 and 40 * 3 - 70 = 50 are the fingers' place again.
  const under = { x: (from.x - zoom.x) / zoom.scale, y: (from.y - zoom.y) / zoom.scale }
  const at = seen(zoomAbout(zoom, scale, from, to), under)
  expect(at.x).toBeCloseTo(to.x)
  expect(at.y).toBeCloseTo(to.y)
})

it('moves a zoomed picture as far as its edges, and not at all where it fits', () => {
  const screen = { width: 400, height: 800 }
  const picture = fitInto(screen, { width: 1200, height: 600 })
  expect(picture).toEqual({ width: 400, height: 200 })
  expect(fitInto(screen, { width: 90, height: 60 })).toEqual({ width: 90, height: 60 })
  // At scale 3 the picture is 1200 by 600: 400 px of room to either side, none up or down, so -999
  // becomes -400 and 50 becomes 0.
  expect(keepOnScreen({ scale: 3, x: -999, y: 50 }, picture, screen)).toEqual({ scale: 3, x: -400, y: 0 })
})
