// Posts as the service sends them: they keep its names everywhere. A post stands on the wall of a person ("user"), of a
// group or of a channel.
import { removal } from '@/core/errors'
import { pathSegment } from '@/core/pathSegment'
import { currentUser } from '@/core/session/useAuth'
import type { MediaUploadResult } from '@/data/mediaApi'
import { hiddenUserNameMarker } from '@/data/specialUsers'
import {
  fieldsOf,
  fileNameOf,
  finite,
  keyOf,
  line,
  listOf,
  prose,
  recordsOf,
  text,
  type Fields,
} from '@/data/wireFields'
import { askSocial, authored, type Author } from '../socialApi'
import type { PostVisibility } from './postVisibilities'

export interface PostMedia {
  media_id: string
  kind: 'image' | 'video' | 'file'
  width?: number
  height?: number
  duration_seconds?: number
  /** Of what is neither picture nor video */
  file_name?: string
  file_size?: number
}

export interface PostPoll {
  question: string
  multiple: boolean
  anonymous?: boolean
  hide_results_until?: string | null
  options: { id: string; text: string; votes: number }[]
  /** Ids of the options that the reader chose */
  my_votes: string[]
  /** People, not choices */
  total_votes: number
}

export interface PostPollDraft {
  question: string
  multiple: boolean
  anonymous: boolean
  hide_results_until: string | null
  options: string[]
}

export interface PostReaction {
  emoji: string
  count: number
  /** The reader is among them. */
  me: boolean
}

export interface Post {
  id: string
  author: Author
  owner_type?: string
  owner_id?: string
  text: string
  media: PostMedia[]
  poll?: PostPoll | null
  visibility: PostVisibility
  repost_of?: Post | null
  reactions: PostReaction[]
  comments_count: number
  views: number
  reposts_count: number
  is_mine: boolean
  created_at: string
  updated_at: string
}

export interface PostComment {
  id: string
  post_id: string
  author: Author
  text: string
  /** The comment that this one answers */
  parent_id?: string | null
  reactions: PostReaction[]
  created_at: string
}

/** Without a cursor there is nothing after it. */
export interface PostPage {
  posts: Post[]
  next_cursor?: string | null
}

/** What its author can change in a post */
export interface PostContent {
  text: string
  visibility: PostVisibility
  media: PostMedia[]
}

export interface PostDraft extends PostContent {
  poll: PostPollDraft | null
}

/** A file that the service has, as part of a post */
export function postMediaOf(
  {
    media_id,
    media_type,
    width,
    height,
    duration_seconds,
    file_size,
  }: Omit<MediaUploadResult, 'media_type' | 'mime_type'> & { media_type: string },
  file_name: string,
): PostMedia {
  return media_type === 'image' || media_type === 'video'
    ? { media_id, kind: media_type, width, height, duration_seconds }
    : { media_id, kind: 'file', file_name, file_size }
}

const postPath = (postId: string) => `/posts/${pathSegment(postId)}`
const commentPath = (postId: string, commentId: string) =>
  `${postPath(postId)}/comments/${pathSegment(commentId)}`
const wallPath = (ownerType: string, ownerId: string) =>
  `/walls/${pathSegment(ownerType)}/${pathSegment(ownerId)}/posts`

// What the service sends, with everything that the screens rely on

const reactionsOf = (list: unknown): PostReaction[] =>
  recordsOf(list, ({ emoji, count, me }) =>
    line(emoji) ? { emoji: line(emoji), count: finite(count) ?? 1, me: Boolean(me) } : null,
  )

function pollFromWire(value: unknown): PostPoll | null {
  const wire = fieldsOf(value)
  if (!wire) return null
  const options = recordsOf(wire.options, (option) => ({
    id: keyOf(option.id),
    text: prose(option.text),
    votes: finite(option.votes) ?? 0,
  }))
  return {
    ...wire,
    question: prose(wire.question),
    multiple: Boolean(wire.multiple),
    options,
    my_votes: listOf(wire.my_votes).map(keyOf),
    total_votes: finite(wire.total_votes) ?? 0,
  }
}

const mediaFromWire = (wire: Fields): PostMedia | null =>
  text(wire.media_id) ? ({ ...wire, file_name: fileNameOf(wire.file_name) || undefined } as PostMedia) : null

/** Whoever wrote first may have left. What repeats it still is no word of the one who passed it on. */
const nobody: Author = { id: '', name: hiddenUserNameMarker }

function postFromWire(value: unknown, standIn?: Author): Post | null {
  const wire = authored(value, standIn)
  if (!wire) return null
  return {
    ...wire,
    text: text(wire.text) ?? '', // all of it: its author may edit it
    media: recordsOf(wire.media, mediaFromWire),
    poll: pollFromWire(wire.poll),
    visibility: wire.visibility ?? (wire.is_mine ? 'everyone' : 'friends'),
    repost_of: postFromWire(wire.repost_of, nobody),
    reactions: reactionsOf(wire.reactions),
    created_at: text(wire.created_at) ?? '',
  } as Post
}

function commentFromWire(value: unknown): PostComment | null {
  const wire = authored(value)
  if (!wire) return null
  const words = { text: prose(wire.text), created_at: text(wire.created_at) ?? '' }
  return { ...wire, ...words, reactions: reactionsOf(wire.reactions) } as PostComment
}

interface PageOptions {
  cursor?: string | null
  limit: number
}

async function fetchPage(path: string, { cursor, limit }: PageOptions): Promise<PostPage> {
  const page = await askSocial<PostPage | undefined>('get', path, undefined, {
    ...(cursor && { cursor }),
    limit,
  })
  return { posts: recordsOf(page?.posts, postFromWire), next_cursor: page?.next_cursor ?? null }
}

export const fetchWallPosts = (ownerType: string, ownerId: string, options: PageOptions): Promise<PostPage> =>
  fetchPage(
    ownerType === 'user' ? `/users/${pathSegment(ownerId)}/posts` : wallPath(ownerType, ownerId),
    options,
  )

export const fetchFeedPosts = (options: PageOptions): Promise<PostPage> => fetchPage('/posts/feed', options)

export const fetchPost = async (postId: string): Promise<Post | null> =>
  postFromWire(await askSocial('get', postPath(postId)))

export interface PostInput extends PostDraft {
  client_id: string
  owner_type?: string
  owner_id?: string
  /** The post that this one repeats */
  repost_of?: Post
}

/** Answers the service's copy. */
export const publishPost = async ({
  owner_type,
  owner_id,
  text,
  media,
  visibility,
  poll,
  client_id,
  repost_of,
}: PostInput): Promise<Post | null> =>
  postFromWire(
    await askSocial(
      'post',
      owner_type && owner_type !== 'user' && owner_id ? wallPath(owner_type, owner_id) : '/posts',
      { text, media, visibility, poll, client_id, repost_of: repost_of?.id },
    ),
  )

/** An answer that says nothing of pictures leaves those that were sent. */
export async function editPost(postId: string, body: PostContent): Promise<Post | null> {
  const answer = fieldsOf(await askSocial('put', postPath(postId), body))
  return postFromWire(answer && { ...answer, media: answer.media ?? body.media })
}

export const deletePost = (postId: string): Promise<void> => removal(askSocial('delete', postPath(postId)))

/** Answers the new post on the reader's own wall. */
export const createRepost = async (postId: string): Promise<Post | null> =>
  postFromWire(await askSocial('post', `${postPath(postId)}/repost`))

export const registerPostView = (postId: string): Promise<void> =>
  askSocial('post', `${postPath(postId)}/views`)

/** Gives or takes back; answers all reactions of the post. */
export const sendPostReaction = async (postId: string, emoji: string): Promise<PostReaction[]> =>
  reactionsOf(await askSocial('post', `${postPath(postId)}/reactions`, { emoji }))

export const sendCommentReaction = async (
  postId: string,
  commentId: string,
  emoji: string,
): Promise<PostReaction[]> =>
  reactionsOf(await askSocial('post', `${commentPath(postId, commentId)}/reactions`, { emoji }))

export async function votePostPoll(input: {
  post_id: string
  option_ids: string[]
}): Promise<PostPoll | null> {
  const answer = await askSocial('post', `${postPath(input.post_id)}/vote`, { option_ids: input.option_ids })
  return pollFromWire(fieldsOf(answer)?.poll)
}

export async function fetchPostComments(postId: string): Promise<PostComment[]> {
  const answer = await askSocial('get', `${postPath(postId)}/comments`)
  return recordsOf(fieldsOf(answer)?.comments, commentFromWire)
}

export interface CommentInput {
  post_id: string
  text: string
  parent_id?: string | null
}

export const sendPostComment = async ({
  post_id,
  text,
  parent_id = null,
}: CommentInput): Promise<PostComment | null> =>
  commentFromWire(await askSocial('post', `${postPath(post_id)}/comments`, { text, parent_id }))

export const deletePostComment = (postId: string, commentId: string): Promise<void> =>
  removal(askSocial('delete', commentPath(postId, commentId)))

export const wallKey = (ownerType: string, ownerId: string): string => `${ownerType}:${ownerId}`

export const postWallKey = ({ owner_type, owner_id, author }: Post): string =>
  wallKey(owner_type ?? 'user', owner_id ?? author.id)

/** Who writes, for what is shown before the service has it. */
export function selfPostAuthor(): Author {
  const user = currentUser.value
  return { id: user?.id ?? '', name: user?.name || 'Я', avatar_media_id: user?.avatar_media_id ?? null }
}

export const pollFromDraft = ({ question, multiple, options }: PostPollDraft): PostPoll => ({
  question,
  multiple,
  options: options.map((text, index) => ({ id: String(index), text, votes: 0 })),
  my_votes: [],
  total_votes: 0,
})

/** The reactions after the reader tapped one: given when it was not theirs, else taken back. */
export function toggleReactionList(list: readonly PostReaction[], emoji: string): PostReaction[] {
  const old = list.find((one) => one.emoji === emoji)
  if (!old) return [...list, { emoji, count: 1, me: true }]
  if (!old.me) return list.map((one) => (one === old ? { emoji, count: old.count + 1, me: true } : one))
  const others = list.filter((one) => one !== old)
  return old.count > 1 ? [...others, { emoji, count: old.count - 1, me: false }] : others
}

/** What was to be saved, and what it was written over */
export interface PostTry {
  before: PostContent
  written: PostContent
}

/**
 * What was written since the post was as `before`. In the rest it is as it is `now`: changed elsewhere, perhaps, unless that
 * comes from one of the `tries` here, and nobody heard that it arrived.
 */
export function changesOver(
  now: PostContent,
  written: PostContent,
  before: PostContent,
  tries: readonly PostTry[],
): PostContent {
  const latest = (key: 'text' | 'visibility') => {
    const isFromHere = tries.some((one) => one.written[key] === now[key] && one.before[key] !== now[key])
    return written[key] === before[key] && !isFromHere ? now : written
  }
  const without = (media: PostMedia[], others: PostMedia[]) =>
    media.filter(({ media_id }) => !others.some((other) => other.media_id === media_id))
  const added = tries.flatMap((one) => without(one.written.media, one.before.media))
  const removed = without([...before.media, ...added], written.media)
  return {
    text: latest('text').text,
    visibility: latest('visibility').visibility,
    media: [...without(now.media, removed), ...without(written.media, [...before.media, ...now.media])],
  }
}
