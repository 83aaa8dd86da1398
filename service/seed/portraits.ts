// The faces of the seeded people and the pictures of their groups, drawn as SVG.
interface Look {
  /**
   * Fills the whole 240 by 240 square behind everything else. Like the other colours here it goes
   * straight into a fill attribute, so it may be whatever SVG accepts there.
   */
  sky: string
  /** Shapes between the sky and the person. */
  scene?: string
  /**
   * Colours the head and both ears, which are drawn as one group.
   */
  skin: string
  /**
   * A darker tone of the skin, used for the neck and the line of the nose. Were it equal to the
   * skin, the nose would vanish and the chin would run into the neck.
   */
  shade: string
  /**
   * Fills the shoulders, which rise from the lower edge of the picture to the neck.
   */
  clothes: string
  /** Hair and whatever else lies behind the head. */
  behind?: string
  /**
   * Lies over the clothes and the neck but under the head, so a high collar disappears behind the
   * chin. It need not be a collar: stripes, buttons and embroidery go here as well.
   */
  collar?: string
  /**
   * Painted after the eyes and the mouth, so a fringe may fall over the face, but a shape that
   * reaches too low would hide the eyes. The portraits add their brows at the end of this string,
   * to keep them above the hair.
   */
  hair: string
  /**
   * Replaces both default eyes at once. It is placed in a group with a dark fill, so shapes
   * without a fill of their own turn dark.
   */
  eyes?: string
  /**
   * Replaces the default smile. Unlike the eyes it has no group around it and must bring its own
   * colours. A beard or moustache belongs here too, written before the lips so that they stay
   * visible.
   */
  mouth?: string
  /**
   * Comes last and covers everything, hair included: glasses, earrings, freckles or a flower.
   */
  extras?: string
}

/**
 * The face is symmetrical about x = 120, and the eyes sit 16 units to either side of it, at 104
 * and 136. Other eyes and the glasses are placed around nearly the same points. The colour comes
 * from the group in draw.
 */
const eyes = '<circle cx="104" cy="113" r="4.6"/><circle cx="136" cy="113" r="4.6"/>'
/**
 * Two arcs in the places of the round eyes: 98 to 110 is centred on 104, and 130 to 142 on 136.
 * They need fill="none", or the dark fill of the surrounding group would turn them into solid
 * half-moons.
 */
const smilingEyes =
  '<path d="M98 115q6-8 12 0M130 115q6-8 12 0" fill="none" stroke="#2b2430" stroke-width="4" stroke-linecap="round"/>'
/**
 * Runs from x = 107 to 133, centred on 120. The control point lies 11 units down, and a quadratic
 * curve goes half as far, so the lowest point is at 138.5, well above the chin at 158.
 */
const smile =
  '<path d="M107 133q13 11 26 0" fill="none" stroke="#8f3f3c" stroke-width="4" stroke-linecap="round"/>'
/**
 * The open mouth comes first and the teeth after it, since the later shape covers the earlier one.
 * The teeth are a strip 5 units high, from 131 to 136, slightly narrower than the mouth so that a
 * dark edge remains at the sides.
 */
const laugh =
  '<path d="M105 131h30q-3 16-15 16t-15-16z" fill="#8f3f3c"/><path d="M108 131h24l-1 5h-22z" fill="#fff"/>'

/**
 * SVG paints in the order of writing, so the order of the pieces is the order of depth: sky,
 * scene, hair behind, clothes, neck, collar, ears and head, cheeks, nose, eyes, mouth, hair,
 * extras. Absent parts become an empty string, because a template would otherwise print the word
 * undefined into the picture; eyes and mouth get defaults instead. Coordinates are in a 240 unit
 * square shown at 480 pixels, so an earring with radius 3.6 is 7.2 pixels. The strings go in
 * unescaped and must be well-formed SVG.
 */
const draw = (
  look: Look,
) => `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="480" viewBox="0 0 240 240">
<rect width="240" height="240" fill="${look.sky}"/>${look.scene ?? ''}${look.behind ?? ''}
<path d="M24 240c2-42 44-58 80-66h32c36 8 78 24 80 66z" fill="${look.clothes}"/>
<path d="M102 142h36v32q-18 18-36 0z" fill="${look.shade}"/>${look.collar ?? ''}
<g fill="${look.skin}"><circle cx="79" cy="116" r="9"/><circle cx="161" cy="116" r="9"/>
<path d="M79 100c0-32 18-46 41-46s41 14 41 46c0 36-18 58-41 58s-41-22-41-58z"/></g>
<g fill="#e8655a" opacity=".28"><circle cx="94" cy="129" r="8"/><circle cx="146" cy="129" r="8"/></g>
<path d="M120 115q-5 9 1 11" fill="none" stroke="${look.shade}" stroke-width="3.5" stroke-linecap="round"/>
<g fill="#2b2430">${look.eyes ?? eyes}</g>${look.mouth ?? smile}${look.hair}${look.extras ?? ''}</svg>`

/**
 * Two mirrored strokes, from 95 to 112 and from 128 to 145, about 12 units above the centres of
 * the eyes. Only the colour varies, so the brows stay in place whatever the hair is like.
 */
const brows = (colour: string) =>
  `<path d="M95 101q9-6 17-1M128 100q8-5 17 1" fill="none" stroke="${colour}" stroke-width="4" stroke-linecap="round"/>`
/**
 * Lenses of radius 15 around 103 and 137 leave a gap from 118 to 122, which the small arc bridges.
 * The side pieces end at 79 and 161, exactly where the head does. The white fill is mostly
 * transparent to let the eyes show through, and the path turns the inherited fill off so that the
 * bridge stays a line.
 */
const glasses = (colour: string) =>
  `<g fill="#fff" fill-opacity=".22" stroke="${colour}" stroke-width="4"><circle cx="103" cy="113" r="15"/><circle cx="137" cy="113" r="15"/><path d="M118 111q2-3 4 0M88 110l-9-3M152 110l9-3" fill="none"/></g>`

/**
 * The keys become names in drawings and, with a prefix, media ids such as picture-anna. The
 * strings are put together while the module loads, so the helpers used in them have to be declared
 * before this point. Repeated shapes come from small lists: curls from x, y and radius, and
 * Alesya's plaits from heights 16 apart with a radius of 10, so neighbouring links overlap by 4
 * units. Her flower is one petal turned about 150, 66 in steps of 60 degrees: the petal at height
 * 58 lands at 74 after 180.
 */
const portraits: Record<string, Look> = {
  anna: {
    sky: '#9fd3cb',
    scene:
      '<circle cx="186" cy="58" r="30" fill="#ffe3a1"/><path d="M0 190q60-50 130-16t110-22v88H0z" fill="#7fbdb4"/>',
    skin: '#ffd9bf',
    shade: '#eeb795',
    clothes: '#e9a43a',
    collar: '<path d="M94 172q26 24 52 0l4 9q-30 27-60 0z" fill="#f7c266"/>',
    behind:
      '<path d="M66 108c-4-48 24-70 54-70s58 22 54 70l2 50q-8 16-26 12H90q-18 4-26-12z" fill="#8e3b26"/>',
    hair: `<path d="M74 112c-2-38 16-62 46-62s48 24 46 62q-8-10-10-26-30 4-46-14-8 20-28 22-4 8-8 18z" fill="#a8492e"/>${brows('#7c3320')}`,
    extras:
      '<circle cx="77" cy="129" r="3.6" fill="#2f8f83"/><circle cx="163" cy="129" r="3.6" fill="#2f8f83"/>',
  },
  maxim: {
    sky: '#f6c493',
    scene: '<path d="M0 182l38-72 26 44 30-58 40 70 34-60 72 84v50H0z" fill="#d88f63"/>',
    skin: '#f7cba7',
    shade: '#dd9f78',
    clothes: '#3f6f5a',
    collar:
      '<path d="M92 174l28 26 28-26 10 6-24 34h-28l-24-34z" fill="#2f5545"/><path d="M120 200v40" stroke="#e9c46a" stroke-width="4"/>',
    hair: `<path d="M80 96c-6-34 16-52 44-50 26 0 42 18 36 50-6-8-8-16-9-22-22 2-40-2-52-8-8 8-14 18-19 30z" fill="#3a2a28"/>${brows('#3a2a28')}`,
    mouth: `<path d="M82 118c2 30 18 44 38 44s36-14 38-44c-4 8-12 10-20 9-10-6-26-6-36 0-8 1-16-1-20-9z" fill="#4b3732"/><path d="M109 138q11 8 22 0" fill="none" stroke="#f3b3a0" stroke-width="4.5" stroke-linecap="round"/>`,
  },
  ben: {
    sky: '#b9d4f5',
    scene: '<g fill="#d7e6fb"><circle cx="38" cy="70" r="34"/><circle cx="206" cy="150" r="44"/></g>',
    skin: '#9a6242',
    shade: '#7c4b31',
    clothes: '#27406b',
    collar:
      '<path d="M84 176q36 38 72 0l8 8q-44 46-88 0z" fill="#36558c"/><path d="M106 206v22M134 206v22" stroke="#dfe8f6" stroke-width="4" stroke-linecap="round"/>',
    hair: `<g fill="#241a1c">${[
      [84, 84, 13],
      [90, 66, 15],
      [106, 54, 16],
      [124, 50, 16],
      [142, 56, 16],
      [153, 70, 14],
      [157, 86, 11],
    ]
      .map(([x, y, r]) => `<circle cx="${x}" cy="${y}" r="${r}"/>`)
      .join('')}</g>${brows('#241a1c')}`,
    mouth: laugh,
    extras: glasses('#f2c14e'),
  },
  grace: {
    sky: '#e3c9f0',
    scene: '<path d="M0 240V150q30-40 26-90 26 44 14 96 22-18 24-44 10 60-24 128z" fill="#9ec6a2"/>',
    skin: '#c98d62',
    shade: '#a96f49',
    clothes: '#7a4f9a',
    collar:
      '<path d="M98 158h44v24q-22 16-44 0z" fill="#8f63b0"/><path d="M98 168q22 12 44 0" fill="none" stroke="#7a4f9a" stroke-width="3"/>',
    behind: `<g fill="#4a2620">${[
      [74, 92, 30],
      [70, 128, 27],
      [80, 158, 20],
      [166, 92, 30],
      [170, 128, 27],
      [160, 158, 20],
      [96, 60, 28],
      [144, 60, 28],
      [120, 50, 26],
    ]
      .map(([x, y, r]) => `<circle cx="${x}" cy="${y}" r="${r}"/>`)
      .join('')}</g>`,
    hair: `<path d="M78 104q0-50 42-52 42 2 42 52-6-22-22-30-10 10-20 2-14 8-22-2-16 10-20 30z" fill="#5c3027"/>${brows('#3c1f1a')}`,
    eyes: smilingEyes,
    extras:
      '<g fill="#8a5636"><circle cx="92" cy="124" r="1.6"/><circle cx="98" cy="128" r="1.6"/><circle cx="142" cy="128" r="1.6"/><circle cx="148" cy="124" r="1.6"/></g>',
  },
  alesya: {
    sky: '#cfe6b8',
    scene:
      '<path d="M0 176q120-34 240 0v64H0z" fill="#e9d77c"/><g stroke="#c9b14f" stroke-width="3"><path d="M20 200v-30M44 206v-34M196 204v-34M222 198v-30"/></g>',
    skin: '#ffe0c8',
    shade: '#efbd9c',
    clothes: '#fffaf2',
    collar: `<path d="M104 174h32l-8 44h-16z" fill="#fff"/><g fill="#c8322f">${[182, 192, 202, 212]
      .map(
        (y) => `<path d="M120 ${y - 5}l5 5-5 5-5-5zM109 ${y - 3}l3 3-3 3-3-3zM131 ${y - 3}l3 3-3 3-3-3z"/>`,
      )
      .join('')}</g>`,
    behind: '<path d="M72 110c-4-44 20-64 48-64s52 20 48 64l-6 30H78z" fill="#d9a441"/>',
    hair: `<path d="M76 110c-2-40 18-60 44-60s46 20 44 60c-6-20-18-36-44-46-26 10-38 26-44 46z" fill="#ecbf5c"/>
<g fill="#ecbf5c" stroke="#cf9a35" stroke-width="2">${[132, 148, 164, 180, 196]
      .map((y) => `<ellipse cx="74" cy="${y}" rx="10" ry="10"/><ellipse cx="166" cy="${y}" rx="10" ry="10"/>`)
      .join('')}</g><path d="M66 206h16M158 206h16" stroke="#c8322f" stroke-width="6"/>${brows('#b9853a')}`,
    extras: `<g fill="#4d6fd0">${[0, 60, 120, 180, 240, 300]
      .map((turn) => `<ellipse cx="150" cy="58" rx="4.5" ry="9" transform="rotate(${turn} 150 66)"/>`)
      .join('')}</g><circle cx="150" cy="66" r="5" fill="#2f3f8f"/>`,
  },
  yanka: {
    sky: '#ffd08a',
    scene:
      '<g fill="none" stroke="#f0b25e" stroke-width="8"><circle cx="36" cy="196" r="42"/><circle cx="206" cy="196" r="42"/></g>',
    skin: '#f3bf98',
    shade: '#d69468',
    clothes: '#f4f1ea',
    collar:
      '<g stroke="#2d5f8a" stroke-width="9" fill="none"><path d="M50 196q70 26 140 0M36 216q84 30 168 0M28 238q92 30 184 0"/></g>',
    behind: '<path d="M78 84h84v40H78z" fill="#6e4a2c"/>',
    hair: `<path d="M72 84c4-34 26-44 50-44 26 0 44 12 46 44l18 6q2 8-6 8-60-12-108 0-6-6 0-14z" fill="#2d5f8a"/><path d="M72 84q48-12 96 0l2 8q-50-10-98 0z" fill="#224a6d"/><circle cx="121" cy="41" r="5" fill="#224a6d"/>${brows('#6e4a2c')}`,
    mouth: `<path d="M120 128c-8-6-22-4-28 8 10 4 20 4 28-1 8 5 18 5 28 1-6-12-20-14-28-8z" fill="#6e4a2c"/><path d="M112 142q8 6 16 0" fill="none" stroke="#8f3f3c" stroke-width="4" stroke-linecap="round"/>`,
  },
  tamara: {
    sky: '#f5c3cf',
    scene:
      '<g fill="#e99db1"><circle cx="30" cy="52" r="12"/><circle cx="206" cy="40" r="9"/><circle cx="214" cy="112" r="13"/><circle cx="22" cy="130" r="8"/></g>',
    skin: '#fbd7c0',
    shade: '#e5b195',
    clothes: '#5a7d8c',
    collar:
      '<path d="M40 214q30-44 64-42 16 24 32 0 34-2 64 42l-34 26H74z" fill="#fdf3e3"/><g fill="#d9566b"><circle cx="72" cy="206" r="6"/><circle cx="98" cy="222" r="6"/><circle cx="142" cy="222" r="6"/><circle cx="168" cy="206" r="6"/><circle cx="120" cy="208" r="6"/></g>',
    behind:
      '<circle cx="120" cy="42" r="23" fill="#c9c6cf"/><path d="M74 106c-4-40 18-58 46-58s50 18 46 58z" fill="#c9c6cf"/>',
    hair: `<path d="M76 106c0-36 18-54 44-54s44 18 44 54c-8-16-20-30-44-34-24 4-36 18-44 34z" fill="#dedbe4"/><path d="M106 40q14-10 28 0" fill="none" stroke="#b2aebb" stroke-width="3"/>${brows('#a7a3b0')}`,
    eyes: smilingEyes,
    extras: `${glasses('#a0506a')}<path d="M96 139q-3 4-1 8M144 139q3 4 1 8" fill="none" stroke="#e5b195" stroke-width="3" stroke-linecap="round"/>`,
  },
}

/**
 * Uses the same square and pixel size as draw, so group pictures and faces can share one declared
 * size in the media list. The drawing is pasted in as it stands and covers the sky in the order in
 * which it is written. The namespace is needed because each result is served as a file of its own,
 * not placed inside a page.
 */
const emblem = (sky: string, drawing: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="480" viewBox="0 0 240 240"><rect width="240" height="240" fill="${sky}"/>${drawing}</svg>`

/**
 * These strings are finished SVG documents, unlike the portraits, which still have to pass through
 * draw. In drawings they are spread after the faces, so an emblem with a person's key would
 * replace that person's picture; the two sets of names must stay apart. The key is also how a
 * group finds its icon: telescope is asked for as picture-telescope.
 */
const emblems: Record<string, string> = {
  canoe: emblem(
    '#8ecae6',
    '<circle cx="120" cy="86" r="34" fill="#ffd166"/><path d="M0 140h240v100H0z" fill="#3a86a8"/><path d="M36 142q84 22 168 0-14 40-84 40t-84-40z" fill="#d1495b"/><path d="M60 154q60 12 120 0" fill="none" stroke="#f2d0a4" stroke-width="6"/><path d="M150 92l-44 104" stroke="#7a4a2b" stroke-width="8" stroke-linecap="round"/><path d="M104 190l-12 22 18-4z" fill="#7a4a2b" stroke="#7a4a2b" stroke-width="8" stroke-linejoin="round"/><g stroke="#8fc7dc" stroke-width="6" stroke-linecap="round"><path d="M28 206h40M150 214h50M60 228h34"/></g>',
  ),
  dice: emblem(
    '#6d597a',
    '<g transform="rotate(-12 90 130)"><rect x="40" y="80" width="96" height="96" rx="20" fill="#fff7ec"/><g fill="#b5476a"><circle cx="64" cy="104" r="9"/><circle cx="112" cy="104" r="9"/><circle cx="88" cy="128" r="9"/><circle cx="64" cy="152" r="9"/><circle cx="112" cy="152" r="9"/></g></g><g transform="rotate(16 170 96)"><rect x="134" y="52" width="74" height="74" rx="16" fill="#eaac8b"/><g fill="#fff7ec"><circle cx="153" cy="71" r="7"/><circle cx="171" cy="89" r="7"/><circle cx="189" cy="107" r="7"/></g></g>',
  ),
  house: emblem(
    '#f4d58d',
    '<path d="M52 96h136v144H52z" fill="#bf5b3d"/><path d="M40 100l80-58 80 58z" fill="#708d81"/><g fill="#fff3cf"><path d="M72 118h28v32H72zM140 118h28v32h-28zM72 170h28v32H72z"/></g><path d="M140 170h28v70h-28z" fill="#5b3a29"/><circle cx="161" cy="206" r="3" fill="#f4d58d"/><path d="M86 118v32M154 118v32M86 170v32" stroke="#bf5b3d" stroke-width="3"/>',
  ),
  telescope: emblem(
    '#22305e',
    '<g fill="#fff"><circle cx="44" cy="60" r="4"/><circle cx="88" cy="34" r="3"/><circle cx="206" cy="118" r="4"/><circle cx="30" cy="132" r="3"/><circle cx="140" cy="52" r="3"/></g><path d="M196 26a34 34 0 1 0 18 58 40 40 0 0 1-18-58z" fill="#ffe3a1"/><path d="M0 204q120-44 240 0v36H0z" fill="#121a3a"/><path d="M112 146l-34 62M112 146v62M112 146l34 62" stroke="#e9a43a" stroke-width="9" stroke-linecap="round"/><g transform="rotate(-36 112 138)"><rect x="58" y="120" width="104" height="36" rx="8" fill="#f4f1ea"/><rect x="150" y="114" width="26" height="48" rx="7" fill="#d1495b"/><rect x="40" y="128" width="24" height="20" rx="5" fill="#8ea2d8"/></g>',
  ),
  linden: emblem(
    '#f7e3b2',
    '<path d="M0 198q120-24 240 0v42H0z" fill="#93b56f"/><path d="M108 210l6-80h14l8 80z" fill="#6e4a2c"/><path d="M120 172c-64 4-92-34-78-76 8-24 26-30 40-28C90 40 106 26 122 26s32 14 38 42c16-2 34 6 40 28 12 42-16 80-80 76z" fill="#5f9c55"/><path d="M120 160V76M120 128l-34-26M120 112l32-28" stroke="#3f7645" stroke-width="6" stroke-linecap="round" fill="none"/><g fill="#fff0a6"><circle cx="76" cy="126" r="6"/><circle cx="166" cy="116" r="6"/><circle cx="98" cy="62" r="6"/><circle cx="146" cy="54" r="6"/><circle cx="150" cy="148" r="6"/></g>',
  ),
  radio: emblem(
    '#d1495b',
    '<path d="M160 76l30-52" stroke="#fff3e0" stroke-width="7" stroke-linecap="round"/><circle cx="191" cy="22" r="7" fill="#ffd166"/><rect x="34" y="76" width="172" height="120" rx="24" fill="#fff3e0"/><circle cx="88" cy="136" r="36" fill="#2f4858"/><g fill="none" stroke="#8fb7c4" stroke-width="5"><circle cx="88" cy="136" r="24"/><circle cx="88" cy="136" r="11"/></g><rect x="138" y="104" width="50" height="18" rx="6" fill="#ffd166"/><path d="M166 104v18" stroke="#d1495b" stroke-width="4"/><circle cx="150" cy="156" r="11" fill="#2f4858"/><circle cx="178" cy="156" r="11" fill="#2f4858"/><path d="M58 196v14M182 196v14" stroke="#2f4858" stroke-width="10" stroke-linecap="round"/>',
  ),
}

/** SVG sources by name. */
export const drawings: Record<string, string> = {
  ...Object.fromEntries(Object.entries(portraits).map(([name, look]) => [name, draw(look)])),
  ...emblems,
}
