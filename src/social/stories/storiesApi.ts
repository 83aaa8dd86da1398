// Stories as the service sends them: they keep its names everywhere.
import { removal } from '@/core/errors'
import { pathSegment } from '@/core/pathSegment'
import { fieldsOf, keyOf, line, prose, recordsOf, text, type Fields } from '@/data/wireFields'
import { answered, askSocial, authored } from '../socialApi'

export interface StoryAuthor {
  id: string
  name: string
  avatar_media_id?: string | null
}

export interface StoryMedia {
  media_id: string
  kind: 'image' | 'video'
  width?: number
  height?: number
  duration_seconds?: number
}

export interface StoryViewerEntry {
  user_id: string
  name: string
  avatar_media_id?: string | null
  viewed_at: string
}

/**
 * The times are ISO strings. Neither `archived` nor `expires_at` alone tells whether a story is
 * current; `isStoryActive` weighs both.
 */
export interface Story {
  id: string
  author: StoryAuthor
  media: StoryMedia
  caption?: string | null
  created_at: string
  expires_at: string
  viewers: StoryViewerEntry[]
  is_mine: boolean
  archived: boolean
}

/**
 * The value is taken from the wire unchecked, so another one can turn up at run time.
 */
export type AlbumVisibility = 'public' | 'friends' | 'private'

/** Stories of one person that outlive their day. */
export interface StoryAlbum {
  id: string
  title: string
  visibility: AlbumVisibility
  cover_media_id?: string | null
  story_count: number
  is_mine: boolean
  author: StoryAuthor
  created_at: string
  /** Only when one album was asked for */
  stories?: Story[]
}

/** Somebody's stories, oldest first. */
export interface StoryGroup {
  author: StoryAuthor
  stories: Story[]
}

/** Whether a story still stands among the current ones. */
export function isStoryActive({ archived, expires_at }: Story, now = Date.now()): boolean {
  if (archived) return false
  const end = Date.parse(expires_at)
  // A date that cannot be read keeps the story active. A story that ends exactly now is over,
  // since `end` has to be greater.
  return Number.isNaN(end) || end > now
}

const storyPath = (storyId: string) => `/stories/${pathSegment(storyId)}`
/**
 * Both paths begin with a slash, so they can be joined: album `a1` and story `s1` give
 * `/stories/albums/a1/stories/s1`.
 */
const albumPath = (albumId: string) => `/stories/albums/${pathSegment(albumId)}`

/**
 * Null for a value without an id, an author or a media id. The other fields are passed on
 * unchecked under the cast.
 */
function storyFromWire(value: unknown): Story | null {
  const wire = authored(value)
  if (!wire || !text(fieldsOf(wire.media)?.media_id)) return null
  const viewers = recordsOf(wire.viewers, (viewer) =>
    keyOf(viewer.user_id) ? ({ ...viewer, name: line(viewer.name) } as StoryViewerEntry) : null,
  )
  return { ...wire, caption: prose(wire.caption) || null, viewers } as Story
}

/**
 * `stories` stays undefined when the service sent none, as in the list of albums; an empty array
 * remains an array and means an album without stories.
 */
function albumFromWire(value: unknown): StoryAlbum | null {
  const wire = authored(value)
  if (!wire) return null
  const stories = wire.stories ? recordsOf(wire.stories, storyFromWire) : undefined
  return { ...wire, title: line(wire.title), stories } as StoryAlbum
}

/**
 * For calls that answer one album: an answer that holds no readable album becomes an error instead
 * of a null.
 */
const album = async (answer: Promise<unknown>) => answered(albumFromWire(await answer))

export const fetchStoryFeed = async (): Promise<{ active: Story[] }> => ({
  active: recordsOf((await askSocial<Fields>('get', '/stories/feed')).active, storyFromWire),
})

export const fetchStoryArchive = async (): Promise<Story[]> =>
  recordsOf(await askSocial('get', '/stories/archive'), storyFromWire)

export interface StoryInput {
  media: StoryMedia
  caption?: string | null
  client_id?: string
}

export async function postStory({ media, caption, client_id }: StoryInput): Promise<Story> {
  const { media_id, kind: media_kind, width, height } = media
  // Fails before a request is made, so the service knows nothing of such a story.
  if (!media_id) throw new Error('story media has no media_id: upload media first')
  // Spreading a falsy value adds nothing, so a width of 0 or an empty caption is left out instead
  // of being sent.
  const body = {
    media_id,
    media_kind,
    ...(width && { width }),
    ...(height && { height }),
    ...(caption && { caption }),
    ...(client_id && { client_id }),
  }
  // An answer without a story fails with a plain error. `isUnanswered` is false for it, because
  // the service did respond.
  return answered(storyFromWire(await askSocial('post', '/stories', body)))
}

export const deleteStory = (storyId: string): Promise<void> =>
  removal(askSocial('delete', storyPath(storyId)))

/**
 * Null is a valid result here: the change went through, but the answer held no story. With
 * `archived` false the story is taken out of the archive.
 */
export const setStoryArchived = async (storyId: string, archived = true): Promise<Story | null> =>
  storyFromWire(await askSocial('patch', `${storyPath(storyId)}/archive`, { archived }))

/**
 * The path ends in `/view`, which `askSocial` exempts from telling other windows; otherwise
 * looking at stories would make them load again and again.
 */
export const registerStoryView = (storyId: string): Promise<void> =>
  askSocial('post', `${storyPath(storyId)}/view`)

export const fetchStoryAlbums = async (): Promise<StoryAlbum[]> =>
  recordsOf(await askSocial('get', '/stories/albums'), albumFromWire)

export const createStoryAlbum = ({
  title,
  visibility,
}: Pick<StoryAlbum, 'title' | 'visibility'>): Promise<StoryAlbum> =>
  album(askSocial('post', '/stories/albums', { title: title.trim(), visibility }))

/** With its stories */
export const fetchStoryAlbum = (albumId: string): Promise<StoryAlbum> =>
  album(askSocial('get', albumPath(albumId)))

/**
 * Sends just the fields that were given. The test is for undefined, not for falsy values, so `{
 * visibility: 'public' }` leaves the title alone while an empty title would be sent.
 */
export const updateStoryAlbum = (
  albumId: string,
  { title, visibility }: Partial<Pick<StoryAlbum, 'title' | 'visibility'>>,
): Promise<StoryAlbum> =>
  album(
    askSocial('patch', albumPath(albumId), {
      ...(title !== undefined && { title }),
      ...(visibility !== undefined && { visibility }),
    }),
  )

export const deleteStoryAlbum = (albumId: string): Promise<void> =>
  removal(askSocial('delete', albumPath(albumId)))

export const addStoryToAlbum = (albumId: string, storyId: string): Promise<StoryAlbum> =>
  album(askSocial('put', albumPath(albumId) + storyPath(storyId)))

export const removeStoryFromAlbum = (albumId: string, storyId: string): Promise<void> =>
  removal(askSocial('delete', albumPath(albumId) + storyPath(storyId)))
