// The stickers of the local service, drawn from a few parts: Parl in many moods, a day's weather and what is on the table.
// Some of them move.

const frame = (content: string, style = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 240 240" width="240" height="240">${
    style && `<style>${style}</style>`
  }${content}</svg>`

/**
 * The fill has to be none, or the area between a curve and its chord would be painted too. One
 * path may hold several strokes, each begun by its own M. The snow sticker replaces parts of this
 * markup by exact text, so the spelling of stroke-width matters beyond this function.
 */
const line = (path: string, colour: string, width: number) =>
  `<path fill="none" stroke="${colour}" stroke-linecap="round" stroke-linejoin="round" stroke-width="${width}" d="${path}"/>`

/**
 * Each pair sits at x 92 and 148, 28 to either side of the middle line at 120, so any pair fits
 * the same head. The hearts draw one path and repeat it 56 to the right, 148 - 92, through its id,
 * which therefore has to stay unique within a drawing.
 */
const eyes = {
  open: `<g fill="#2d2342"><ellipse cx="92" cy="122" rx="10.5" ry="13.5"/><ellipse cx="148" cy="122" rx="10.5" ry="13.5"/></g>
    <g fill="#fff"><circle cx="96" cy="116" r="4"/><circle cx="152" cy="116" r="4"/></g>`,
  glad: line('M80 125q12-16 24 0M136 125q12-16 24 0', '#2d2342', 6),
  shut: line('M80 120q12 12 24 0M136 120q12 12 24 0', '#2d2342', 6),
  hearts: `<g fill="#e0455a"><path id="h" d="M92 138c-18-12-20-21-16-27 4-6 13-5 16 2 3-7 12-8 16-2 4 6 2 15-16 27Z"/>
    <use href="#h" x="56"/></g>`,
  wide: `<g fill="#fff" stroke="#2d2342" stroke-width="5"><circle cx="92" cy="120" r="15"/><circle cx="148" cy="120" r="15"/></g>
    <g fill="#2d2342"><circle cx="92" cy="120" r="5"/><circle cx="148" cy="120" r="5"/></g>`,
}
/**
 * All are centred on x 120: the smile runs from 104 to 136, the small one from 110 to 130. As y
 * grows downwards in SVG, the positive bend of "small" curves down into a smile and the negative
 * one of "sad" arches up.
 */
const mouths = {
  smile: '<path fill="#2d2342" d="M104 137c10 4 22 4 32 0 0 13-6 20-16 20s-16-7-16-20Z"/>',
  small: line('M110 146q10 7 20 0', '#2d2342', 5),
  sad: line('M108 154q12-12 24 0', '#2d2342', 5),
  round: '<ellipse fill="#2d2342" cx="120" cy="150" rx="9" ry="11"/>',
}

/**
 * Ties a mood to the tables above: a new entry in eyes or mouths can be used here at once, and a
 * misspelt name fails to compile.
 */
interface Mood {
  eyes: keyof typeof eyes
  mouth: keyof typeof mouths
  /**
   * Markup laid over the finished figure, outside its "parl" group. An animation of .parl
   * therefore leaves it alone: the tears of the laughing sticker stay still while the body rocks.
   */
  extra?: string
  /**
   * CSS for this one drawing. When left out, it reaches frame as undefined, takes the default
   * there, and no style element is written.
   */
  style?: string
}

/**
 * Later shapes cover earlier ones, so the order is the layering: the darker orange parts come
 * first and the body hides their bases, then belly, cheeks, eyes and mouth, with extra on top. The
 * mood's eyes are renamed to look because the name would otherwise hide the table they are looked
 * up in.
 */
const parl = ({ eyes: look, mouth, extra = '', style }: Mood) =>
  frame(
    `<g class="parl"><g fill="#e07b3e">
      <path d="M2 2C-16 5-31-7-31-25-31-48-14-68 9-75c3-1 5 2 3 4C4-62 1-53 3-46c14 1 24 11 24 24C27-9 16 1 2 2Z" transform="translate(82 86) rotate(-12)"/>
      <path d="M2 2C-16 5-31-7-31-25-31-48-14-68 9-75c3-1 5 2 3 4C4-62 1-53 3-46c14 1 24 11 24 24C27-9 16 1 2 2Z" transform="translate(146 78) rotate(6)"/>
      <path d="M150 209c42 7 77-14 77-49 0-19-12-31-28-31-15 0-25 10-29 25Z"/></g>
    <path fill="#f59f62" d="M120 62c44 0 70 30 73 70 4 52-25 84-73 84s-77-32-73-84c3-40 29-70 73-70Z"/>
    <path fill="#fff1de" d="M120 216c-30 0-46-13-46-32s20-32 46-32 46 13 46 32-16 32-46 32Z"/>
    <g fill="#f0705c" opacity=".45"><ellipse cx="72" cy="141" rx="10" ry="6.5"/><ellipse cx="168" cy="141" rx="10" ry="6.5"/></g>
    ${eyes[look]}${mouths[mouth]}</g>${extra}`,
    style,
  )

/**
 * Three arcs run from (66,150) over (70,82) and (162,74) to (174,150), and closing the path gives
 * the flat underside at y 150. Whatever should peep out from behind, like the sun of ⛅, has to be
 * drawn before it.
 */
const cloud = (colour: string) =>
  `<path fill="${colour}" d="M66 150a34 34 0 0 1 4-68 48 48 0 0 1 92-8 38 38 0 0 1 12 76Z"/>`
/**
 * Three slanted strokes starting 16 below the flat edge of the cloud, the first from (82,166) to
 * (74,188). The delays come out as 0, -0.3 and -0.6 seconds; being negative, they start each drop
 * partway through its fall, so they are spread out from the first moment. The delay is inline
 * because the animation shorthand in the style sheet would otherwise reset it.
 */
const drops = (colour: string) =>
  [82, 116, 150]
    .map(
      (x, index) =>
        `<g class="drop" style="animation-delay:${-index * 0.3}s">${line(`M${x} 166l-8 22`, colour, 8)}</g>`,
    )
    .join('')
/**
 * Works only together with the class that drops puts on its groups. A drop is transparent at both
 * ends of the second, which hides its jump from 26 below back to 10 above.
 */
const falling =
  '.drop{animation:fall 1s linear infinite}@keyframes fall{from{transform:translateY(-10px);opacity:0}40%{opacity:1}to{transform:translateY(26px);opacity:0}}'

/**
 * The ellipse comes last to lie on top of the cup as the surface of the drink. It is centred at
 * 114, the middle of the rim from 62 to 166, and its radius of 44 leaves 8 of the rim showing on
 * each side.
 */
const cup = `<path fill="#e8ebfb" d="M62 104h104v52c0 28-20 46-52 46s-52-18-52-46Z"/>${line('M166 120c30-6 36 40-4 40', '#e8ebfb', 13)}
  <ellipse fill="#8a5a3b" cx="114" cy="106" rx="44" ry="9"/>`
/**
 * Two strands rising from y 84 to 46, above the drink. The group does not move by itself; the
 * sticker that uses it brings the animation for its class.
 */
const steam = `<g class="steam">${line('M94 84c-10-14 10-22 0-38M128 84c-10-14 10-22 0-38', '#cfccc5', 8)}</g>`

/**
 * The frame has the same 240 written into its viewBox, width and height, so changing this number
 * alone does not resize the drawings.
 */
export const stickerSize = 240
/**
 * Turns positions counted from 0 into an id counted from 1: pack 0, index 2 gives sticker-1-3. As
 * the id holds nothing but the position, putting a sticker or pack in front of others shifts the
 * ids of all that follow.
 */
export const stickerMediaId = (pack: number, index: number) => `sticker-${pack + 1}-${index + 1}`

interface DrawnSticker {
  emoji: string
  /**
   * A complete SVG document as text, already built when the module loads.
   */
  drawing: string
}

/**
 * New stickers are best added at the end, since ids made by stickerMediaId depend on the order.
 * The rays are one stroke turned about the centre in eight steps of 45 degrees. Snow reuses the
 * rain: its strokes are cut to a length of 1 and widened from 8 to 15, so that the round caps turn
 * them into dots. Those replacements look for the exact text that drops and line write; if either
 * changes, the flakes silently become white rain.
 */
export const stickerPacks: { name: string; installed: boolean; stickers: DrawnSticker[] }[] = [
  {
    name: 'Парл',
    installed: true,
    stickers: [
      {
        emoji: '👋',
        drawing: parl({
          eyes: 'open',
          mouth: 'smile',
          extra: `<g class="hand">${line('M62 160C42 150 30 132 28 106', '#e07b3e', 19)}</g>`,
          style:
            '.hand{transform-origin:62px 160px;animation:wave 1.2s ease-in-out infinite alternate}@keyframes wave{to{transform:rotate(22deg)}}',
        }),
      },
      {
        emoji: '😂',
        drawing: parl({
          eyes: 'glad',
          mouth: 'smile',
          extra:
            '<g fill="#8fc4f5"><ellipse cx="62" cy="128" rx="7" ry="11"/><ellipse cx="178" cy="128" rx="7" ry="11"/></g>',
          style:
            '.parl{transform-origin:120px 216px;animation:laugh .35s ease-in-out infinite alternate}@keyframes laugh{from{transform:rotate(-2deg)}to{transform:rotate(2deg)}}',
        }),
      },
      { emoji: '😍', drawing: parl({ eyes: 'hearts', mouth: 'smile' }) },
      {
        emoji: '😴',
        drawing: parl({
          eyes: 'shut',
          mouth: 'small',
          extra:
            '<g class="z" fill="#6b7cc9" font-family="sans-serif" font-weight="700"><text x="184" y="76" font-size="38">z</text><text x="208" y="46" font-size="26">z</text></g>',
          style:
            '.z{animation:float 2s ease-in-out infinite alternate}@keyframes float{to{transform:translateY(-10px)}}',
        }),
      },
      {
        emoji: '😢',
        drawing: parl({
          eyes: 'open',
          mouth: 'sad',
          extra: '<ellipse fill="#8fc4f5" cx="82" cy="152" rx="7" ry="12"/>',
        }),
      },
      { emoji: '😱', drawing: parl({ eyes: 'wide', mouth: 'round' }) },
      {
        emoji: '👍',
        drawing: parl({
          eyes: 'glad',
          mouth: 'small',
          extra: `${line('M178 168h30', '#e07b3e', 22)}${line('M200 160v-26', '#e07b3e', 15)}`,
        }),
      },
      {
        emoji: '🤔',
        drawing: parl({
          eyes: 'open',
          mouth: 'small',
          extra: line('M134 96q14-10 28-2M150 190q-14-4-18-26', '#2d2342', 6),
        }),
      },
    ],
  },
  {
    name: 'Надвор’е',
    installed: false,
    stickers: [
      {
        emoji: '☀️',
        drawing: frame(
          `<g class="rays">${[0, 45, 90, 135, 180, 225, 270, 315].map((turn) => `<g transform="rotate(${turn} 120 120)">${line('M120 40V22', '#f2b632', 12)}</g>`).join('')}</g><circle fill="#f7c948" cx="120" cy="120" r="58"/>`,
          '.rays{transform-origin:120px 120px;animation:turn 8s linear infinite}@keyframes turn{to{transform:rotate(1turn)}}',
        ),
      },
      { emoji: '🌧️', drawing: frame(cloud('#9fb4cc') + drops('#5b8fd6'), falling) },
      {
        emoji: '❄️',
        drawing: frame(
          cloud('#c7d5e4') +
            drops('#ffffff').replaceAll('l-8 22', 'l0 1').replaceAll('stroke-width="8"', 'stroke-width="15"'),
          falling,
        ),
      },
      { emoji: '⛅', drawing: frame(`<circle fill="#f7c948" cx="160" cy="82" r="40"/>${cloud('#e3ebf3')}`) },
      {
        emoji: '⚡',
        drawing: frame(
          `${cloud('#7d8aa5')}<path fill="#f7c948" d="m124 140-30 44h20l-8 34 36-48h-22l14-30Z"/>`,
        ),
      },
    ],
  },
  {
    name: 'Tea time',
    installed: false,
    stickers: [
      {
        emoji: '☕',
        drawing: frame(
          cup + steam,
          '.steam{animation:rise 1.8s ease-in-out infinite alternate}@keyframes rise{from{opacity:.4}to{transform:translateY(-8px);opacity:1}}',
        ),
      },
      {
        emoji: '🥧',
        drawing: frame(
          '<path fill="#e0a458" d="M30 150h180l-22 46H52Z"/><path fill="#c97b3c" d="M26 150c4-52 46-78 94-78s90 26 94 78Z"/>' +
            line('M90 96l-14 40M120 88v48M150 96l14 40', '#f3d19b', 8),
        ),
      },
      {
        emoji: '🍓',
        drawing: frame(
          '<path fill="#e0455a" d="M120 214c-46-22-76-66-66-104 8-30 42-34 66-18 24-16 58-12 66 18 10 38-20 82-66 104Z"/><path fill="#4f9a5c" d="M120 96c-30 6-44-10-48-26 18-4 34 0 42 8 0-14 4-26 6-34 6 8 8 20 6 34 8-8 24-12 42-8-4 16-18 32-48 26Z"/><g fill="#fbd7a0"><circle cx="90" cy="130" r="5"/><circle cx="120" cy="150" r="5"/><circle cx="150" cy="130" r="5"/><circle cx="104" cy="176" r="5"/><circle cx="138" cy="178" r="5"/></g>',
        ),
      },
      {
        emoji: '🍪',
        drawing: frame(
          '<circle fill="#d8a05f" cx="120" cy="120" r="84"/><g fill="#6b4226"><circle cx="92" cy="92" r="12"/><circle cx="146" cy="84" r="9"/><circle cx="158" cy="136" r="13"/><circle cx="104" cy="150" r="11"/><circle cx="66" cy="130" r="8"/></g>',
        ),
      },
    ],
  },
]
