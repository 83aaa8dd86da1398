const laterMs = 300

/**
 * Gives a transparent picture a ground on which dark ink is seen, and white ink too: <img @load="layGround">. It comes later
 * than the picture, or every photo would begin with a flash.
 */
export async function layGround({ target, timeStamp }: Event): Promise<void> {
  const picture = target as HTMLImageElement
  const { src } = picture
  picture.style.background = '' // that of the picture before
  await picture.decode().catch(() => {})
  picture.decoding = 'sync' // or a better copy that takes its place would leave it empty for a moment
  // One that takes long to decode is drawn later still, after those beside it.
  const drawingMs = 3 * (performance.now() - timeStamp)
  setTimeout(() => {
    if (picture.src === src) picture.style.background = 'var(--picture-ground)'
  }, laterMs + drawingMs)
}
