/** iPhones up to iOS 17 draw nothing on a canvas of more pixels. */
const mostPixels = 4096 * 4096

/** What a picture of this size has to be scaled by to fit on a canvas. */
export const canvasScale = (width: number, height: number): number =>
  Math.min(1, Math.sqrt(mostPixels / (width * height)))
