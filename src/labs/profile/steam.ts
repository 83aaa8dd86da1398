// Games and things to show off. Their pictures are drawn here, for a place without a network.
import type { SteamGame, SteamShowcaseItem } from '@/data/types'

/**
 * Eager loading with the default import gives a plain map from path to inlined image, ready as
 * soon as the module is. Vite reads these arguments at build time, so they must stay literals.
 */
const pictures = import.meta.glob<string>('./pictures/*.svg', {
  eager: true,
  query: '?inline',
  import: 'default',
})
/**
 * The name must be that of an SVG in ./pictures; the assertion hides a miss from the compiler.
 */
const picture = (name: string) => pictures[`./pictures/${name}.svg`]!

/**
 * One game has achievements and two lack the fields, so both cases get drawn.
 */
export const demoGames: SteamGame[] = [
  { appid: 413150, name: 'Stardew Valley', playtime_forever: 4213, header_url: picture('farm') },
  {
    appid: 367520,
    name: 'Hollow Knight',
    playtime_forever: 1876,
    header_url: picture('cave'),
    ach_unlocked: 74,
    ach_total: 75,
  },
  { appid: 105600, name: 'Terraria', playtime_forever: 612, header_url: picture('island') },
]

/**
 * Class and instance identify an item together: '520025' occurs three times below, each with
 * another instance. Colours are hexadecimal without a leading hash.
 */
const item = (
  name: string,
  image: string,
  ids: [class_id: string, instance_id: string],
  rarity_color: string,
  price_cents: number,
): SteamShowcaseItem => ({
  appid: 730,
  context_id: '2',
  class_id: ids[0],
  instance_id: ids[1],
  name,
  image_url: picture(image),
  rarity_color,
  price_cents,
  price_currency: 'RUB',
})

export const demoShowcase: SteamShowcaseItem[] = [
  item('Наклейка «Красный волк»', 'sticker', ['310776', '188530'], 'cd4643', 142300),
  item('Значок «Золотая звезда»', 'star', ['310777', '188530'], 'b58869', 489900),
  item('Перчатки «Северный ветер»', 'glove', ['469430', '302028'], '8847ff', 1264500),
  item('Музыкальный набор «Полночь»', 'headphones', ['520026', '480085'], 'eb4b4b', 96400),
  item('Брелок «Кит»', 'whale', ['520025', '188530'], 'd32ce6', 52300),
  item('Нашивка «Маяк»', 'lighthouse', ['520025', '302028'], 'd32ce6', 74800),
  item('Значок «Золотой якорь»', 'anchor', ['520025', '480085'], 'b58869', 332600),
  item('Граффити «Улыбка»', 'spray', ['731004', '0'], 'b0c3d9', 2140),
]
