// Steam accounts: linked on a page of their own, with a library and things to show off. All of it is made up.
import { isFriend, isVisibility } from './relations'
import { Answer, fields, list, numbers, open, Refusal, signedIn, text } from './router'
import type { Person, World } from './world'

// Steam leaves out what is nothing, or as usual.

interface Game {
  appid: number
  name: string
  /**
   * Left out for games never played: a zero becomes undefined, which JSON drops. The achievement
   * counts below are treated alike.
   */
  playtime_forever?: number
  header_url: string
  ach_unlocked?: number
  ach_total?: number
}

interface Item {
  appid: number
  /**
   * The app id, the position of the thing and that of the colour, written one after another: the
   * first thing in the last colour for game 1010 is 101005. With ten things and six colours each
   * position takes one digit, so no two items of a game share an id.
   */
  class_id: string
  name: string
  image_url: string
  rarity_color: string
  /**
   * In cents, ten times more with each step of rarity: position 1 at rarity 2 costs 2 * 100 * 3 =
   * 600. It is missing where position and rarity add up to a multiple of 5.
   */
  price_cents?: number
}

interface Account {
  /** Where the pictures come from */
  origin: string
  name: string
  /**
   * App ids in the owner's order. Whole games are looked up when they are asked for.
   */
  favorites: number[]
  showcase: Item[]
}

/**
 * No entry means that no account is linked. The key is the person object itself, so an account
 * does not outlive its person.
 */
const accounts = new WeakMap<Person, Account>()
/** Sign-ins that have begun, by the word in their address */
const signIns = new Map<string, { world: World; person: Person }>()

const moods = ['Quiet', 'Rusty', 'Little', 'Golden', 'Lost', 'Paper', 'Midnight', 'Brave', 'Salty', 'Hollow']
const places = [
  'Harbour',
  'Forest',
  'Orbit',
  'Kitchen',
  'Railway',
  'Castle',
  'Garden',
  'Desert',
  'Library',
  'Reef',
]
/**
 * The empty first entry gives the first hundred games plain names.
 */
const kinds = ['', ' II', ' Tactics']
const things = ['Mug', 'Lantern', 'Scarf', 'Map', 'Compass', 'Ribbon', 'Teapot', 'Kite', 'Whistle', 'Boots']
/**
 * From common to rare: the position is the rarity, which also sets the price and the number in the
 * name. A new order would change all three.
 */
const colors = ['b0c3d9', '5e98d9', '4b69ff', '8847ff', 'd32ce6', 'eb4b4b']

/**
 * Names have spaces in them, so they are encoded to fit into one part of the path.
 */
const picture = (origin: string, shape: 'game' | 'item', name: string) =>
  `${origin}/api/v1/steam/picture/${shape}/${encodeURIComponent(name)}`

/**
 * Makes 3 * 10 * 10 = 300 games from the word lists. Nothing is stored or random, so each call
 * gives the same games with the same ids, and favourites can be kept as bare app ids.
 */
const libraryOf = ({ origin }: Account): Game[] =>
  kinds.flatMap((kind, edition) =>
    moods.flatMap((mood, first) =>
      places.map((place, second) => {
        // Edition 1, mood 2 and place 3 give 123: "Little Kitchen II" with app id 2230. The
        // factors rely on ten moods and ten places; with more, two games would share an id.
        const index = edition * 100 + first * 10 + second
        const name = `${mood} ${place}${kind}`
        // Every fourth game has no achievements. Game 123 has 10 + 3 = 13, of which floor(13 * 4 /
        // 7) = 7 are unlocked. As the factor stays below 7 / 7, no game is ever completed.
        const total = index % 4 ? 10 + (index % 40) : 0
        return {
          appid: 1000 + index * 10,
          name,
          playtime_forever: (index % 5 && (index * 37) % 9000) || undefined,
          header_url: picture(origin, 'game', name),
          ach_unlocked: Math.floor((total * (index % 7)) / 7) || undefined,
          ach_total: total || undefined,
        }
      }),
    ),
  )

/** Some games have nothing to collect. */
const inventoryOf = (account: Account, appid: number): Item[] =>
  appid % 30 === 10
    ? []
    : things.flatMap((thing, index) =>
        colors.map((color, rarity) => ({
          appid,
          class_id: `${appid}${index}${rarity}`,
          name: `${thing} No. ${rarity + 1}`,
          image_url: picture(account.origin, 'item', thing),
          rarity_color: color,
          price_cents: (index + rarity) % 5 ? (index + 1) * 10 ** rarity * 3 : undefined,
        })),
      )

const linkOf = (account: Account) => ({
  steam_id64: '76561190000000000',
  persona_name: account.name,
  profile_url: `${account.origin}/api/v1/steam/profile`,
  avatar_url: picture(account.origin, 'item', account.name),
  inventory_public: true,
})

/** In the order that its owner gave them */
function favoritesOf(account: Account): Game[] {
  // The map allows a look-up for each favourite in its given order. App ids that are not in the
  // library drop out of the result.
  const library = new Map(libraryOf(account).map((game) => [game.appid, game]))
  return account.favorites.flatMap((appid) => library.get(appid) ?? [])
}

/** What somebody else may see of it. */
export function steamFor(person: Person, viewer: Person) {
  // Without an account the result is null. The route for one's own account spreads it, and
  // spreading null adds nothing, so only the visibilities remain there.
  const account = accounts.get(person)
  if (!account) return null
  // The owner passes whatever the setting is. For others `everyone` is enough, `friends` asks for
  // friendship, and any other value refuses.
  const may = (field: keyof Person['steam']) =>
    person === viewer ||
    person.steam[field] === 'everyone' ||
    (person.steam[field] === 'friends' && isFriend(person, viewer))
  // What is withheld becomes undefined and so drops out of the JSON, which keeps it apart from an
  // empty list.
  return {
    link: may('profile') ? linkOf(account) : undefined,
    favorite_games: may('games') ? favoritesOf(account) : undefined,
    showcase: may('showcase') ? account.showcase : undefined,
  }
}

/** `isComplete`: with favourites and a showcase. */
export function linkSteam({ origin }: World, person: Person, isComplete = false): void {
  // Linking again replaces the account, so earlier favourites and the showcase are gone.
  const account: Account = { origin, name: `${person.nickname}_plays`, favorites: [], showcase: [] }
  accounts.set(person, account)
  if (!isComplete) return
  // The games at 1, 12 and 23: "Quiet Forest", "Rusty Orbit" and "Little Kitchen".
  account.favorites = [1010, 1120, 1230]
  // Of the 60 items this keeps those at 5, 14, 23, 32, 41, 50 and 59: seven, which fits the limit
  // of eight in the showcase route. Game 1010 must be one with an inventory, or the showcase would
  // be empty.
  account.showcase = inventoryOf(account, 1010).filter((_, index) => index % 9 === 5)
}

/**
 * For routes that need a linked account. The object returned is the stored one, so changes to it
 * last.
 */
function accountOf(me: Person): Account {
  const account = accounts.get(me)
  if (!account) throw new Refusal(404, 'not_found')
  return account
}

/**
 * The content goes into the page as it is, so words that people chose must pass through `escape`
 * first.
 */
const page = (content: string) =>
  new Answer(200, Buffer.from(`<!doctype html><meta charset="utf-8"><title>Steam</title>${content}`), {
    'Content-Type': 'text/html; charset=utf-8',
  })
/**
 * Replaces in a single pass, so the `&` of a fresh entity is not escaped again. `<` becomes
 * `&#60;`.
 */
const escape = (words: string) => words.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)

export const steamRoutes = [
  signedIn('GET /v1/steam/me', ({ me }) => ({
    ...steamFor(me, me),
    profile_visibility: me.steam.profile,
    games_visibility: me.steam.games,
    showcase_visibility: me.steam.showcase,
  })),
  signedIn('PUT /v1/steam/visibility', ({ me, body }) => {
    // Only these three names may pass, as the field is then used as a key to write into the
    // person's settings.
    const { field, visibility } = body
    if (field !== 'profile' && field !== 'games' && field !== 'showcase')
      throw new Refusal(400, 'invalid_field')
    if (!isVisibility(visibility)) throw new Refusal(400, 'invalid_visibility')
    me.steam[field] = visibility
  }),
  signedIn('POST /v1/steam/link', ({ world, me }) => {
    // The sign-in page is an open route and does not know who visits. The random word in its
    // address stands for the person and the world until the sign-in ends.
    const word = crypto.randomUUID()
    signIns.set(word, { world, person: me })
    return { auth_url: `${world.origin}/api/v1/steam/sign-in?state=${word}` }
  }),
  signedIn('DELETE /v1/steam/link', ({ me }) => void accounts.delete(me)),
  open('GET /v1/steam/sign-in', ({ query }) => {
    const word = query.get('state') ?? ''
    const begun = signIns.get(word)
    if (!begun) return page('<p>This sign-in is over.</p>')
    // The first visit only shows a link. It leads to the same address with `yes` added, and that
    // second visit does the linking.
    if (!query.has('yes'))
      return page(`<p><a href="?state=${word}&yes">Sign in as ${escape(begun.person.nickname)}_plays</a></p>`)
    // A word works once: opened again, the address says that the sign-in is over.
    signIns.delete(word)
    linkSteam(begun.world, begun.person)
    return page('<p>Done. You can close this window.</p>')
  }),
  open('GET /v1/steam/profile', () => page('<p>A Steam profile</p>')),
  open('GET /v1/steam/picture/:shape/:name', ({ params: { shape, name } }) => {
    // Games get a wide picture, and any other shape gets a square.
    const [width, height] = shape === 'game' ? [460, 215] : [128, 128]
    // The colour comes from the letters, so a name keeps it on each request. "Map" sums to 286 * 7
    // = 2002, which leaves a hue of 202.
    const hue = [...name].reduce((sum, character) => sum + character.charCodeAt(0) * 7, 0) % 360
    const drawing =
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">` +
      `<rect width="100%" height="100%" fill="hsl(${hue} 45% 40%)"/>` +
      `<circle cx="${width * 0.8}" cy="${height * 0.3}" r="${height * 0.4}" fill="hsl(${hue + 40} 60% 55%)"/>` +
      `<text x="50%" y="60%" fill="white" font-family="sans-serif" font-weight="bold" font-size="${height / 8}" ` +
      `text-anchor="middle">${escape(name)}</text></svg>`
    return new Answer(200, Buffer.from(drawing), { 'Content-Type': 'image/svg+xml' })
  }),

  signedIn('GET /v1/steam/library', ({ me }) => ({ games: libraryOf(accountOf(me)) })),
  signedIn('GET /v1/steam/inventory', ({ me, query }) => {
    const items = inventoryOf(accountOf(me), Number(query.get('appid')))
    // The second copies have the same `class_id`, which therefore names a sort of item and not a
    // single one. A game without items still gives an empty list.
    return { items: [...items, ...items.slice(0, 9)] } // of some things everybody has two
  }),
  signedIn('PUT /v1/steam/favorite-games', ({ me, body }) => {
    const account = accountOf(me)
    // Anything after the third is cut off without an error.
    account.favorites = numbers(body.appids).slice(0, 3)
    return { favorite_games: favoritesOf(account) }
  }),
  signedIn('PUT /v1/steam/showcase', ({ me, body }) => {
    const account = accountOf(me)
    account.showcase = list(body.items)
      .slice(0, 8)
      .flatMap((item) => {
        // Only the two ids are taken from the client. The item itself is made anew from the
        // inventory, so a name or price that was sent along has no effect, and an item that is not
        // found is skipped. The cut to eight comes first, so skipped ones are not made up for by
        // later ones.
        const { appid, class_id: id } = fields(item)
        return inventoryOf(account, Number(appid)).find((one) => one.class_id === text(id)) ?? []
      })
    return { showcase: account.showcase }
  }),
  signedIn('POST /v1/steam/showcase/refresh-prices', ({ me }) => ({ showcase: accountOf(me).showcase })),
]
