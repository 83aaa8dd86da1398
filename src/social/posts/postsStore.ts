// All that is known of posts. Each is kept once, by its id, and the lists hold ids: a change shows wherever the post
// stands, on walls, in the feed and in chats. Nothing of it is stored on the device.
import { defineStore } from 'pinia'
import { computed, shallowReactive, toRaw } from 'vue'
import { createLoader, shareRunning } from '@/core/async'
import { RequestError, statusOf } from '@/core/errors'
import { holdSession, runInSession } from '@/core/session/generation'
import { currentUser } from '@/core/session/useAuth'
import { onUserDataReset } from '@/core/userDataReset'
import { isGone } from '@/data/chatTransport'
import { onContactsBookInvalidated } from '@/data/realtime/contacts'
import { parseTimestampMs } from '@/data/timestamps'
import { keepTrying } from '@/messages/repository/keepTrying'
import { answered, isUnanswered, tempClientId } from '../socialApi'
import { applyPollVote } from './pollVote'
import {
  changesOver,
  createRepost,
  deletePost,
  editPost,
  fetchFeedPosts,
  fetchPost,
  fetchWallPosts,
  pollFromDraft,
  postWallKey,
  publishPost,
  registerPostView,
  selfPostAuthor,
  sendPostReaction,
  toggleReactionList,
  votePostPoll,
  wallKey,
  type Post,
  type PostContent,
  type PostDraft,
  type PostInput,
  type PostPage,
  type PostTry,
} from './postsApi'
import { createPostComments } from './postComments'
import type { SubmittedPost } from './postDrafts'
import { isWider } from './postVisibilities'
import { createPromptChanges } from './promptChanges'

interface PostList {
  ids: readonly string[]
  /** Asks for the next page; without one there is none. */
  cursor: string | null
  isLoading: boolean
  isLoaded: boolean
}

const feedKey = 'feed' // no wall's key: those have a colon
const firstPage = 50
const nextPage = 25
/** So long a post that a chat shows counts as it was. */
const freshMs = 60_000
const noList: PostList = { ids: [], cursor: null, isLoading: false, isLoaded: false }

/** Nobody can be asked for it; a lost connection says nothing of the kind. */
const isClosed = (error: unknown): boolean => isGone(error) || !(error instanceof RequestError)

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other)
const originalOf = (post: Post): string => post.repost_of?.id ?? post.id

export const usePostsStore = defineStore('posts', () => {
  const records = shallowReactive(new Map<string, Post>())
  const keptAt = new Map<string, number>()
  const lists = shallowReactive(new Map<string, PostList>())
  const missing = shallowReactive(new Set<string>())
  /**
   * Posts that the reader deleted: a page that was under way meanwhile does not bring them back. And the client ids of
   * those that were gone when they came again.
   */
  const deleted = new Set<string>()
  const viewed = new Set<string>()
  const reposting = shallowReactive(new Set<string>())
  const deleting = shallowReactive(new Set<string>())
  const changes = createPromptChanges()
  const comments = createPostComments((postId, next) => {
    const count = postOf(postId)?.comments_count ?? 0
    if (next(count) !== count) patch(postId, { comments_count: Math.max(0, next(count)) })
  })

  const postOf = (id: string): Post | undefined => toRaw(records).get(id)
  const listOf = (key: string): PostList => toRaw(lists).get(key) ?? noList
  function changeList(key: string, fields: Partial<PostList>): void {
    const next = { ...listOf(key), ...fields }
    if (!isSame(listOf(key), next)) lists.set(key, next)
  }
  const postsIn = (key: string): Post[] =>
    (lists.get(key) ?? noList).ids.flatMap((id) => records.get(id) ?? [])

  function newestFirst(ids: Iterable<string>): string[] {
    const timeOf = (id: string) => parseTimestampMs(postOf(id)?.created_at)
    return [...new Set(ids)].sort((a, b) => timeOf(b) - timeOf(a))
  }

  function keep(post: Post): void {
    if (!isSame(postOf(post.id), post)) records.set(post.id, post)
    keptAt.set(post.id, Date.now())
    missing.delete(post.id)
  }

  /** Pages that were asked for before a change here may not know of it. */
  const outdatePages = (): void => [...toRaw(lists).keys()].forEach(firstPages.outdate)

  function patch(id: string, fields: Partial<Post>): void {
    const post = postOf(id)
    if (post) records.set(id, { ...post, ...fields })
    outdatePages()
  }

  /** A post and its reposts carry the same reactions and votes. */
  function patchAll(id: string, fields: Pick<Partial<Post>, 'reactions' | 'poll'>): void {
    const post = postOf(id)
    if (!post) return
    for (const other of [...toRaw(records).values()])
      if (originalOf(other) === originalOf(post)) patch(other.id, fields)
  }

  function upsert(post: Post): void {
    keep(post)
    outdatePages()
    const wall = postWallKey(post)
    changeList(wall, { ids: newestFirst([...listOf(wall).ids, post.id]) })
    const feed = listOf(feedKey)
    if (feed.isLoaded && post.author.id === currentUser.value?.id && !feed.ids.includes(post.id))
      changeList(feedKey, { ids: newestFirst([post.id, ...feed.ids]) })
  }

  function drop(id: string): void {
    for (const [key, { ids }] of [...toRaw(lists)])
      if (ids.includes(id)) changeList(key, { ids: ids.filter((one) => one !== id) })
    records.delete(id)
  }

  const pageOf = (key: string, options: { cursor?: string; limit: number }): Promise<PostPage> => {
    const [ownerType = '', ownerId = ''] = key.split(/:(.*)/s)
    return key === feedKey ? fetchFeedPosts(options) : fetchWallPosts(ownerType, ownerId, options)
  }

  /** Answers the ids of those that the reader has not deleted. */
  function keepPage({ posts }: PostPage): string[] {
    const kept = posts.filter(({ id }) => !deleted.has(id))
    kept.forEach(keep)
    return kept.map(({ id }) => id)
  }

  const firstPages = createLoader<string>(async (isCurrent, key) => {
    const page = await pageOf(key, { limit: firstPage })
    // Somebody may be reading further down, where posts are changed and deleted, too.
    const further = () => Math.min(firstPage, listOf(key).ids.length - page.posts.length)
    while (page.next_cursor && isCurrent() && further() > 0) {
      const next = await pageOf(key, { cursor: page.next_cursor, limit: further() })
      page.posts.push(...next.posts)
      page.next_cursor = next.next_cursor
    }
    if (!isCurrent()) return
    const ids = keepPage(page)
    const { ids: held, cursor } = listOf(key)
    const unsent = held.filter((id) => sending.has(id))
    // As many new ones as came on top have pushed others off the end.
    const end = page.next_cursor ? held.indexOf(ids.at(-1) ?? '') + 1 : 0
    const rest = end ? held.slice(end) : []
    changeList(key, {
      ids: [...new Set([...unsent, ...ids, ...rest])],
      cursor: rest.length ? cursor : (page.next_cursor ?? null),
      isLoaded: true,
    })
    if (key.startsWith('user:') && key !== wallKey('user', currentUser.value?.id ?? ''))
      countViews(ids.slice(0, firstPage))
  })

  function countViews(ids: readonly string[]): void {
    for (const id of ids) {
      if (viewed.has(id)) continue
      viewed.add(id)
      registerPostView(id).catch(() => {})
    }
  }

  /** What is known of a list stays while it is asked for again. */
  async function refresh(key: string): Promise<void> {
    if (listOf(key).isLoaded) return firstPages.load(key)
    const holds = holdSession()
    changeList(key, { isLoading: true })
    try {
      await firstPages.load(key)
    } finally {
      if (holds()) changeList(key, { isLoading: false })
    }
  }

  async function ensure(key: string): Promise<void> {
    const { isLoaded, isLoading } = listOf(key)
    if (!isLoaded && !isLoading) await refresh(key)
  }

  async function loadMore(key: string): Promise<void> {
    const { cursor, isLoading } = listOf(key)
    if (!cursor || isLoading) return
    const holds = holdSession()
    changeList(key, { isLoading: true })
    try {
      const page = await pageOf(key, { cursor, limit: nextPage })
      // The list may have been loaded anew meanwhile, and end elsewhere.
      if (!holds() || listOf(key).cursor !== cursor) return
      const ids = newestFirst([...listOf(key).ids, ...keepPage(page)])
      changeList(key, { ids, cursor: page.next_cursor ?? null })
    } finally {
      if (holds()) changeList(key, { isLoading: false })
    }
  }

  async function loadShared(postId: string): Promise<void> {
    const holds = holdSession()
    try {
      const post = answered(await fetchPost(postId))
      if (!deleted.has(postId)) keep(post)
    } catch (error) {
      if (!holds()) return
      console.warn('[posts] load shared post failed:', error)
      if (!isClosed(error)) return
      missing.add(postId)
      drop(postId)
    }
  }
  let loadSharedOnce = shareRunning(loadShared)

  onContactsBookInvalidated(() => keptAt.clear()) // friends see more

  /**
   * Never fails. After a lost connection the next call asks again, and after a while whether it is as it was. Answers
   * whether the service has said how it is now.
   */
  async function ensurePost(postId: string, longestMs = freshMs): Promise<boolean> {
    const isFresh = Date.now() - (keptAt.get(postId) ?? 0) < longestMs
    if (!isFresh) keptAt.delete(postId)
    if (postId && !isFresh && !toRaw(missing).has(postId)) await loadSharedOnce(postId)
    return keptAt.has(postId)
  }

  /** After a refusal its author may have deleted or hidden it, and after a lost answer it may be as it was to become. */
  async function unlessGone<Result>(postId: string, request: Promise<Result>): Promise<Result> {
    try {
      return await request
    } catch (error) {
      if (isGone(error) || isUnanswered(error)) void loadSharedOnce(postId)
      throw error
    }
  }

  // What the reader does with posts. All of it fails when the service refuses, unless it says otherwise.

  /** Client ids of posts that are on their way */
  const sending = new Set<string>()

  async function createPost(
    input: PostDraft & Partial<Pick<PostInput, 'owner_type' | 'owner_id' | 'repost_of'> & SubmittedPost>,
  ): Promise<Post> {
    const { client_id = tempClientId(), owner_type = 'user' } = input
    const owner_id = input.owner_id ?? (owner_type === 'user' ? (currentUser.value?.id ?? '') : '')
    const now = new Date().toISOString()
    const holds = holdSession()
    let triesLeft = 2
    sending.add(client_id)
    upsert({
      id: client_id,
      author: selfPostAuthor(),
      owner_type,
      owner_id,
      text: input.text,
      media: input.media,
      poll: input.poll && pollFromDraft(input.poll),
      visibility: owner_type === 'user' ? input.visibility : 'everyone',
      repost_of: input.repost_of ?? null,
      reactions: [],
      comments_count: 0,
      views: 0,
      reposts_count: 0,
      is_mine: true,
      created_at: now,
      updated_at: now,
    })
    try {
      // Perhaps only the answer was lost: the service takes a post once under its id.
      const publish = async (id: string) => {
        const send = async () =>
          holds() ? publishPost({ ...input, client_id: id, owner_type, owner_id }) : null
        return answered(await keepTrying(send, (error) => isUnanswered(error) && --triesLeft > 0))
      }
      const { text, visibility, repost_of, comesAgain } = input
      // An earlier try may have arrived, and have been deleted since, perhaps on another device. Then the post goes by the
      // next id, in further tries, too.
      let sentAs = client_id
      while (deleted.has(sentAs)) sentAs += '-anew'
      let post = await publish(sentAs)
      const { id } = post
      const isGoneSince =
        deleted.has(id) || (comesAgain && (await runInSession(() => fetchPost(id).then(() => false, isGone))))
      if (isGoneSince) {
        drop(id)
        deleted.add(sentAs)
        post = await publish(`${sentAs}-anew`)
      }
      drop(client_id)
      upsert(post)
      // It has been there since an earlier try, which was for others or said less. What is narrower than it was to be in the
      // first place was changed elsewhere since.
      const saidLess = comesAgain && !repost_of && text !== post.text && text.startsWith(post.text)
      const isForOthers = comesAgain ? post.visibility !== visibility : isWider(post.visibility, visibility)
      if (saidLess || (isForOthers && owner_type === 'user'))
        await updatePost(post.id, { ...post, text, visibility })
      return post
    } catch (error) {
      drop(client_id)
      console.warn('[posts] create failed:', error)
      if (triesLeft < 2 && holds()) void refresh(wallKey(owner_type, owner_id)).catch(() => {}) // an answer was lost
      throw error
    } finally {
      sending.delete(client_id)
    }
  }

  /**
   * Only what was changed here: the rest may be otherwise by now, from another device. Whoever tries again names the earlier
   * `tries`.
   */
  async function updatePost(
    postId: string,
    body: PostContent,
    tries: readonly PostTry[] = [],
  ): Promise<void> {
    const before = postOf(postId)
    const saving = fetchPost(postId).then((answer) => {
      const now = answered(answer)
      const { text, visibility, media } = before ?? now
      return editPost(postId, changesOver(now, body, { text: text.trim(), visibility, media }, tries))
    })
    // One that is gone stays on screen: what was written would go with it.
    saving.catch((error) => void (isUnanswered(error) && loadSharedOnce(postId)))
    const { text, visibility, updated_at, media } = answered(await saving)
    patch(postId, { text, visibility, updated_at, media })
    // Reposts say what the original says, until their own authors change it.
    for (const post of [...toRaw(records).values()])
      if (before && post.repost_of?.id === postId)
        patch(post.id, {
          ...(isSame(post.text, before.text) && { text }),
          ...(isSame(post.media, before.media) && { media }),
        })
  }

  /** Its reposts go with it, and chats say that it is no longer there. */
  async function removePost(postId: string): Promise<void> {
    if (toRaw(deleting).has(postId)) return
    deleting.add(postId)
    try {
      await deletePost(postId)
      for (const { id, repost_of: original } of [...toRaw(records).values()]) {
        if (id !== postId && original?.id !== postId) continue
        deleted.add(id)
        missing.add(id)
        drop(id)
      }
    } finally {
      deleting.delete(postId)
    }
  }

  /** By post what was known when its repost was first tried, if no answer came */
  const unanswered = new Map<string, ReadonlySet<string>>()

  /** What is tried again may be there already: the service knows no repost by an id of ours. */
  async function findRepost(postId: string): Promise<Post | undefined> {
    const before = unanswered.get(postId)
    const post = postOf(postId)
    if (!before || !post) return undefined
    const wall = wallKey('user', currentUser.value?.id ?? '')
    await refresh(wall)
    return postsIn(wall).find(({ id, repost_of }) => repost_of?.id === originalOf(post) && !before.has(id))
  }

  async function repost(postId: string): Promise<void> {
    if (toRaw(reposting).has(postId)) return
    reposting.add(postId)
    const known = new Set(toRaw(records).keys())
    try {
      upsert((await findRepost(postId)) ?? answered(await unlessGone(postId, createRepost(postId))))
      unanswered.delete(postId)
    } catch (error) {
      if (statusOf(error) === undefined && !unanswered.has(postId)) unanswered.set(postId, known)
      throw error
    } finally {
      reposting.delete(postId)
    }
  }

  const reactionsKey = (id: string) => `reactions ${id}`
  const pollKey = (id: string) => `poll ${id}`

  /** Never fails: what the service refuses is no longer shown. */
  async function toggleReaction(postId: string, emoji: string): Promise<void> {
    const read = () => postOf(postId)?.reactions ?? []
    await changes
      .change(reactionsKey(postId), {
        read,
        show: (reactions) => patchAll(postId, { reactions }),
        next: toggleReactionList(read(), emoji),
        ask: () => unlessGone(postId, sendPostReaction(postId, emoji)),
      })
      .catch((error) => console.warn('[posts] reaction failed:', error))
  }

  /** Likewise. */
  async function vote(postId: string, optionIds: string[]): Promise<void> {
    const read = () => postOf(postId)?.poll
    if (changes.isRunning(pollKey(postId)) || !read()) return
    await changes
      .change(pollKey(postId), {
        read,
        show: (poll) => patchAll(postId, { poll }),
        next: applyPollVote(read(), optionIds),
        ask: async () =>
          answered(await unlessGone(postId, votePostPoll({ post_id: postId, option_ids: optionIds }))),
      })
      .catch((error) => console.warn('[posts] vote failed:', error))
  }

  onUserDataReset(() => {
    for (const held of [records, keptAt, lists, missing, deleted, viewed]) held.clear()
    for (const running of [sending, reposting, unanswered, deleting, changes]) running.clear()
    loadSharedOnce = shareRunning(loadShared) // the next user does not wait for the answers to this one
  })

  const wall = (ownerType: string, ownerId: string) => lists.get(wallKey(ownerType, ownerId)) ?? noList
  const feed = computed(() => lists.get(feedKey) ?? noList)

  return {
    postsFor: (ownerType: string, ownerId: string): Post[] => postsIn(wallKey(ownerType, ownerId)),
    feedLoading: (ownerType: string, ownerId: string): boolean => wall(ownerType, ownerId).isLoading,
    feedLoaded: (ownerType: string, ownerId: string): boolean => wall(ownerType, ownerId).isLoaded,
    hasMore: (ownerType: string, ownerId: string): boolean => wall(ownerType, ownerId).cursor !== null,
    feedPosts: computed(() => postsIn(feedKey)),
    feedPostsLoading: computed(() => feed.value.isLoading),
    feedPostsLoaded: computed(() => feed.value.isLoaded),
    hasMoreFeedPosts: (): boolean => feed.value.cursor !== null,
    isReacting: (postId: string): boolean => changes.isRunning(reactionsKey(postId)),
    isVoting: (postId: string): boolean => changes.isRunning(pollKey(postId)),
    isReposting: (postId: string): boolean => reposting.has(postId),
    isDeleting: (postId: string): boolean => deleting.has(postId),
    postById: (postId: string): Post | undefined => records.get(postId),
    isPostMissing: (postId: string): boolean => missing.has(postId),
    ensureWall: (ownerType: string, ownerId: string): Promise<void> => ensure(wallKey(ownerType, ownerId)),
    loadMorePosts: (ownerType: string, ownerId: string): Promise<void> =>
      loadMore(wallKey(ownerType, ownerId)),
    refreshWall: (ownerType: string, ownerId: string): Promise<void> => refresh(wallKey(ownerType, ownerId)),
    ensureFeedPosts: (): Promise<void> => ensure(feedKey),
    loadMoreFeedPosts: (): Promise<void> => loadMore(feedKey),
    refreshFeedPosts: (): Promise<void> => refresh(feedKey),
    ensurePost,
    createPost,
    updatePost,
    removePost,
    repost,
    toggleReaction,
    vote,
    ...comments,
    refreshComments: (postId: string): Promise<void> => unlessGone(postId, comments.refreshComments(postId)),
  }
})
