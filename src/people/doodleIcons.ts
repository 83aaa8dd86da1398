// Line drawings in a box of 24 by 24, scattered over the wallpapers of chats. Their order and their lines decide what
// every chat looks like, so a change here redecorates all of them.

/** An SVG element: its name, and its attributes in the order in which they are written. */
export type DoodleElement = readonly [
  name: 'path' | 'circle',
  attributes: Readonly<Record<string, string | number>>,
]
/**
 * The elements of one drawing; in SVG a later one is painted over an earlier one.
 */
export type DoodleIcon = readonly DoodleElement[]

/**
 * One path may hold several separate strokes, each begun by another `M` or `m`: the acorn's second
 * line draws the nut and then its stalk.
 */
const line = (d: string): DoodleElement => ['path', { d }]
/**
 * The attributes are written as cx, cy, r, and that order is part of the drawing's data.
 */
const ring = (cx: number, cy: number, r: number): DoodleElement => ['circle', { cx, cy, r }]

/**
 * In path data capitals are absolute positions and small letters are steps from the current point,
 * though an `m` that opens a path counts as absolute. After `Z` the point is back where its stroke
 * began: the balloon's knot starts at 12,15.5, so the `m0 1.8` behind it sets the string off at
 * 12,17.3, the middle of the knot's base. Strokes such as `h.1` are a tenth of a unit long and
 * serve as dots, like the three in the bubble. `satisfies` checks the shape of each drawing
 * without widening the keys to any string.
 */
const icons = {
  acorn: [
    line('M4.5 10.5c0-4 3.4-6 7.5-6s7.5 2 7.5 6c-4.6 1.4-10.4 1.4-15 0Z'),
    line('M6 11.3c.2 5.4 3.2 8 6 9.7 2.8-1.7 5.8-4.3 6-9.7M12 4.5c0-1.3.7-2 1.8-2.5'),
  ],
  leaf: [line('M5 19C3 10 9 4 20 4c0 11-6 17-15 15Z'), line('M3 21 14 10M9.5 14.5v-4M9.5 14.5h4')],
  plane: [line('M3 11.5 21 3l-6 18-4-7.5Z'), line('M11 13.5 21 3')],
  bubble: [
    line('M4 6.5C4 5 5 4 6.5 4h11C19 4 20 5 20 6.5v7c0 1.5-1 2.5-2.5 2.5H11l-5 4v-4.1c-1.3-.3-2-1.2-2-2.4Z'),
    line('M8.3 10h.1M12 10h.1M15.7 10h.1'),
  ],
  heart: [
    line(
      'M12 20C5.5 15.5 3 12 3 8.6 3 6 5 4 7.5 4 9.5 4 11.2 5.2 12 7c.8-1.8 2.5-3 4.5-3C19 4 21 6 21 8.6c0 3.4-2.5 6.9-9 11.4Z',
    ),
  ],
  star: [line('m12 3 2.6 5.9 6.4.6-4.8 4.3 1.4 6.3-5.6-3.3-5.6 3.3 1.4-6.3L3 9.5l6.4-.6Z')],
  moon: [line('M20 14.5A8.5 8.5 0 1 1 10 4a7 7 0 0 0 10 10.5Z'), line('M17 4v3M15.5 5.5h3')],
  cloud: [line('M7 18.5a4.2 4.2 0 0 1-.6-8.3A6 6 0 0 1 18 9.6a4.5 4.5 0 0 1-.5 8.9Z')],
  cup: [
    line('M5 10h11v5a5 5 0 0 1-5 5h-1a5 5 0 0 1-5-5ZM16 11h1.5a2.5 2.5 0 0 1 0 5H16'),
    line('M8.5 3.5c-1 1.3 1 2.2 0 3.5M12.5 3.5c-1 1.3 1 2.2 0 3.5'),
  ],
  mushroom: [
    line('M3.5 12.5C3.5 7.5 7 4 12 4s8.5 3.5 8.5 8.5c-5 1.2-12 1.2-17 0Z'),
    line('M9 13.4c.4 2.6-.4 4-.9 5.3-.3.8.2 1.3 1 1.3h5.8c.8 0 1.3-.5 1-1.3-.5-1.3-1.3-2.7-.9-5.3'),
    ring(9, 8.8, 1),
    ring(14.5, 8, 1.2),
  ],
  snail: [
    ring(10, 11.5, 6),
    line(
      'M10 14a2.5 2.5 0 1 1 2.5-2.5M4.6 14.2 2.5 19H16c3 0 4.5-2 4.5-5V9.5M20.5 9.5 22 7M20.5 9.5 18.5 7.5',
    ),
  ],
  fish: [
    line('M3 12c3-5 9-6.3 13-3.3l5-3c-1 4-1 8.6 0 12.6l-5-3C12 18.3 6 17 3 12Z'),
    line('M7.5 11h.1M11.5 9.5c1 1.6 1 3.4 0 5'),
  ],
  bicycle: [
    ring(6, 16, 3.8),
    ring(18, 16, 3.8),
    line('m6 16 3.8-7h6.2l2 7M9.8 9l3.2 7H6M13 16l3-7M8.3 6.5h2.7L9.8 9M16 9l-.8-3H18'),
  ],
  key: [ring(7.5, 7.5, 4), line('m10.4 10.4 9.6 9.6M16 16l2.5-2.5M19 19l2-2')],
  letter: [
    line('M5.5 5.5h13c1 0 1.5.5 1.5 1.5v10c0 1-.5 1.5-1.5 1.5h-13c-1 0-1.5-.5-1.5-1.5V7c0-1 .5-1.5 1.5-1.5Z'),
    line('m4.5 7 7.5 6 7.5-6'),
  ],
  kite: [
    line('M14 2.5 20 9l-8 8-4-9.5ZM14 2.5 12 17M20 9 8 7.5'),
    line('M12 17c-2 .5-1 2.5-3 2.5s-1 2.5-4 2'),
  ],
  umbrella: [
    line('M3 12.5C3 7.5 7 4.5 12 4.5s9 3 9 8c-1.8-1.5-4.2-1.5-6 0-1.8-1.5-4.2-1.5-6 0-1.8-1.5-4.2-1.5-6 0Z'),
    line('M12 2.5v2M12 11.5v7a2 2 0 0 1-4 0'),
  ],
  music: [ring(6.5, 17.5, 2.5), ring(17, 15.5, 2.5), line('M9 17.5V6.5L19.5 4v11.5M9 10l10.5-2.5')],
  cat: [
    line(
      'M5 4.5 8.5 7c2.2-.7 4.8-.7 7 0L19 4.5c.8 2.3.9 4.3.6 6 1.6 5-2 9-7.6 9s-9.2-4-7.6-9c-.3-1.7-.2-3.7.6-6Z',
    ),
    line('M9 11.5v.8M15 11.5v.8M10.5 15.2c.9.8 2.1.8 3 0M2 13.5l3 .4M22 13.5l-3 .4'),
  ],
  balloon: [
    line('M12 15.5c-3.5 0-6-3.3-6-6.8C6 5.2 8.5 3 12 3s6 2.2 6 5.7c0 3.5-2.5 6.8-6 6.8Z'),
    line('m12 15.5-1.3 1.8h2.6Zm0 1.8c-1.5 1.7 1.5 2.7 0 4.7M9 8.5c0-1.5.8-2.5 2-2.8'),
  ],
  flower: [
    ring(12, 8.5, 2),
    line(
      'M10 8.5C6 8.5 6.5 3.5 10.5 7 9 2.5 15 2.5 13.5 7c4-3.5 4.5 1.5.5 1.5 4 0 3 5-.7 2 1.2 4-3.8 4-2.6 0-3.7 3-4.7-2-.7-2ZM12 13.5V21M12 19c0-2.5 2-4 5-4 0 2.5-2 4-5 4Z',
    ),
  ],
  sock: [
    line(
      'M8 3h7v8.5l3.5 3.3c2.5 2.5-.7 6.7-4.2 5.2L7 14.5c.7-1 1-2 1-3.5ZM8 6.5h7M13 20c-.5-2 1.5-4.5 4-4.5',
    ),
  ],
} satisfies Record<string, DoodleIcon>

/**
 * The names are dropped here, and a drawing is known only by its place: acorn is 0, leaf 1, plane
 * 2, and sock comes last at 21. `Object.values` follows the order in which the keys are written,
 * so a drawing put between leaf and plane would move plane to 3 and shift all that follow. One
 * added at the end keeps the earlier places but makes the list longer. Renaming a key changes
 * nothing, unless the new name is a whole number, since such keys are listed first.
 */
export const doodleIcons: readonly DoodleIcon[] = Object.values(icons)
