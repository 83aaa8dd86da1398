// Sticker packs: installed ones, others to discover, and eight favourites for each person.
import { Refusal, signedIn, text } from './router'
import { stickerMediaId, stickerPacks } from './seed/stickers'
import { nextId, records, type Person, type World } from './world'

/**
 * `mediaId` follows from the positions of pack and sticker in the seed, while `id` is drawn from
 * the world's counter.
 */
interface Sticker {
  id: number
  mediaId: string
  emoji: string
}
interface Pack {
  id: number
  name: string
  stickers: Sticker[]
  /** Who has it, by their ids */
  owners: Set<string>
}
interface Favourite {
  media_id: string
  emoji: string
}

/**
 * Checked only when one is added.
 */
const mostFavourites = 8
const packsAtOnce = 30

/**
 * The packs are made from the seed. One marked as installed starts out owned by everybody who is
 * in the world at that moment; the others start with no owners.
 */
const packsIn = records((world) =>
  stickerPacks.map(({ name, installed, stickers }, pack): Pack => ({
    id: nextId(world),
    name,
    owners: new Set(installed ? world.people.keys() : []),
    stickers: stickers.map(({ emoji }, index) => ({
      id: nextId(world),
      mediaId: stickerMediaId(pack, index),
      emoji,
    })),
  })),
)
/**
 * Lists by person id. Somebody without an entry has no favourites yet.
 */
const favouritesIn = records(() => new Map<string, Favourite[]>())

/**
 * The empty list given for a missing entry is not stored. Pushing to it would be lost, so changes
 * go through `set` with a new list.
 */
const favouritesOf = (world: World, me: Person) => favouritesIn(world).get(me.id) ?? []

/** What clients can find out for themselves is left out. */
const packFor = ({ id, name, stickers, owners }: Pack, viewer: Person) => ({
  id,
  name,
  installed: owners.has(viewer.id),
  stickers: stickers.map(({ id: stickerId, mediaId, emoji }, position) => ({
    id: stickerId,
    media_id: mediaId,
    emoji,
    position,
  })),
})

/**
 * Ids arrive as text and are compared as numbers. A missing or unreadable one becomes NaN, which
 * equals nothing, and so ends in the 404.
 */
function findPack(world: World, id: string | undefined): Pack {
  const pack = packsIn(world).find((one) => one.id === Number(id))
  if (!pack) throw new Refusal(404, 'pack_not_found')
  return pack
}

export const stickerRoutes = [
  signedIn('GET /v1/chat/stickers/packs', ({ world, me }) => ({
    packs: packsIn(world)
      .filter(({ owners }) => owners.has(me.id))
      .map((pack) => packFor(pack, me)),
  })),
  signedIn('GET /v1/chat/stickers/packs/discover', ({ world, me, query }) => {
    // The cursor is a position in the list of all packs, including those already installed. With
    // 70 packs and the usual limit the pages start at 0, 30 and 60, and the last one answers with
    // `next_cursor` 0, which means that there is no more.
    const start = Number(query.get('cursor') ?? 0)
    const end = start + Number(query.get('limit') ?? packsAtOnce)
    const packs = packsIn(world)
    return {
      packs: packs.slice(start, end).map((pack) => packFor(pack, me)),
      next_cursor: end < packs.length ? end : 0,
    }
  }),
  signedIn('GET /v1/chat/stickers/packs/by-sticker/:media', ({ world, me, params }) => {
    // Looks through every pack, so a sticker also leads to a pack that the person has not
    // installed.
    const pack = packsIn(world).find(({ stickers }) =>
      stickers.some(({ mediaId }) => mediaId === params.media),
    )
    if (!pack) throw new Refusal(404, 'pack_not_found')
    return packFor(pack, me)
  }),
  signedIn('POST /v1/chat/stickers/packs/:id/install', ({ world, me, params }) => {
    // Owners are a set, so installing twice changes nothing, and neither does removing a pack that
    // one does not have.
    findPack(world, params.id).owners.add(me.id)
  }),
  signedIn('DELETE /v1/chat/stickers/packs/:id/install', ({ world, me, params }) => {
    findPack(world, params.id).owners.delete(me.id)
  }),
  signedIn('GET /v1/chat/stickers/favorites', ({ world, me }) => ({ favorites: favouritesOf(world, me) })),
  signedIn('POST /v1/chat/stickers/favorites', ({ world, me, body }) => {
    const held = favouritesOf(world, me)
    const id = text(body.media_id)
    // One that is already held is no error, even when the list is full: the list comes back
    // unchanged, with the emoji first given. Only a ninth different sticker is refused.
    if (!held.some((one) => one.media_id === id)) {
      if (held.length >= mostFavourites) throw new Refusal(409, 'favorites_full')
      favouritesIn(world).set(me.id, [...held, { media_id: id, emoji: text(body.emoji) }])
    }
    return { favorites: favouritesOf(world, me) }
  }),
  signedIn('DELETE /v1/chat/stickers/favorites/:media', ({ world, me, params }) => {
    // A sticker that is not among the favourites leaves the list as it was.
    const left = favouritesOf(world, me).filter((one) => one.media_id !== params.media)
    favouritesIn(world).set(me.id, left)
    return { favorites: left }
  }),
]
