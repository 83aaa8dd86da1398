// Colour changes of a photo. On screen the web view makes them; `filterPixels` makes the same ones in a finished photo where
// the canvas cannot, as on iPhones.

type FilterName = 'brightness' | 'contrast' | 'saturate' | 'sepia' | 'grayscale' | 'hue-rotate' | 'opacity'
/** The amount is a share, for the hue an angle in degrees. */
export type Filter = readonly [name: FilterName, amount: number]

/** Their names are the same in every language. */
// prettier-ignore
export const presets: readonly { name: string; filters: readonly Filter[] }[] = [
  { name: 'Normal', filters: [] },
  { name: 'Vivid', filters: [['saturate', 1.6], ['contrast', 1.1]] },
  { name: 'Warm', filters: [['sepia', 0.3], ['saturate', 1.2], ['hue-rotate', -10]] },
  { name: 'Cool', filters: [['hue-rotate', 30], ['saturate', 0.9]] },
  { name: 'B&W', filters: [['grayscale', 1]] },
  { name: 'Fade', filters: [['opacity', 0.85], ['contrast', 0.85], ['brightness', 1.1]] },
  { name: 'Sharp', filters: [['contrast', 1.3], ['brightness', 0.95]] },
]

/** In percent */
export const neutral = { brightness: 100, contrast: 100, saturation: 100 }
export type Adjustments = typeof neutral

export function filtersOf(
  { brightness, contrast, saturation }: Adjustments,
  preset: (typeof presets)[number],
): Filter[] {
  const adjusted: Filter[] = [
    ['brightness', brightness / 100],
    ['contrast', contrast / 100],
    ['saturate', saturation / 100],
  ]
  return [...adjusted.filter(([, amount]) => amount !== 1), ...preset.filters]
}

/** As style sheets and canvases read it. */
export const filterText = (filters: readonly Filter[]): string =>
  filters.map(([name, amount]) => `${name}(${amount}${name === 'hue-rotate' ? 'deg' : ''})`).join(' ') ||
  'none'

/** Row by row: how much of the old red, green and blue goes into the new red, green and blue. */
// prettier-ignore
type Matrix = readonly [number, number, number, number, number, number, number, number, number]

const same: Matrix = [1, 0, 0, 0, 1, 0, 0, 0, 1]
const grey: Matrix = [0.213, 0.715, 0.072, 0.213, 0.715, 0.072, 0.213, 0.715, 0.072]
const sepia: Matrix = [0.393, 0.769, 0.189, 0.349, 0.686, 0.168, 0.272, 0.534, 0.131]
const quarterTurn: Matrix = [-0.213, -0.715, 0.928, 0.143, 0.14, -0.283, -0.787, 0.715, 0.072]

const mix = (...parts: [share: number, matrix: Matrix][]): Matrix =>
  same.map((_, at) => parts.reduce((sum, [share, matrix]) => sum + share * matrix[at]!, 0)) as [...Matrix]

function matrixOf([name, amount]: Filter): Matrix {
  const angle = (amount * Math.PI) / 180
  switch (name) {
    case 'brightness':
    case 'contrast':
      return mix([amount, same])
    case 'saturate':
      return mix([amount, same], [1 - amount, grey])
    case 'grayscale':
      return mix([1 - amount, same], [amount, grey])
    case 'sepia':
      return mix([1 - amount, same], [amount, sepia])
    case 'hue-rotate':
      return mix([Math.cos(angle), same], [1 - Math.cos(angle), grey], [Math.sin(angle), quarterTurn])
    case 'opacity':
      return same
  }
}

/** Changes pixels of four bytes each. The array clamps after every filter, as the web view does. */
export function filterPixels(pixels: Uint8ClampedArray, filters: readonly Filter[]): void {
  for (const filter of filters) {
    const [rr, rg, rb, gr, gg, gb, br, bg, bb] = matrixOf(filter)
    const shift = filter[0] === 'contrast' ? 127.5 * (1 - filter[1]) : 0
    const opacity = filter[0] === 'opacity' ? filter[1] : 1
    for (let at = 0; at < pixels.length; at += 4) {
      const red = pixels[at]!
      const green = pixels[at + 1]!
      const blue = pixels[at + 2]!
      pixels[at] = rr * red + rg * green + rb * blue + shift
      pixels[at + 1] = gr * red + gg * green + gb * blue + shift
      pixels[at + 2] = br * red + bg * green + bb * blue + shift
      pixels[at + 3] = pixels[at + 3]! * opacity
    }
  }
}
