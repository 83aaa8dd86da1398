const longestSide = 320
const darkest = 12

/** The frame that a round video shows, unless it is dark or can't be read. */
export function captureCirclePoster(video: HTMLVideoElement): string | null {
  const side = Math.min(video.videoWidth, video.videoHeight)
  if (!side) return null
  const canvas = document.createElement('canvas')
  const size = (canvas.width = canvas.height = Math.min(side, longestSide))
  const left = (video.videoWidth - side) / 2
  const top = (video.videoHeight - side) / 2
  try {
    const drawing = canvas.getContext('2d')!
    drawing.drawImage(video, left, top, side, side, 0, 0, size, size)
    return brightness(drawing.getImageData(0, 0, size, size).data) < darkest
      ? null
      : canvas.toDataURL('image/jpeg', 0.7)
  } catch {
    return null // the video comes from another origin
  }
}

/** From 0 to 255, by some of the pixels. */
function brightness(pixels: Uint8ClampedArray): number {
  let sum = 0
  let count = 0
  for (let at = 0; at < pixels.length; at += 97 * 4) {
    sum += (pixels[at]! + pixels[at + 1]! + pixels[at + 2]!) / 3
    count += 1
  }
  return sum / count
}
