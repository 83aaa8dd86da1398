// Stories as the signed-in user sees them: those of other people and the own ones, the archive and the albums. Nothing
// announces a change: what is here changes through the user's own actions and when it is loaded again.
import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, shallowRef, watch } from 'vue'
import { RequestError } from '@/core/errors'
import { readLocalJson, writeLocal } from '@/core/localStore'
import { holdSession } from '@/core/session/generation'
import { currentUser } from '@/core/session/useAuth'
import { onUserDataReset } from '@/core/userDataReset'
import { isGone } from '@/data/chatTransport'
import { listOf } from '@/data/wireFields'
import { createLoadedList } from '../loadedList'
import { answered, isUnanswered, isUnconfirmed, tempClientId } from '../socialApi'
import {
  addStoryToAlbum,
  createStoryAlbum,
  deleteStory,
  deleteStoryAlbum,
  fetchStoryAlbums,
  fetchStoryArchive,
  fetchStoryFeed,
  postStory,
  registerStoryView,
  removeStoryFromAlbum,
  setStoryArchived,
  updateStoryAlbum,
  type AlbumVisibility,
  type Story,
  type StoryAlbum,
  type StoryGroup,
  type StoryInput,
} from './storiesApi'

type ActionError = 'delete_failed' | 'archive_failed' | 'album_failed'

const dayMs = 24 * 60 * 60 * 1000

const viewedKey = (userId: string) => `parlivo-stories-viewed-v1/${userId}`

const readViewed = (userId: string): ReadonlySet<string> =>
  new Set(listOf(readLocalJson(viewedKey(userId))).filter((id) => typeof id === 'string'))

interface Dated {
  id: string
  created_at: string
}

const momentOf = ({ created_at }: Dated): number => Date.parse(created_at) || 0
const without = <Item extends Dated>(list: readonly Item[], id: string) =>
  list.filter((item) => item.id !== id)

/** No two stories have it: each has a file of its own. */
const contentOf = ({ media, caption }: Pick<StoryInput, 'media' | 'caption'>): string =>
  JSON.stringify([media.media_id, caption ?? null])

/** The list with this item in place of its older copy, newest first. */
const upserted = <Item extends Dated>(list: readonly Item[], item: Item): Item[] =>
  [...without(list, item.id), item].sort((a, b) => momentOf(b) - momentOf(a))

/** Whoever posted last comes first; the stories of one person run from the oldest to the newest. */
export function groupStories(stories: readonly Story[]): StoryGroup[] {
  const groups = new Map<string, StoryGroup>()
  for (const story of stories) {
    const group = groups.get(story.author.id)
    if (group) group.stories.push(story)
    else groups.set(story.author.id, { author: story.author, stories: [story] })
  }
  for (const group of groups.values()) group.stories.sort((a, b) => momentOf(a) - momentOf(b))
  const newest = (group: StoryGroup) => momentOf(group.stories.at(-1)!)
  return [...groups.values()].sort((a, b) => newest(b) - newest(a))
}

export const useStoriesStore = defineStore('stories', () => {
  const stories = createLoadedList<Story>(async () => (await fetchStoryFeed()).active)
  const archive = createLoadedList<Story>(fetchStoryArchive)
  const albumList = createLoadedList<StoryAlbum>(fetchStoryAlbums)

  const albumMutation = ref<string | null>(null)
  const publishing = ref(false)
  const publishingError = ref<'failed' | null>(null)
  const actionError = ref<ActionError | null>(null)
  const deleting = shallowReactive(new Set<string>())
  const archiving = shallowReactive(new Set<string>())
  const viewing = new Set<string>()
  /** What was to be published and is not confirmed, by its own id. The list forgets it when it is loaded again. */
  const tried = new Map<string, string>()

  const myId = () => currentUser.value?.id ?? ''
  const myName = () => currentUser.value?.name || 'Я'
  const viewedIds = shallowRef(readViewed(myId()))
  watch(myId, (id) => (viewedIds.value = readViewed(id)), { flush: 'sync' })

  const put = (story: Story) => stories.change(upserted(stories.items.value, story))
  const putAlbum = (album: StoryAlbum) => albumList.change(upserted(albumList.items.value, album))

  /** What was changed stays changed when the lists cannot be loaded afterwards. */
  async function resync(after: string, ...loads: (() => Promise<void>)[]): Promise<void> {
    const holds = holdSession()
    try {
      for (const load of loads) await load()
    } catch (error) {
      if (holds()) console.warn(`[stories] ${after} failed`, error)
    }
  }

  const lookAgain = (error: unknown) =>
    void (isUnanswered(error) && resync('resync after lost answer', albumList.refresh))

  /** Answers whether the change was made. What went wrong for an earlier user is no business of this one. */
  async function change(name: string, code: ActionError, work: () => Promise<unknown>): Promise<boolean> {
    const holds = holdSession()
    try {
      await work()
      if (!holds()) return false
      actionError.value = null
      return true
    } catch (error) {
      if (!holds()) return false
      console.warn(`[stories] ${name} failed:`, error)
      lookAgain(error)
      actionError.value = code
      return false
    }
  }

  /** A story that is being changed is not changed again: the second call counts as done. */
  async function changeOnce(
    running: Set<string>,
    storyId: string,
    work: () => Promise<boolean>,
  ): Promise<boolean> {
    if (running.has(storyId)) return true
    running.add(storyId)
    try {
      return await work()
    } finally {
      running.delete(storyId)
    }
  }

  /** Returns the id of the story: the service's, or its own one when it could not be published. */
  async function createStory({
    media,
    caption,
  }: Pick<StoryInput, 'media' | 'caption'>): Promise<string | null> {
    if (publishing.value) return null
    publishing.value = true
    publishingError.value = null
    const holds = holdSession()
    // The service may have taken the first try, and only its answer was lost: under the same id it takes none twice.
    const content = contentOf({ media, caption })
    const ownId = [...tried.keys()].find((id) => tried.get(id) === content) ?? tempClientId()
    tried.set(ownId, content)
    const now = Date.now()
    put({
      id: ownId,
      author: { id: myId(), name: myName(), avatar_media_id: null },
      media,
      caption: caption ?? null,
      created_at: new Date(now).toISOString(),
      expires_at: new Date(now + dayMs).toISOString(),
      viewers: [],
      is_mine: true,
      archived: false,
    })
    try {
      const story = await postStory({ media, caption, client_id: ownId })
      if (!holds()) return ownId
      if (!story?.id) throw new Error('no story in the answer')
      tried.delete(ownId)
      stories.change(without(stories.items.value, ownId))
      put(story)
      actionError.value = null
      await resync('feed resync after create', stories.refresh)
      return story.id
    } catch (error) {
      if (!holds()) return ownId
      console.warn('[stories] create failed, kept locally:', error)
      publishingError.value = 'failed'
      return ownId
    } finally {
      if (holds()) publishing.value = false
    }
  }

  const removeStory = (storyId: string): Promise<boolean> =>
    changeOnce(deleting, storyId, async () => {
      const content = tried.get(storyId)
      const isDone = await change('delete', 'delete_failed', async () => {
        if (isUnconfirmed(storyId)) tried.delete(storyId)
        else await deleteStory(storyId)
        stories.change(without(stories.items.value, storyId))
        archive.change(without(archive.items.value, storyId))
      })
      // An album that held it has one less, and perhaps another cover.
      if (isDone) await resync('feed resync after delete', stories.refresh, albumList.refresh)
      // The service may have it all the same, and only its answer was lost.
      const published = stories.items.value.find((story) => story.is_mine && contentOf(story) === content)
      return published && isDone ? removeStory(published.id) : isDone
    })

  const saveToArchive = (storyId: string): Promise<boolean> =>
    changeOnce(archiving, storyId, async () => {
      const isDone = await change('archive', 'archive_failed', async () => {
        const story = answered(await setStoryArchived(storyId, true))
        stories.change(without(stories.items.value, storyId))
        archive.change([story, ...without(archive.items.value, storyId)])
      })
      if (isDone) await resync('feed resync after archive', stories.refresh)
      return isDone
    })

  /** Answers whether it can still be seen: its author may have deleted it, or be no friend any more. */
  async function viewStory(storyId: string): Promise<boolean> {
    const find = () => stories.items.value.find(({ id }) => id === storyId)
    const shown = find()
    if (!shown || viewing.has(storyId)) return true
    const userId = myId()
    if (!viewedIds.value.has(storyId)) {
      viewedIds.value = new Set(viewedIds.value).add(storyId)
      if (userId) writeLocal(viewedKey(userId), JSON.stringify([...viewedIds.value]))
    }
    if (shown.is_mine) return true
    const holds = holdSession()
    viewing.add(storyId)
    try {
      await registerStoryView(storyId)
      const story = holds() ? find() : undefined
      if (!story || story.viewers.some(({ user_id }) => user_id === userId)) return true
      const me = { user_id: userId, name: myName(), avatar_media_id: null }
      put({ ...story, viewers: [...story.viewers, { ...me, viewed_at: new Date().toISOString() }] })
      return true
    } catch (error) {
      if (!holds()) return false
      console.warn('[stories] register view failed:', error)
      if (isGone(error)) stories.change(without(stories.items.value, storyId))
      return !isGone(error)
    } finally {
      viewing.delete(storyId)
    }
  }

  async function createAlbum(title: string, visibility: AlbumVisibility): Promise<StoryAlbum | null> {
    const holds = holdSession()
    try {
      const album = await createStoryAlbum({ title, visibility })
      if (!holds()) return null
      putAlbum(album)
      actionError.value = null
      return album
    } catch (error) {
      if (!holds()) return null
      const answer = error instanceof RequestError ? error.response : undefined
      console.warn(
        '[stories] create album failed:',
        error,
        answer && { status: answer.status, body: answer.data },
      )
      lookAgain(error)
      actionError.value = 'album_failed'
      return null
    }
  }

  const updateAlbum = (
    albumId: string,
    patch: Partial<Pick<StoryAlbum, 'title' | 'visibility'>>,
  ): Promise<boolean> =>
    change('update album', 'album_failed', async () => putAlbum(await updateStoryAlbum(albumId, patch)))

  const deleteAlbum = (albumId: string): Promise<boolean> =>
    change('delete album', 'album_failed', async () => {
      await deleteStoryAlbum(albumId)
      albumList.change(without(albumList.items.value, albumId))
    })

  /** Filing stories: one such change at a time, whatever it is about. */
  async function changeAlone(lock: string, work: () => Promise<boolean>): Promise<boolean> {
    if (albumMutation.value !== null) return false
    const holds = holdSession()
    albumMutation.value = lock
    try {
      return await work()
    } finally {
      if (holds()) albumMutation.value = null
    }
  }

  const archiveToAlbum = (storyId: string, albumId: string): Promise<boolean> =>
    changeAlone(albumId, async () => {
      const isDone = await change('archive to album', 'archive_failed', async () =>
        putAlbum(await addStoryToAlbum(albumId, storyId)),
      )
      if (!isDone) return false
      archive.outdate()
      await resync('resync after archiveToAlbum', stories.refresh, albumList.refresh)
      return true
    })

  const archiveStoryOnly = (storyId: string): Promise<boolean> =>
    changeAlone('__archive__', async () => {
      const isDone = await change('archive', 'archive_failed', () => setStoryArchived(storyId, true))
      if (!isDone) return false
      archive.outdate()
      await resync('resync after archive', stories.refresh)
      return true
    })

  const restoreStory = (storyId: string): Promise<boolean> =>
    changeAlone('__restore__', async () => {
      const isDone = await change('restore', 'album_failed', () => setStoryArchived(storyId, false))
      if (isDone) await resync('resync after restore', stories.refresh, archive.refresh)
      return isDone
    })

  const removeFromAlbum = (albumId: string, storyId: string): Promise<boolean> =>
    changeAlone(albumId, async () => {
      const isDone = await change('remove from album', 'album_failed', () =>
        removeStoryFromAlbum(albumId, storyId),
      )
      if (isDone) await resync('resync after removeFromAlbum', albumList.refresh)
      return isDone
    })

  onUserDataReset(() => {
    for (const list of [stories, archive, albumList]) list.reset()
    for (const running of [deleting, archiving, viewing, tried]) running.clear()
    albumMutation.value = publishingError.value = actionError.value = null
    publishing.value = false
    viewedIds.value = new Set()
  })

  return {
    feed: computed(() => groupStories(stories.items.value)),
    myStories: computed(() => stories.items.value.filter(({ author }) => author.id === myId())),
    /** For the first time: placeholders that come back with each further try would blink. */
    feedLoading: computed(() => stories.isLoading.value && !stories.hasFailed.value),
    feedLoaded: stories.isLoaded,
    myArchived: computed(() => archive.items.value),
    archiveLoading: archive.isLoading,
    archiveLoaded: archive.isLoaded,
    albums: albumList.items,
    myAlbums: computed(() => albumList.items.value.filter(({ is_mine }) => is_mine)),
    albumsLoading: albumList.isLoading,
    albumsLoaded: albumList.isLoaded,
    /** An album's id, "__archive__" or "__restore__" while a story is being filed */
    albumMutation,
    publishing,
    publishingError,
    actionError,
    /** Stories that this device has shown to the user */
    viewedIds,
    isDeleting: (storyId: string): boolean => deleting.has(storyId),
    isArchiving: (storyId: string): boolean => archiving.has(storyId),
    ensureFeed: stories.ensure,
    refreshFeed: stories.refresh,
    ensureArchive: archive.ensure,
    refreshArchive: archive.refresh,
    ensureAlbums: albumList.ensure,
    refreshAlbums: albumList.refresh,
    createStory,
    removeStory,
    saveToArchive,
    viewStory,
    createAlbum,
    updateAlbum,
    deleteAlbum,
    archiveToAlbum,
    archiveStoryOnly,
    restoreStory,
    removeFromAlbum,
  }
})
