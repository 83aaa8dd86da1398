// Posts on the walls of people and groups, the feed, and what people do with them. A repost is the same post on another
// wall: it has comments of its own, but shares text, media, poll and reactions with its original.
import type { NewMessage } from './chat'
import { communitiesIn } from './communityRights'
import { mediaIn } from './media'
import { isFriend, isVisibility, maySee } from './relations'
import { fields, list, Refusal, signedIn, text, texts, type SignedCall } from './router'
import type { SeededComment, SeededPost } from './seed/posts'
import { postsInBelarusian } from './seed/postsInBelarusian'
import { postsInEnglish } from './seed/postsInEnglish'
import { postsInRussian } from './seed/postsInRussian'
import { nameFor } from './views'
import { announce, announceEdit, isCleared, mayPostOnWall, mayReadWall, withdraw, type Wall } from './walls'
import {
  nextId,
  personByNickname,
  records,
  type Message,
  type Person,
  type Visibility,
  type World,
} from './world'

/**
 * Ids of people by emoji. `toggle` removes an emoji together with its last person.
 */
type Reactions = Map<string, Set<string>>

/**
 * `parentId` names another comment under the same post, or is null for one that answers the post
 * itself.
 */
interface Comment {
  id: string
  authorId: string
  text: string
  parentId: string | null
  reactions: Reactions
  createdAt: number
  line?: Message
}

interface Poll {
  question: string
  multiple: boolean
  anonymous: boolean
  hiddenUntil: string | null
  options: { id: string; text: string; voters: Set<string> }[]
}

/**
 * The names are those the client gets, because `postView` passes these objects on as they are;
 * `lineOf` renames them for the chat.
 */
interface PostMedia {
  media_id: string
  kind: 'image' | 'video' | 'file'
  width?: number
  height?: number
  duration_seconds?: number
  file_name?: string
  file_size?: number
}

interface Post extends Wall {
  id: string
  authorId: string
  /** Nothing in a repost, until its author writes something else. */
  text: string | null
  /**
   * Null in a repost means that it follows the original. An empty list is different: the author
   * wants no media here.
   */
  media: PostMedia[] | null
  poll: Poll | null
  visibility: Visibility
  /**
   * Requests store the first post here even when somebody reposts a repost, so they build no
   * chains.
   */
  original: Post | null
  reactions: Reactions
  comments: Comment[]
  views: number
  /** No two posts have the same: pages go on from it. */
  createdAt: number
  updatedAt: number
  /**
   * The chat message that stands for this post. Posts made from announcements have it from the
   * start.
   */
  line?: Message
}

const minute = 60_000
const hour = 60 * minute
const iso = (time: number) => new Date(time).toISOString()

/** Oldest first */
const postsIn = records((world) => {
  // One moment for all seeds, so that their distances in time are exactly those of `hoursAgo`.
  const now = Date.now()
  const named = new Map<string, Post>()
  const seeds = [...postsInEnglish, ...postsInRussian, ...postsInBelarusian]
  // Oldest first, because a repost looks up its original in `named` while it grows, and the
  // original must be there by then. The order also decides the ids and the view counts.
  seeds.sort((one, other) => other.hoursAgo - one.hoursAgo)
  const posts = seeds.map((seed, index) => {
    const post = grow(world, seed, index, now - seed.hoursAgo * hour, named)
    if (seed.as) named.set(seed.as, post)
    return post
  })
  // Sorted again, since the announcements bring times of their own. `page` and `add` both rely on
  // the oldest post standing first and the newest last.
  return [...posts, ...announcements(world)].sort((one, other) => one.createdAt - other.createdAt)
})
/** What was sent under a client id: the second try finds the first. */
const sentIn = records(() => new Map<string, Post>())

// ---- The start

const idOf = (world: World, nickname: string) => personByNickname(world, nickname)!.id
/**
 * Nicknames are separated by spaces. An empty string splits into one empty name, which is dropped,
 * so '' gives an empty set and not a failed lookup.
 */
const idsOf = (world: World, nicknames: string) =>
  new Set(nicknames.split(' ').flatMap((nickname) => (nickname ? idOf(world, nickname) : [])))
const grownReactions = (world: World, seed: Record<string, string> = {}): Reactions =>
  new Map(Object.entries(seed).map(([emoji, nicknames]) => [emoji, idsOf(world, nicknames)]))

/**
 * Turns a seed into a post. The id and the views come from its place among the seeds, so they are
 * the same at each start while the seeds stay: index 0 has 5 views, index 1 has 42, index 3 has
 * 26. Comments are spread over the first six hours, or over the post's whole age if it is younger,
 * so none lies in the future.
 */
function grow(world: World, seed: SeededPost, index: number, at: number, named: Map<string, Post>): Post {
  const { by, text: written = '', photos = [], video, poll, on, repostOf, comments = [] } = seed
  // Without `on`, or when no conversation has that name, the post goes to its author's own wall.
  const group = on && [...world.conversations.values()].find(({ name }) => name === on)
  const original = repostOf ? named.get(repostOf)! : null
  const media = [...photos, ...(video ? [video] : [])].map((id) => mediaOf(world, id))
  return {
    id: `post-${index + 1}`,
    authorId: idOf(world, by),
    ownerType: group ? 'group' : 'user',
    ownerId: group ? String(group.id) : idOf(world, by),
    text: original ? null : written,
    media: original ? null : media,
    poll: poll
      ? {
          question: poll.question,
          multiple: poll.multiple === true,
          anonymous: poll.anonymous === true,
          hiddenUntil: poll.hiddenForHours ? iso(Date.now() + poll.hiddenForHours * hour) : null,
          options: Object.entries(poll.options).map(([option, voters], position) => ({
            id: String(position + 1),
            text: option,
            voters: idsOf(world, voters),
          })),
        }
      : null,
    visibility: seed.visibility ?? 'everyone',
    original,
    reactions: grownReactions(world, seed.reactions),
    comments: growComments(world, comments, at, Math.min(seed.hoursAgo, 6) * hour),
    views: 5 + ((index * 37) % 90),
    createdAt: Math.floor(at),
    updatedAt: Math.floor(at),
  }
}

/**
 * Spaces the comments evenly and keeps both ends free: two comments within six hours come two and
 * four hours after the post.
 */
function growComments(world: World, seeds: SeededComment[], from: number, during: number): Comment[] {
  // Filled while the comments are made, so `to` can name only an earlier one; with any other name
  // the comment answers the post itself.
  const named = new Map<string, string>()
  return seeds.map(([by, written, { as, to, reactions } = {}], index) => {
    const id = `comment-${nextId(world)}`
    if (as) named.set(as, id)
    return {
      id,
      authorId: idOf(world, by),
      text: written,
      parentId: (to && named.get(to)) ?? null,
      reactions: grownReactions(world, reactions),
      createdAt: Math.floor(from + (during * (index + 1)) / (seeds.length + 1)),
    }
  })
}

/** Messages have drawn reactions with names. */
const emojiOf: Record<string, string> = { heart: '❤️', fire: '🔥', squinting: '😂' }

/** The announcement channels of communities are walls too: what their members were told stands there. */
const announcements = (world: World): Post[] =>
  [...communitiesIn(world).values()]
    .flatMap(({ channels }) => channels.filter(({ type }) => type === 'announcement'))
    .flatMap(({ id: ownerId, conversationId }) =>
      world.conversations.get(conversationId)!.messages.map((message) => ({
        id: `post-of-${message.id}`,
        authorId: message.senderId,
        ownerType: 'channel',
        ownerId,
        text: message.body,
        media: (message.attachments ?? []).map(({ mediaId }) => mediaOf(world, mediaId)),
        poll: null,
        visibility: 'everyone',
        original: null,
        reactions: new Map(
          [...(message.reactions ?? [])].map(([name, people]) => [emojiOf[name] ?? name, new Set(people)]),
        ),
        comments: [],
        views: 40 + (message.id % 50),
        createdAt: message.createdAt,
        updatedAt: message.createdAt,
        line: message,
      })),
    )

// ---- Who may see what

const areApart = (one: Person, other: Person) => one.blocked.has(other.id) || other.blocked.has(one.id)

/**
 * The one rule for reading a post, used for lists, for single posts and for hiding reposts in the
 * chat lists. If a repost or its original is on a person's wall, the viewer must be able to read
 * the original too: a friends-only post repeated in a group is seen there only by members who are
 * also friends of its author.
 */
function mayRead(world: World, post: Post, viewer: Person): boolean {
  const author = world.people.get(post.authorId)
  // As with messages, people may pass on from one wall to another what they read there.
  const isPassedOn = post.ownerType !== 'user' && post.original?.ownerType !== 'user'
  if (!author || (post.original && !isPassedOn && !mayRead(world, post.original, viewer))) return false
  // On the walls of groups and channels, neither `visibility` nor blocking counts.
  if (post.ownerType !== 'user') return mayReadWall(world, post, viewer) && !isCleared(world, post, viewer)
  // Comes after the check of the original, so even the author of a repost loses sight of it when
  // the original is closed to them.
  if (author === viewer) return true
  if (areApart(author, viewer)) return false
  // 'nobody' matches neither case and leaves the post to its author, who was let through above.
  return post.visibility === 'everyone' || (post.visibility === 'friends' && isFriend(author, viewer))
}

/**
 * The routes under /v1/posts/:id get their post through here, which is what applies `mayRead` to
 * them. An unknown id gives 404, a post that is closed to the caller 403.
 */
function postFor(call: SignedCall<'id'>): Post {
  const post = postsIn(call.world).find(({ id }) => id === call.params.id)
  if (!post) throw new Refusal(404, 'post_not_found')
  if (!mayRead(call.world, post, call.me)) throw new Refusal(403, 'forbidden')
  return post
}

/**
 * Reading is checked first: an author who may no longer read a wall cannot change or delete a post
 * there either.
 */
function ownPost(call: SignedCall<'id'>): Post {
  const post = postFor(call)
  if (post.authorId !== call.me.id) throw new Refusal(403, 'not_yours')
  return post
}

/**
 * Searches this post alone. The id of a comment under its original or under another repost gives
 * 404.
 */
function commentFor(call: SignedCall<'id' | 'comment'>) {
  const post = postFor(call)
  const comment = post.comments.find(({ id }) => id === call.params.comment)
  if (!comment) throw new Refusal(404, 'comment_not_found')
  return { post, comment }
}

// ---- Posts as one person sees them

function authorView(world: World, id: string, viewer: Person) {
  // May be undefined. The nickname is then left out of the JSON, as it is when its owner hides it,
  // while the avatar is sent as null.
  const person = world.people.get(id)
  return {
    id,
    name: nameFor(world, id, viewer),
    nickname: person && maySee('nickname', person, viewer) ? person.nickname : undefined,
    avatar_media_id: person && maySee('avatar', person, viewer) ? person.avatar : null,
  }
}

const reactionsView = (reactions: Reactions, viewer: Person) =>
  [...reactions].map(([emoji, people]) => ({ emoji, count: people.size, me: people.has(viewer.id) }))

/**
 * Sends counts and the viewer's own choices, but no ids of voters. `total_votes` counts people:
 * one person who picks both options of a multiple poll gives each of them 1 vote, and the total is
 * 1.
 */
const pollView = (poll: Poll, viewer: Person) => ({
  question: poll.question,
  multiple: poll.multiple,
  anonymous: poll.anonymous,
  hide_results_until: poll.hiddenUntil,
  options: poll.options.map((option) => ({ id: option.id, text: option.text, votes: option.voters.size })),
  my_votes: poll.options.filter(({ voters }) => voters.has(viewer.id)).map(({ id }) => id),
  total_votes: new Set(poll.options.flatMap(({ voters }) => [...voters])).size,
})

/**
 * For a repost, poll and reactions come from the original, and so do text and media unless its
 * author changed them. Comments, views and the number of reposts are its own. The whole original
 * follows in `repost_of`, through a second call of this function.
 */
function postView(world: World, post: Post, viewer: Person): object {
  const source = post.original ?? post
  const isOnOwnWall = post.ownerType === 'user'
  return {
    id: post.id,
    author: authorView(world, post.authorId, viewer),
    owner_type: isOnOwnWall ? undefined : post.ownerType,
    owner_id: isOnOwnWall ? undefined : post.ownerId,
    text: post.text ?? source.text,
    media: post.media ?? source.media,
    poll: source.poll && pollView(source.poll, viewer),
    visibility: post.visibility,
    repost_of: post.original && postView(world, post.original, viewer),
    reactions: reactionsView(source.reactions, viewer),
    comments_count: post.comments.length,
    views: post.views,
    reposts_count: postsIn(world).filter(({ original }) => original === post).length,
    is_mine: post.authorId === viewer.id,
    created_at: iso(post.createdAt),
    updated_at: iso(post.updatedAt),
  }
}

/**
 * Answers the line of the post and is hidden from the same people. While the post has no line,
 * both fields stay undefined.
 */
const commentLineOf = ({ line }: Post, { authorId, text: body }: Comment): NewMessage => ({
  senderId: authorId,
  type: 'text',
  body,
  replyTo: line?.id,
  deletedFor: line?.deletedFor,
})

const commentView = (world: World, post: Post, comment: Comment, viewer: Person) => ({
  id: comment.id,
  post_id: post.id,
  author: authorView(world, comment.authorId, viewer),
  text: comment.text,
  parent_id: comment.parentId,
  reactions: reactionsView(comment.reactions, viewer),
  created_at: iso(comment.createdAt),
})

/** Newest first; the cursor is the time of the last one. What is empty is left out. */
function page({ world, me, query }: SignedCall, belongs: (post: Post) => boolean = () => true) {
  // Without a cursor, everything is earlier than Infinity. A cursor that is not a number becomes
  // NaN, nothing compares as earlier, and the page is empty.
  const before = Number(query.get('cursor') ?? Infinity)
  const limit = Number(query.get('limit') ?? 50)
  // `filter` makes a new array, so `reverse` does not turn round the stored one.
  const found = postsIn(world)
    .filter((post) => post.createdAt < before && belongs(post) && mayRead(world, post, me))
    .reverse()
  const posts = found.slice(0, limit)
  // There is a cursor only if something is left: of 60 posts with a limit of 50 it is the time of
  // the 50th, while exactly 50 posts give none. The strict comparison above keeps that 50th post
  // off the next page.
  const next_cursor = found.length > limit ? String(posts.at(-1)!.createdAt) : undefined
  return {
    data: { posts: posts.length ? posts.map((post) => postView(world, post, me)) : undefined, next_cursor },
  }
}

// ---- Writing

function mediaOf(world: World, id: string): PostMedia {
  const media = mediaIn(world).get(id)
  if (!media) throw new Refusal(400, 'media_not_found')
  const { width, height, mimeType, fileName } = media
  // Whatever is neither an image nor a video, such as audio/ogg, counts as a file and has a name
  // and a size in place of width and height.
  if (!/^(image|video)\//.test(mimeType))
    return { media_id: id, kind: 'file', file_name: fileName, file_size: media.read().length }
  return { media_id: id, kind: mimeType.startsWith('video/') ? 'video' : 'image', width, height }
}

/** Who sent them has measured them as they are seen: an upright photo may lie in its file. */
const readMedia = (world: World, value: unknown): PostMedia[] =>
  list(value).map((item) => {
    // A width or height that is missing, zero or not a number gives way to the stored one.
    const { media_id: id, width, height, duration_seconds: seconds } = fields(item)
    const media = mediaOf(world, text(id))
    return {
      ...media,
      width: Number(width) || media.width,
      height: Number(height) || media.height,
      duration_seconds: Number(seconds) || undefined,
    }
  })

function readPoll(value: unknown): Poll | null {
  if (!value) return null
  const { question, multiple, anonymous, hide_results_until: hiddenUntil, options } = fields(value)
  // Blank options go before the counting and numbering: 'a', ' ', 'b' become a with id 1 and b
  // with id 2, and 'a' with a blank one is refused.
  const names = texts(options).filter((option) => option.trim() !== '')
  if (names.length < 2) throw new Refusal(400, 'too_few_options')
  return {
    question: text(question),
    multiple: multiple === true,
    anonymous: anonymous === true,
    hiddenUntil: text(hiddenUntil) || null,
    options: names.map((name, index) => ({ id: String(index + 1), text: name, voters: new Set() })),
  }
}

/** What the chat list says of a post. */
function lineOf(world: World, post: Post): NewMessage {
  const { authorId, original, text: written, media, poll } = post
  // A repost that follows its original has null here and so gets no attachments. The ids are new
  // at each call, after an edit too.
  const attachments = media?.map(({ media_id: mediaId, kind, file_name: fileName = '', width, height }) => ({
    id: nextId(world),
    mediaId,
    type: kind,
    fileName,
    width,
    height,
  }))
  // The first attachment gives the type, so a photo followed by a file is an 'image'. A poll
  // without text shows its question. A repost is a 'post_share' whatever it holds, with an empty
  // body until its author writes something.
  return {
    senderId: authorId,
    type: original ? 'post_share' : (attachments?.[0]?.type ?? 'text'),
    body: written || (poll ? `📊 ${poll.question}` : ''),
    attachments,
    postId: original?.id,
    deletedFor: original ? strangersTo(world, post) : undefined,
  }
}

/** To them, a post that repeats another is as hidden as that one. */
const strangersTo = (world: World, post: Post) =>
  new Set([...world.people.values()].flatMap((person) => (mayRead(world, post, person) ? [] : person.id)))

/** The chat lists know what stands on the walls from the start. */
export function announceSeeded(world: World) {
  // Announcements were chat messages to begin with and have their line; announcing them would show
  // them twice.
  const items = postsIn(world)
    .filter(({ line }) => !line)
    .flatMap((post) => [
      { post, createdAt: post.createdAt, comment: undefined },
      ...post.comments.map((comment) => ({ post, createdAt: comment.createdAt, comment })),
    ])
  // Posts and comments of all walls go through in one order of time. A post stands before its
  // comments even at the same moment, since the sort keeps equal items in place.
  for (const { post, comment, createdAt } of items.sort((one, other) => one.createdAt - other.createdAt)) {
    // Built here and not in the list above, because the line of a comment reads `post.line`, and
    // the post has its turn first.
    const line = comment ? commentLineOf(post, comment) : lineOf(world, post)
    announce(world, post, comment ?? post, { ...line, createdAt })
  }
}

/**
 * The way in for new posts and reposts alike. The defaults describe an empty post on the author's
 * own wall, and `fieldsOfPost` overrides them because it is spread last.
 */
function add(world: World, author: Person, fieldsOfPost: Partial<Post>): Post {
  // Later than the newest post, even if both fall into one millisecond: the second then gets the
  // time of the first plus 1. This keeps the times unique for the cursor and the array in order
  // after a plain push.
  const now = Math.max(Date.now(), (postsIn(world).at(-1)?.createdAt ?? 0) + 1)
  const post: Post = {
    id: `post-${nextId(world)}`,
    authorId: author.id,
    ownerType: 'user',
    ownerId: author.id,
    text: null,
    media: null,
    poll: null,
    visibility: 'everyone',
    original: null,
    reactions: new Map(),
    comments: [],
    views: 0,
    createdAt: now,
    updatedAt: now,
    ...fieldsOfPost,
  }
  postsIn(world).push(post)
  announce(world, post, post, lineOf(world, post))
  return post
}

/** A post, or the repetition of one; the text and media that come with that are the original's. */
function readContent(call: SignedCall): Partial<Post> {
  const { world, body } = call
  // With `repost_of`, any text, media or poll in the same request is ignored.
  if (body.repost_of) {
    // Goes through `postFor`, so nobody can repost what they may not read.
    const post = postFor({ ...call, params: { id: text(body.repost_of) } })
    return { original: post.original ?? post }
  }
  const content = {
    text: text(body.text).trim(),
    media: readMedia(world, body.media),
    poll: readPoll(body.poll),
  }
  // The text is trimmed by now, so spaces alone count as nothing.
  if (!content.text && content.media.length === 0 && !content.poll) throw new Refusal(400, 'empty_post')
  return content
}

function publish(call: SignedCall, wall: Partial<Post> = {}) {
  const { world, me, body } = call
  // The person is part of the key: the same client id from two people means two posts.
  const key = `${me.id} ${text(body.client_id)}`
  // An empty client id is never looked up, so posts sent without one are always new.
  const known = text(body.client_id) && sentIn(world).get(key)
  if (known) return { data: postView(world, known, me) }
  // A wall passed in by the route makes it 'everyone', whatever was sent, because membership
  // decides there.
  const visibility = !wall.ownerType && isVisibility(body.visibility) ? body.visibility : 'everyone'
  const post = add(world, me, { ...readContent(call), visibility, ...wall })
  // Remembered only once the post exists, so a refused request can be sent again under the same
  // client id.
  sentIn(world).set(key, post)
  return { data: postView(world, post, me) }
}

function toggle(reactions: Reactions, emoji: string, me: Person) {
  if (emoji === '') throw new Refusal(400, 'no_emoji')
  const people = reactions.get(emoji) ?? new Set()
  // `delete` tells whether the person was there: if so, the reaction is now gone; if not, it is
  // added.
  if (!people.delete(me.id)) people.add(me.id)
  if (people.size > 0) reactions.set(emoji, people)
  else reactions.delete(emoji)
  return { data: reactionsView(reactions, me) }
}

function vote({ body, me }: SignedCall, { poll }: Post) {
  if (!poll) throw new Refusal(400, 'no_poll')
  // Goes through the options of the poll, not through the request, so unknown ids drop out and the
  // order is the poll's.
  const chosen = poll.options.filter(({ id }) => texts(body.option_ids).includes(id))
  // Refused before the old votes are touched; an empty choice does not take a vote back.
  if (chosen.length === 0) throw new Refusal(400, 'no_such_option')
  // A new vote replaces all earlier ones of this person, in multiple polls too.
  for (const { voters } of poll.options) voters.delete(me.id)
  for (const { voters } of poll.multiple ? chosen : chosen.slice(0, 1)) voters.add(me.id)
  return { data: { poll: pollView(poll, me) } }
}

export const postRoutes = [
  signedIn('GET /v1/posts/feed', (call) => page(call)),
  signedIn('GET /v1/users/:id/posts', (call) => {
    const { id } = call.params
    const owner = call.world.people.get(id)
    if (!owner) throw new Refusal(404, 'user_not_found')
    if (owner !== call.me && (areApart(owner, call.me) || !maySee('profile', owner, call.me)))
      throw new Refusal(403, 'forbidden')
    // `page` still asks `mayRead` for each post, so an open profile does not show what is for
    // friends only.
    return page(call, ({ ownerType, ownerId }) => ownerType === 'user' && ownerId === id)
  }),
  signedIn('GET /v1/walls/:type/:id/posts', (call) => {
    const { type, id } = call.params
    // Without this, somebody from outside would get an empty page and not a refusal.
    if (!mayReadWall(call.world, { ownerType: type, ownerId: id }, call.me))
      throw new Refusal(403, 'not_a_member')
    return page(call, ({ ownerType, ownerId }) => ownerType === type && ownerId === id)
  }),
  signedIn('POST /v1/posts', (call) => publish(call)),
  signedIn('POST /v1/walls/:type/:id/posts', (call) => {
    const wall = { ownerType: call.params.type, ownerId: call.params.id }
    if (!mayPostOnWall(call.world, wall, call.me)) throw new Refusal(403, 'posting_not_allowed')
    return publish(call, wall)
  }),

  signedIn('GET /v1/posts/:id', (call) => ({ data: postView(call.world, postFor(call), call.me) })),
  signedIn('PUT /v1/posts/:id', (call) => {
    const post = ownPost(call)
    const { world, body, me } = call
    const source = post.original ?? post
    const [written, media] = [text(body.text).trim(), readMedia(world, body.media)]
    // A poll may stand without text or media. It is not read from the request: an edit cannot
    // change it.
    if (!written && media.length === 0 && !source.poll) throw new Refusal(400, 'empty_post')
    // A repost goes on following its original in what its author left alone.
    if (!post.original || written !== source.text) post.text = written
    // Compared as JSON because `readMedia` builds new objects, which would never be equal by
    // identity.
    if (!post.original || JSON.stringify(media) !== JSON.stringify(source.media)) post.media = media
    if (post.ownerType === 'user' && isVisibility(body.visibility)) post.visibility = body.visibility
    post.updatedAt = Date.now()
    announceEdit(world, post, lineOf(world, post))
    return { data: { ...postView(world, post, me), media: undefined } } // its author has just sent them
  }),
  signedIn('DELETE /v1/posts/:id', (call) => {
    const post = ownPost(call)
    const posts = postsIn(call.world)
    // Reposts go with their original. Deleting a repost removes only itself, since nothing made by
    // a request points to it.
    const gone = posts.filter((one) => one === post || one.original === post)
    const left = posts.filter((one) => !gone.includes(one))
    // Changes the array in place: `postsIn` hands out this same one, and a new array would not
    // reach the other routes.
    posts.splice(0, posts.length, ...left)
    withdraw(call.world, [...gone, ...gone.flatMap(({ comments }) => comments)])
  }),
  signedIn('POST /v1/posts/:id/repost', (call) => {
    const post = postFor(call)
    // Goes to the caller's own wall as 'everyone', yet `mayRead` keeps it from those who may not
    // read the original. There is no client id here, so each call makes another repost.
    const repost = add(call.world, call.me, { original: post.original ?? post })
    return { data: postView(call.world, repost, call.me) }
  }),
  signedIn('POST /v1/posts/:id/views', (call) => void (postFor(call).views += 1)),
  signedIn('POST /v1/posts/:id/reactions', (call) => {
    const post = postFor(call)
    // Stored with the original, so the post and its reposts show the same reactions.
    return toggle((post.original ?? post).reactions, text(call.body.emoji), call.me)
  }),
  signedIn('POST /v1/posts/:id/vote', (call) => {
    const post = postFor(call)
    return vote(call, post.original ?? post)
  }),

  signedIn('GET /v1/posts/:id/comments', (call) => {
    const post = postFor(call)
    const comments = post.comments.map((one) => commentView(call.world, post, one, call.me))
    return { data: { comments: comments.length ? comments : undefined } }
  }),
  signedIn('POST /v1/posts/:id/comments', (call) => {
    const post = postFor(call)
    const { world, me, body } = call
    const written = text(body.text).trim()
    const parentId = text(body.parent_id) || null
    if (written === '') throw new Refusal(400, 'empty_comment')
    // The parent must stand under this very post, not under its original.
    if (parentId && !post.comments.some(({ id }) => id === parentId))
      throw new Refusal(404, 'comment_not_found')
    const comment: Comment = {
      id: `comment-${nextId(world)}`,
      authorId: me.id,
      text: written,
      parentId,
      reactions: new Map(),
      createdAt: Date.now(),
    }
    post.comments.push(comment)
    announce(world, post, comment, commentLineOf(post, comment))
    return { data: commentView(world, post, comment, me) }
  }),
  signedIn('DELETE /v1/posts/:id/comments/:comment', (call) => {
    const { post, comment } = commentFor(call)
    // Only the writer of a comment may delete it; the author of the post may not.
    if (comment.authorId !== call.me.id) throw new Refusal(403, 'not_yours')
    // Takes out this one comment; the answers to it stay in the list.
    post.comments.splice(post.comments.indexOf(comment), 1)
    withdraw(call.world, [comment])
  }),
  signedIn('POST /v1/posts/:id/comments/:comment/reactions', (call) =>
    toggle(commentFor(call).comment.reactions, text(call.body.emoji), call.me),
  ),
]
