// The frame that is cut out of the photo. It is kept in fractions of the photo, whatever size that is drawn in.

export interface Crop {
  x: number
  y: number
  width: number
  height: number
}

/** The part of the frame that is held: its middle, or the corner on these sides. */
export type Grip = 'middle' | { right: boolean; bottom: boolean }

/** Width to height; a free frame has any. */
export const aspects = { free: null, '1:1': 1, '4:3': 4 / 3, '16:9': 16 / 9, '9:16': 9 / 16 }
export type Aspect = keyof typeof aspects

export const wholePhoto: Crop = { x: 0, y: 0, width: 1, height: 1 }
const smallest = 0.05

const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max)

/**
 * The largest frame of a shape, in the middle. Here and below `aspect` is the frame's width to its height, both in fractions:
 * 3/4 for a square in a photo of 4 to 3.
 */
export function largestCrop(aspect: number | null): Crop {
  if (!aspect) return wholePhoto
  const width = Math.min(1, aspect)
  const height = Math.min(1, 1 / aspect)
  return { x: (1 - width) / 2, y: (1 - height) / 2, width, height }
}

/** The frame after its grip was dragged by x and y; the corner across from a dragged one stays where it is. */
export function dragCrop(crop: Crop, grip: Grip, x: number, y: number, aspect: number | null): Crop {
  const { width, height } = crop
  if (grip === 'middle')
    return { ...crop, x: clamp(crop.x + x, 0, 1 - width), y: clamp(crop.y + y, 0, 1 - height) }

  const right = crop.x + width
  const bottom = crop.y + height
  const roomX = grip.right ? 1 - crop.x : right
  const roomY = grip.bottom ? 1 - crop.y : bottom
  const size = {
    width: clamp(grip.right ? width + x : width - x, smallest, roomX),
    height: clamp(grip.bottom ? height + y : height - y, smallest, roomY),
  }
  if (aspect) {
    size.width = clamp(size.width, smallest * Math.max(1, aspect), Math.min(roomX, roomY * aspect))
    size.height = size.width / aspect
  }
  return {
    ...size,
    x: grip.right ? crop.x : right - size.width,
    y: grip.bottom ? crop.y : bottom - size.height,
  }
}
