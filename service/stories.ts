// Pictures and short films that friends see for a day, the archive for what its author keeps, and albums of it for others.
import { mediaIn } from './media'
import { isFriend, maySee } from './relations'
import { Refusal, signedIn, text } from './router'
import { seededAlbums, seededStories } from './seed/stories'
import { nameFor } from './views'
import {
  albumVisibilities,
  nextId,
  personByNickname,
  records,
  type AlbumVisibility,
  type Person,
  type World,
} from './world'

interface Story {
  id: string
  author: Person
  mediaId: string
  kind: 'image' | 'video'
  width?: number
  height?: number
  /**
   * Set for seeded stories only; the route that posts one does not fill it in.
   */
  seconds?: number
  caption: string | null
  createdAt: number
  /**
   * Past this moment it leaves the feed but is not deleted: its author and the readers of its
   * albums can still open it.
   */
  expiresAt: number
  /** When somebody first saw it, by their id */
  views: Map<string, number>
  /**
   * Kept by its author and out of the feed, even within its first day.
   */
  archived: boolean
  /**
   * Chosen by the client, to recognise a story that is sent again. Empty when there is none, as in
   * seeded stories, and an empty one never counts as a repeat.
   */
  clientId: string
}

interface Album {
  id: string
  owner: Person
  title: string
  visibility: AlbumVisibility
  createdAt: number
  /**
   * The same objects as in `storiesIn`, not copies, so a change to a story shows here too. They
   * stand in the order of adding, and the last one gives the cover.
   */
  stories: Story[]
}

const hourMs = 3_600_000
const dayMs = 24 * hourMs
const longestTitle = 80

const newId = (world: World, kind: string) => `${kind}-${nextId(world)}`
/**
 * The map keeps the order of the items.
 */
const byId = <Item extends { id: string }>(items: Item[]) => new Map(items.map((item) => [item.id, item]))

/**
 * Turns the seed into stories with times counted back from now. The media and the author of each
 * seeded story must exist, as both are used without a check.
 */
const storiesIn = records((world) => {
  const now = Date.now()
  return byId(
    seededStories.map(
      ({ by, media: mediaId, caption, hoursAgo, seenBy = '', archived = false, seconds }): Story => {
        const { mimeType, width, height } = mediaIn(world).get(mediaId)!
        // One from 30 hours ago expired 6 hours ago, so it starts outside the feed.
        const createdAt = now - hoursAgo * hourMs
        // Nicknames that belong to nobody are dropped, as with the empty default. The others get
        // views a minute apart in the order listed, the first one a minute after the story was
        // made.
        const viewers = seenBy.split(' ').flatMap((nickname) => personByNickname(world, nickname) ?? [])
        return {
          id: newId(world, 'story'),
          author: personByNickname(world, by)!,
          kind: mimeType.startsWith('video/') ? 'video' : 'image',
          views: new Map(viewers.map(({ id }, index) => [id, createdAt + (index + 1) * 60_000])),
          expiresAt: createdAt + dayMs,
          caption: caption ?? null,
          clientId: '',
          mediaId,
          width,
          height,
          seconds,
          createdAt,
          archived,
        }
      },
    ),
  )
})

/**
 * The first seeded album is two days old, the next three and so on, so sorting by newest keeps the
 * seed's order.
 */
const albumsIn = records((world) =>
  byId(
    seededAlbums.map(({ by, title, visibility, stories }, index): Album => {
      const owner = personByNickname(world, by)!
      // Albums hold archived stories of their owner. Seeded media for which there is no such story
      // are left out of the album.
      const kept = [...storiesIn(world).values()].filter((story) => story.author === owner && story.archived)
      return {
        id: newId(world, 'album'),
        createdAt: Date.now() - (index + 2) * dayMs,
        stories: stories.flatMap((media) => kept.find(({ mediaId }) => mediaId === media) ?? []),
        owner,
        title,
        visibility,
      }
    }),
  ),
)

/**
 * A block counts in both directions, whoever made it.
 */
const isBlocked = (one: Person, other: Person) => one.blocked.has(other.id) || other.blocked.has(one.id)

/**
 * Worked out at each request, so no timer has to end a story. At the very moment of `expiresAt` it
 * is already over.
 */
const isCurrent = ({ archived, expiresAt }: Story) => !archived && expiresAt > Date.now()

/**
 * The order matters: owners see their own albums whatever the visibility, and a block comes before
 * `public`, so it closes public albums as well.
 */
function maySeeAlbum({ owner, visibility }: Album, me: Person): boolean {
  if (owner === me) return true
  if (isBlocked(owner, me)) return false
  return visibility === 'public' || (visibility === 'friends' && isFriend(owner, me))
}

/**
 * There are three ways to see a story: as its author, as a friend while it is current, or through
 * an album that one may see. The last also opens archived and expired stories, and for a public
 * album it does so for people who are not friends.
 */
function maySeeStory(world: World, story: Story, me: Person): boolean {
  if (story.author === me) return true
  if (isCurrent(story) && isFriend(story.author, me) && !isBlocked(story.author, me)) return true
  return [...albumsIn(world).values()].some(
    (album) => album.stories.includes(story) && maySeeAlbum(album, me),
  )
}

/**
 * Accepts undefined, since a viewer is kept only as an id and looked up among the people later. No
 * person and no permission both give null.
 */
const pictureOf = (person: Person | undefined, me: Person) =>
  person && maySee('avatar', person, me) ? person.avatar : null

const authorFor = (world: World, author: Person, me: Person) => ({
  id: author.id,
  name: nameFor(world, author.id, me),
  avatar_media_id: pictureOf(author, me),
})

const iso = (time: number) => new Date(time).toISOString()

/**
 * Made for one reader: names, pictures and `is_mine` depend on `me`, so the result must not be
 * reused for somebody else.
 */
const storyFor = (world: World, story: Story, me: Person) => ({
  id: story.id,
  author: authorFor(world, story.author, me),
  media: {
    media_id: story.mediaId,
    kind: story.kind,
    width: story.width,
    height: story.height,
    duration_seconds: story.seconds,
  },
  caption: story.caption,
  created_at: iso(story.createdAt),
  expires_at: iso(story.expiresAt),
  viewers: [...story.views].map(([id, at]) => ({
    user_id: id,
    name: nameFor(world, id, me),
    avatar_media_id: pictureOf(world.people.get(id), me),
    viewed_at: iso(at),
  })),
  is_mine: story.author === me,
  archived: story.archived,
})

/**
 * Only the count of stories and the cover, which is null for an empty album. The route for a
 * single album adds the stories themselves.
 */
const albumFor = (world: World, album: Album, me: Person) => ({
  id: album.id,
  title: album.title,
  visibility: album.visibility,
  cover_media_id: album.stories.at(-1)?.mediaId ?? null,
  story_count: album.stories.length,
  is_mine: album.owner === me,
  author: authorFor(world, album.owner, me),
  created_at: iso(album.createdAt),
})

const newestFirst = (one: { createdAt: number }, other: { createdAt: number }) =>
  other.createdAt - one.createdAt

/** What somebody may not see is not there for them. */
function findStory(world: World, id: string, me: Person): Story {
  const story = storiesIn(world).get(id)
  if (!story || !maySeeStory(world, story, me)) throw new Refusal(404, 'story_not_found')
  return story
}

function findAlbum(world: World, id: string, me: Person): Album {
  const album = albumsIn(world).get(id)
  if (!album || !maySeeAlbum(album, me)) throw new Refusal(404, 'album_not_found')
  return album
}

/**
 * First asks whether the story can be seen, then whose it is. So 403 goes only to those who may
 * see it, and others get the 404 of `findStory`.
 */
function ownStory(world: World, id: string, me: Person): Story {
  const story = findStory(world, id, me)
  if (story.author !== me) throw new Refusal(403, 'not_yours')
  return story
}

/**
 * The same two steps as in `ownStory`: 404 for an album that is hidden or missing, 403 for one
 * that is visible but somebody else's.
 */
function ownAlbum(world: World, id: string, me: Person): Album {
  const album = findAlbum(world, id, me)
  if (album.owner !== me) throw new Refusal(403, 'not_yours')
  return album
}

/**
 * Trimmed before it is measured, so spaces at the ends do not count towards the 80 characters and
 * a title of spaces alone is refused.
 */
function titleFrom(value: unknown): string {
  const title = text(value).trim()
  if (!title || title.length > longestTitle) throw new Refusal(422, 'invalid_title')
  return title
}

function visibilityFrom(value: unknown): AlbumVisibility {
  // Returns the entry from the list and not the value sent, which gives it its type without a
  // cast.
  const visibility = albumVisibilities.find((one) => one === value)
  if (!visibility) throw new Refusal(422, 'invalid_visibility')
  return visibility
}

export const storyRoutes = [
  signedIn('GET /v1/stories/feed', ({ world, me }) => {
    // Narrower than `maySeeStory`: a story that is open only through an album does not appear in
    // the feed.
    const active = [...storiesIn(world).values()]
      .filter((story) => isCurrent(story) && (story.author === me || isFriend(story.author, me)))
      .filter((story) => !isBlocked(story.author, me))
      .sort(newestFirst)
      .map((story) => storyFor(world, story, me))
    // An empty feed has no `active` at all, as undefined is dropped from the JSON. Clients must
    // expect it to be missing.
    return { data: { active: active.length ? active : undefined } }
  }),
  signedIn('GET /v1/stories/archive', ({ world, me }) => ({
    data: [...storiesIn(world).values()]
      .filter(({ author, archived }) => author === me && archived)
      .sort(newestFirst)
      .map((story) => storyFor(world, story, me)),
  })),
  signedIn('POST /v1/stories', ({ world, me, body }) => {
    const clientId = text(body.client_id)
    // Comes before the checks of the media, so a client that got no answer can send the same
    // again. It receives the story as it is now, and anything different in the new body is
    // ignored.
    const repeated = [...storiesIn(world).values()].find(
      (story) => clientId && story.author === me && story.clientId === clientId,
    )
    if (repeated) return { data: storyFor(world, repeated, me) }

    const mediaId = text(body.media_id)
    const media = mediaIn(world).get(mediaId)
    const kind = body.media_kind
    // Covers media that do not exist as well, since undefined is not the person's id. Past this
    // line `media` is known to be there.
    if (media?.ownerId !== me.id) throw new Refusal(422, 'media_not_found')
    // The kind must agree with the file: `image` for a `video/mp4` is refused.
    if ((kind !== 'image' && kind !== 'video') || !media.mimeType.startsWith(`${kind}/`))
      throw new Refusal(422, 'invalid_media_kind')
    // Read once, so that the end is exactly a day after the start. A width or height that is
    // missing, zero or not a number falls back to that of the media.
    const now = Date.now()
    const story: Story = {
      id: newId(world, 'story'),
      author: me,
      width: Number(body.width) || media.width,
      height: Number(body.height) || media.height,
      caption: text(body.caption) || null,
      createdAt: now,
      expiresAt: now + dayMs,
      views: new Map(),
      archived: false,
      mediaId,
      kind,
      clientId,
    }
    storiesIn(world).set(story.id, story)
    return { data: storyFor(world, story, me) }
  }),
  signedIn('DELETE /v1/stories/:id', ({ world, me, params }) => {
    const story = ownStory(world, params.id, me)
    storiesIn(world).delete(story.id)
    // Albums hold the story object themselves, so it would still be shown there if it were only
    // taken out of the record.
    for (const album of albumsIn(world).values()) album.stories = album.stories.filter((one) => one !== story)
  }),
  signedIn('POST /v1/stories/:id/view', ({ world, me, params }) => {
    const { author, views } = findStory(world, params.id, me)
    // Authors do not count as viewers of their own stories, and a second look keeps the time of
    // the first.
    if (author !== me && !views.has(me.id)) views.set(me.id, Date.now())
  }),
  signedIn('PATCH /v1/stories/:id/archive', ({ world, me, params, body }) => {
    const story = ownStory(world, params.id, me)
    // Only an explicit `false` brings a story back; a body without the field archives it.
    story.archived = body.archived !== false
    // Brought back, it is to be seen for another day.
    if (!story.archived && story.expiresAt <= Date.now()) story.expiresAt = Date.now() + dayMs
    return { data: storyFor(world, story, me) }
  }),

  signedIn('GET /v1/stories/albums', ({ world, me }) => ({
    data: [...albumsIn(world).values()]
      .filter((album) => maySeeAlbum(album, me))
      .sort(newestFirst)
      .map((album) => albumFor(world, album, me)),
  })),
  signedIn('POST /v1/stories/albums', ({ world, me, body }) => {
    // Title and visibility are checked while the object is built, so a refusal leaves nothing
    // stored.
    const album: Album = {
      id: newId(world, 'album'),
      owner: me,
      title: titleFrom(body.title),
      visibility: visibilityFrom(body.visibility),
      createdAt: Date.now(),
      stories: [],
    }
    albumsIn(world).set(album.id, album)
    return { data: albumFor(world, album, me) }
  }),
  signedIn('GET /v1/stories/albums/:id', ({ world, me, params }) => {
    const album = findAlbum(world, params.id, me)
    // No check for each story is needed: whoever may see the album may see what is in it, by the
    // last rule of `maySeeStory`.
    const stories = album.stories.map((story) => storyFor(world, story, me))
    return { data: { ...albumFor(world, album, me), stories } }
  }),
  signedIn('PATCH /v1/stories/albums/:id', ({ world, me, params, body }) => {
    const album = ownAlbum(world, params.id, me)
    const { title, visibility } = body
    // A field that is not sent stays as it was.
    if (title !== undefined) album.title = titleFrom(title)
    if (visibility !== undefined) album.visibility = visibilityFrom(visibility)
    return { data: albumFor(world, album, me) }
  }),
  signedIn('DELETE /v1/stories/albums/:id', ({ world, me, params }) => {
    // Only the album goes. Its stories remain archived with their author.
    albumsIn(world).delete(ownAlbum(world, params.id, me).id)
  }),
  signedIn('PUT /v1/stories/albums/:id/stories/:story', ({ world, me, params }) => {
    const album = ownAlbum(world, params.id, me)
    const story = ownStory(world, params.story, me)
    // Putting a story into an album takes it out of the feed, and it remains archived when it is
    // taken out of the album again.
    story.archived = true
    // Adding it twice changes neither the order nor the cover.
    if (!album.stories.includes(story)) album.stories = [...album.stories, story]
    return { data: albumFor(world, album, me) }
  }),
  signedIn('DELETE /v1/stories/albums/:id/stories/:story', ({ world, me, params }) => {
    const album = ownAlbum(world, params.id, me)
    // Compares ids without looking the story up, so one that is not in the album is no error.
    album.stories = album.stories.filter(({ id }) => id !== params.story)
  }),
]
