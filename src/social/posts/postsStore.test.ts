/*
 * Checks the posts store from the outside: actions are called as a screen would call them, and the
 * tests compare what the store then shows and which requests reached a fake service. A test first
 * sets the answers with serve(), then takes the store and loads walls, feed or comments, so that
 * there is something to change. Many answers are queues emptied with shift(), so the order and
 * number of requests is part of what is tested. Promises from held() keep an answer back until the
 * test gives it, which fixes the order of overlapping actions. Before each test there is a new
 * Pinia and anna is signed in.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { computed } from 'vue'
import { fakeService, held, type Asked, type Reply } from '@/core/session/fakeService'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { currentUser } from '@/core/session/useAuth'
import { resetUserData } from '@/core/userDataReset'
import type { Post, PostComment, PostInput, PostPage } from './postsApi'
import { usePostsStore } from './postsStore'

/**
 * `more` is spread last, so it overrides any default. Later sums start from these defaults: one 🔥
 * with count 2 and not mine, so a tap must show 3, and 3 comments, so one more must show 4. Ben is
 * the author, so the post is not by the signed-in anna.
 */
const post = (id: string, hour = 10, more: Partial<Post> = {}): Post => ({
  id,
  author: { id: 'ben', name: 'Ben' },
  owner_type: 'user',
  owner_id: 'ben',
  text: id,
  media: [],
  poll: null,
  visibility: 'everyone',
  reactions: [{ emoji: '🔥', count: 2, me: false }],
  comments_count: 3,
  views: 0,
  reposts_count: 0,
  is_mine: false,
  created_at: `2026-05-01T${hour}:00:00Z`,
  updated_at: '',
  ...more,
})
/**
 * Belongs to post 'p' and is written by ben. Tests that need a comment of the signed-in user
 * replace the author.
 */
const comment = (id: string, minute = 10): PostComment => ({
  id,
  post_id: 'p',
  author: { id: 'ben', name: 'Ben' },
  text: id,
  reactions: [],
  created_at: `2026-05-01T10:${minute}:00Z`,
})
/**
 * Nobody of ours has voted yet: two options with one vote each, so a single vote must raise
 * total_votes from 2 to 3.
 */
const poll = {
  question: '?',
  multiple: false,
  options: ['0', '1'].map((id) => ({ id, text: id, votes: 1 })),
  my_votes: [],
  total_votes: 2,
}
const draft = { text: 'Hi', media: [], visibility: 'everyone' as const, poll: null }

/**
 * A function is called anew for each request, so it can hand out a queue of replies or read the
 * body that was sent. A plain reply is the same every time, and null stands for no connection.
 */
type Answers = Record<string, Reply | Promise<Reply> | ((asked: Asked) => Reply | Promise<Reply>)>
const data = (value: unknown): Reply => ({ status: 200, body: { data: value } })
/**
 * Without `next` the cursor is undefined, which the store has to read as the last page.
 */
const page = (posts: Post[], next?: string): Reply => data({ posts, next_cursor: next } satisfies PostPage)

/** Answers by method and path; everything else has no network. */
function serve(answers: Answers) {
  // Cuts the address up to /v1 out of the call, so that the keys read like 'GET /posts/feed'. The
  // method stays in front.
  const log = fakeService((asked) => {
    const answer = answers[asked.call.replace(/http.*\/v1/, '')] ?? null
    return typeof answer === 'function' ? answer(asked) : answer
  })
  // Reads the log when it is called, not when serve() returns, so it has the requests made up to
  // that moment.
  return () => log.map(({ call }) => call.replace(/http.*\/v1/, ''))
}

/**
 * Also serves to change users in the middle of a test. The reset is awaited between the two
 * sessions, so the next user begins only once the data of the last one has been cleared.
 */
const signIn = async (id: string) => {
  endUserSession()
  await resetUserData()
  beginUserSession(id)
  currentUser.value = { id, name: id }
}
const ids = (list: readonly { id: string }[]) => list.map(({ id }) => id)

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  setActivePinia(createPinia())
  await signIn('anna')
})

/** One post in the feed, on its author's wall, in a chat, and under a repost */
async function everywhere(answers: Answers) {
  // `r` is grace's repost of `p` and carries the same text, poll and reactions, so a change to
  // either can be compared across both.
  const original = post('p', 10, { poll })
  const repost = post('r', 11, { owner_id: 'grace', repost_of: original, text: 'p', poll })
  serve({
    'GET /posts/feed': page([repost, original]),
    'GET /users/ben/posts': page([original]),
    'GET /users/grace/posts': page([repost]),
    ...answers,
  })
  const posts = usePostsStore()
  await posts.ensureFeedPosts()
  await posts.ensureWall('user', 'ben')
  await posts.ensureWall('user', 'grace')
  // A function, so that each call reads the store afresh. While all is loaded it gives five
  // entries: two from the feed (r and p), one from each wall, and p by its id. Hence the Array(5)
  // in the expectations.
  const places = () => [
    ...posts.feedPosts,
    ...posts.postsFor('user', 'ben'),
    ...posts.postsFor('user', 'grace'),
    posts.postById('p'),
  ]
  return { posts, places }
}

// The reaction is given to the repost `r` but has to show on `p` as well, and deleting `p` has to
// take `r` along.
it('shows a reaction, a vote, an edit and a deletion wherever the post stands', async () => {
  const reactions = [{ emoji: '🔥', count: 9, me: true }]
  const voted = { ...poll, my_votes: ['1'], total_votes: 7 }
  const { posts, places } = await everywhere({
    'POST /posts/r/reactions': data(reactions),
    'POST /posts/p/vote': data({ poll: voted }),
    'GET /posts/p': data(post('p')),
    'PUT /posts/p': data(post('p', 10, { text: 'new' })),
    'DELETE /posts/p': { status: 204 },
  })
  const reaction = posts.toggleReaction('r', '🔥')
  // Not awaited yet: the tap must show before any answer, as 2 + 1 = 3. The service's own count,
  // 9, replaces it afterwards.
  expect(places().map((one) => one?.reactions[0])).toEqual(Array(5).fill({ emoji: '🔥', count: 3, me: true }))
  await reaction
  const vote = posts.vote('p', ['1'])
  // Again ahead of the answer: 2 + 1 = 3 votes, until the service says 7.
  expect(places().map((one) => one?.poll?.total_votes)).toEqual(Array(5).fill(3))
  await vote
  await posts.updatePost('p', draft)
  // The answer to the edit carries the default reactions (count 2) and no poll. Only its text may
  // be taken over; the 9 reactions and the 7 votes from the earlier answers have to stay.
  for (const one of places()) expect(one).toMatchObject({ text: 'new', reactions, poll: voted })
  await posts.removePost('p')
  // Feed and both walls are empty now, so the one entry left is the undefined from postById.
  expect(places()).toEqual([undefined])
  expect(posts.isPostMissing('p')).toBe(true)
})

// Only the vote has an answer, and that one lacks a poll, which must count as a failure too; the
// rest have no connection. A reaction and a vote go back silently, while deleting and editing also
// reject, so that the caller can tell the user.
it('takes back what the service refuses', async () => {
  const { posts, places } = await everywhere({ 'POST /posts/p/vote': data({}) })
  const before = places()
  await posts.toggleReaction('p', '🔥')
  await posts.vote('p', ['1'])
  await expect(posts.removePost('p')).rejects.toThrow()
  await expect(posts.updatePost('p', draft)).rejects.toThrow()
  expect(places()).toEqual(before)
})

// The tap raises 2 to 3, then a refresh brings 9, and only then comes the 403. Putting back the 2
// remembered from before the tap would overwrite newer data, so the 9 must stay.
it('a refusal does not undo what was loaded since', async () => {
  const newer = [{ emoji: '🔥', count: 9, me: false }]
  const pages = [page([post('p')]), page([post('p', 10, { reactions: newer })])]
  const answer = held<Reply>()
  serve({ 'GET /users/ben/posts': () => pages.shift()!, 'POST /posts/p/reactions': answer.promise })
  const posts = usePostsStore()
  await posts.ensureWall('user', 'ben')
  const tap = posts.toggleReaction('p', '🔥')
  await posts.refreshWall('user', 'ben')
  answer.give({ status: 403 })
  await tap
  expect(posts.postById('p')?.reactions).toEqual(newer)
})

// The second page is requested before the deletion and arrives after it, still containing `a`. The
// store has to remember what was deleted and drop it from late pages.
it('a deleted post does not come back with a page that was under way', async () => {
  const older = held<Reply>()
  const pages = [page([post('b', 11)], 'next'), older.promise]
  serve({
    'GET /posts/feed': page([post('a')]),
    'GET /users/ben/posts': () => pages.shift()!,
    'DELETE /posts/a': { status: 204 },
  })
  const posts = usePostsStore()
  await posts.ensureFeedPosts()
  await posts.ensureWall('user', 'ben')
  const loading = posts.loadMorePosts('user', 'ben')
  await posts.removePost('a')
  older.give(page([post('a')]))
  await loading
  expect([ids(posts.postsFor('user', 'ben')), posts.postById('a')]).toEqual([['b'], undefined])
})

// Two taps cancel each other out, so the screen is back at 2 at once, although the first request
// is still open.
it('sends quick taps one after another and keeps the last answer', async () => {
  const first = held<Reply>()
  const replies = [first.promise, data([])]
  const { posts } = await everywhere({ 'POST /posts/p/reactions': () => replies.shift()! })
  const taps = [posts.toggleReaction('p', '🔥'), posts.toggleReaction('p', '🔥')]
  expect(posts.postById('p')?.reactions).toEqual([{ emoji: '🔥', count: 2, me: false }])
  first.give(data([{ emoji: '🔥', count: 3, me: true }]))
  await taps[0]
  // The first answer says `me: true`, but the second tap has not been answered yet, so its effect
  // must stay visible instead of flickering back.
  expect(posts.postById('p')?.reactions[0]?.me).toBe(false)
  await Promise.all(taps)
  expect(posts.postById('p')?.reactions).toEqual([])
})

// The request switches a reaction over. The first was refused, so the service has none, and
// sending the second tap would set what the user has just taken back. One reply left in the queue
// proves that it was not sent.
it('gives no reaction that was taken back before the service refused it', async () => {
  const replies = [{ status: 500 }, data([{ emoji: '🔥', count: 3, me: true }])]
  const { posts } = await everywhere({ 'POST /posts/p/reactions': () => replies.shift()! })
  await Promise.all([posts.toggleReaction('p', '🔥'), posts.toggleReaction('p', '🔥')])
  expect(posts.postById('p')?.reactions).toEqual([{ emoji: '🔥', count: 2, me: false }])
  expect(replies).toHaveLength(1)
})

// The pages overlap in `b`, as happens when a post is added between two requests. The list must
// still read c, b, a.
it('goes on page by page, without a post twice, and counts a view once', async () => {
  const pages = [page([post('c', 12), post('b', 11)], 'next'), page([post('b', 11), post('a', 10)])]
  const calls = serve({ 'GET /users/ben/posts': () => pages.shift()! })
  const posts = usePostsStore()
  // Two calls at the same time have to share one request; the list of calls below has a single
  // wall request before the views.
  await Promise.all([posts.ensureWall('user', 'ben'), posts.ensureWall('user', 'ben')])
  expect(posts.hasMore('user', 'ben')).toBe(true)
  await posts.loadMorePosts('user', 'ben')
  expect(ids(posts.postsFor('user', 'ben'))).toEqual(['c', 'b', 'a'])
  expect(posts.hasMore('user', 'ben')).toBe(false)
  const wall = 'GET /users/ben/posts'
  // The views have no answer here and fail, yet loading the wall does not reject because of them.
  expect(calls()).toEqual([wall, 'POST /posts/c/views', 'POST /posts/b/views', wall])

  // Asked again for what is new, the wall keeps what its reader has gone down to.
  pages.push(page([post('d', 13), post('c', 12), post('b', 11)], 'next'))
  // The refreshed page ends at `b` and has a cursor, but the reader had already reached the end.
  // So `a` stays below it, and hasMore stays false in spite of 'next'.
  await posts.refreshWall('user', 'ben')
  expect(ids(posts.postsFor('user', 'ben'))).toEqual(['d', 'c', 'b', 'a'])
  expect(posts.hasMore('user', 'ben')).toBe(false)
})

// The post is shown under a provisional entry while its request is held back. Once answered, that
// entry has to be replaced by 'new', not joined by it.
it('shows a new post at once, on its wall and in the feed, and not when it could not be sent', async () => {
  const own = post('new', 12, { author: { id: 'anna', name: 'Anna' }, owner_id: 'anna' })
  const answer = held<Reply>()
  const replies = [answer.promise, { status: 500 }]
  serve({
    'GET /posts/feed': page([post('old')]),
    'GET /users/anna/posts': page([]),
    'POST /posts': () => replies.shift()!,
  })
  const posts = usePostsStore()
  await posts.ensureFeedPosts()
  const sent = posts.createPost(draft)
  await posts.ensureWall('user', 'anna') // its answer does not know the post yet
  for (const list of [posts.feedPosts, posts.postsFor('user', 'anna')])
    expect(list[0]).toMatchObject({ text: 'Hi', is_mine: true })
  answer.give(data(own))
  await sent
  const lists = () => [ids(posts.feedPosts), ids(posts.postsFor('user', 'anna'))]
  expect(lists()).toEqual([['new', 'old'], ['new']])
  // The second reply is a 500, so the provisional post must be gone from both lists again and the
  // caller must hear of it.
  await expect(posts.createPost(draft)).rejects.toThrow()
  expect(lists()).toEqual([['new', 'old'], ['new']])
})

// 403, 404 and 410 are final answers about the post. A 500 or a lost connection says nothing about
// it, so it must not be marked as missing.
it.each([
  [403, true],
  [404, true],
  [410, true],
  [500, false],
  [null, false],
])('after status %s a shared post is out of reach: %s', async (status, isMissing) => {
  const calls = serve({ 'GET /posts/s': status ? { status } : null })
  const posts = usePostsStore()
  await posts.ensurePost('s')
  expect(posts.isPostMissing('s')).toBe(isMissing)
  await posts.ensurePost('s')
  // A missing post is not asked for again, hence one request for two calls. After a passing
  // failure the second call tries again, hence two.
  expect(calls()).toHaveLength(isMissing ? 1 : 2)
})

// A failed first load must not count as loaded, or the later ensureComments would never fetch
// `c1`. The count goes 3, 4 while sending, 3 after the failure, 4 once sent, and 3 after the
// deletion.
it('keeps no comment that was not sent, and still loads those of others', async () => {
  const lists = [null, data({ comments: [comment('c1'), comment('c2', 20)] })]
  const replies = [null, data(comment('c2', 20)), data(comment('c3', 30))]
  serve({
    'GET /posts/feed': page([post('p')]),
    'GET /posts/p/comments': () => lists.shift()!,
    'POST /posts/p/comments': () => replies.shift()!,
    'DELETE /posts/p/comments/c1': { status: 204 },
  })
  const posts = usePostsStore()
  await posts.ensureFeedPosts()
  const state = () => [ids(posts.commentsFor('p')), posts.postById('p')?.comments_count]
  await expect(posts.ensureComments('p')).rejects.toThrow()
  const sent = posts.addComment({ post_id: 'p', text: 'Hi' })
  expect(state()).toEqual([[expect.stringMatching(/^tmp-/)], 4])
  await expect(sent).rejects.toThrow()
  expect(state()).toEqual([[], 3])
  await posts.addComment({ post_id: 'p', text: 'Hi' })
  await posts.ensureComments('p')
  // `c2` was already there from sending it and comes again with the list, but may stand only once
  // and be counted only once.
  expect(state()).toEqual([['c1', 'c2'], 4])
  await posts.deleteComment('c1')
  expect(state()).toEqual([['c2'], 3])
  await posts.toggleCommentReaction('c2', '🔥')
  // This reaction has no answer, so it is taken back, without a rejection. `c1` is gone, so `c2`
  // is at index 0.
  expect(posts.commentsFor('p')[0]?.reactions).toEqual([])
})

// After a lost answer the store has to look in the list whether the comment arrived before it is
// sent again. 'old' has the same author and text, so text alone cannot decide; the ids in `known`
// tell which ones were there before the first try.
it('writes no comment twice when only the answer was lost', async () => {
  const text = `+1${'\u0301'.repeat(9)}` // more accents than are shown
  const mine = (id: string) => ({ ...comment(id), author: { id: 'anna', name: 'Anna' }, text })
  // In order: the first load with 'old', two looks without a connection, then a list that also has
  // 'new', and one that has 'next' in its place.
  const lists = [[mine('old')], null, null, ...['new', 'next'].map((id) => [mine('old'), mine(id)])]
  const calls = serve({
    'GET /posts/p/comments': () => {
      const comments = lists.shift()
      return comments ? data({ comments }) : null
    },
    'POST /posts/p/comments': null, // taken, but nobody hears of it
  })
  const posts = usePostsStore()
  await posts.ensureComments('p')
  const send = (known?: string[]) => posts.addComment({ post_id: 'p', text }, known)
  await expect(send()).rejects.toThrow()
  await expect(send(['old'])).rejects.toThrow() // still no connection
  // The look now succeeds and finds 'new', which is not in `known`, so this call resolves without
  // a POST.
  await send(['old'])
  expect(ids(posts.commentsFor('p'))).toEqual(['old', 'new'])
  await send() // the next one, and only its answer is lost
  expect(ids(posts.commentsFor('p'))).toEqual(['old', 'next'])
  // Four calls, two POSTs: the first and the last. The two calls with `known` must look before
  // they write, and while the look fails, nothing may be sent.
  expect(calls().filter((call) => call.startsWith('POST'))).toHaveLength(2)
})

// 'Hi' arrived without an answer, and its author then added a line below. Sending 'Hi\nall' whole
// would repeat 'Hi', so only 'all' may go out. When that answer is lost too, the next call finds
// both lines in the list and sends nothing.
it('sends only what was written below a comment that has arrived', async () => {
  const mine = (id: string) => ({ ...comment(id), author: { id: 'anna', name: 'Anna' }, text: id })
  const hi = mine('Hi')
  const lists = [[], null, [hi], [hi], null, [hi, mine('all')], [hi, mine('all')]]
  const replies = [null, null] // taken, but nobody hears of it
  const sent: unknown[] = []
  serve({
    'GET /posts/p/comments': () => {
      const comments = lists.shift()
      return comments ? data({ comments }) : null
    },
    'POST /posts/p/comments': ({ body }) => (sent.push(body), replies.shift()!),
  })
  const posts = usePostsStore()
  await posts.ensureComments('p')
  await expect(posts.addComment({ post_id: 'p', text: 'Hi' })).rejects.toThrow()
  const sendAll = () => posts.addComment({ post_id: 'p', text: 'Hi\nall' }, [])
  await expect(sendAll()).rejects.toThrow()
  await sendAll()
  expect(sent).toMatchObject([{ text: 'Hi' }, { text: 'all' }])
  expect(ids(posts.commentsFor('p'))).toEqual(['Hi', 'all'])
})

// The reply's parent is not in the list, so the reply is not shown anywhere. Taking it for sent
// would make the text vanish for its author, whether it is looked for under that parent or at the
// top level.
it('an answer that nobody is shown, as its comment was deleted, does not count as sent', async () => {
  const answer = { ...comment('Hi'), author: { id: 'anna', name: 'Anna' }, parent_id: 'deleted' }
  serve({ 'GET /posts/p/comments': data({ comments: [answer] }) })
  const posts = usePostsStore()
  await posts.ensureComments('p')
  for (const parent_id of [null, 'deleted'])
    expect(posts.sentComment({ post_id: 'p', text: 'Hi', parent_id }, [])).toBeUndefined()
})

// The list has 'Hi' after the failed POST, but 'Hi\nall' was written. Resolving here would lose
// the second line, so the call has to reject.
it('does not take a comment for sent when only its beginning has arrived', async () => {
  const late = { ...comment('Hi'), author: { id: 'anna', name: 'Anna' } }
  const lists = [[], [late]]
  serve({
    'GET /posts/p/comments': () => data({ comments: lists.shift()! }),
    'POST /posts/p/comments': null,
  })
  const sent = usePostsStore().addComment({ post_id: 'p', text: 'Hi\nall' }, [])
  await expect(sent).rejects.toThrow()
})

// The wall was read down to `a` over two pages, so a refresh has to read as far again: e, d and
// then p, a. `b` is missing between posts that did come, so it was deleted. One page alone could
// not show that.
it('has what others wrote since, and nothing that they deleted, however far down', async () => {
  const [a, b, p, d, e] = [post('a', 9), post('b', 10), post('p', 11), post('d', 12), post('e', 13)]
  const pages = [page([d, p], 'next'), page([b, a]), page([e, d], 'next'), page([p, a])]
  const lists = [
    [comment('c1'), comment('c2')],
    [comment('c2'), comment('c3'), comment('c4')],
  ]
  serve({
    'GET /walls/group/7/posts': () => pages.shift()!,
    'GET /posts/p/comments': () => data({ comments: lists.shift()! }),
  })
  const posts = usePostsStore()
  const state = () => [
    ...[posts.postsFor('group', '7'), posts.commentsFor('p')].map(ids),
    posts.postById('p')?.comments_count,
  ]
  await posts.ensureWall('group', '7')
  await posts.loadMorePosts('group', '7')
  await posts.refreshComments('p')
  // The post came with a count of 3, but the loaded list has two comments, and the count follows
  // the list.
  expect(state()).toEqual([['d', 'p', 'b', 'a'], ['c1', 'c2'], 2])
  await posts.refreshWall('group', '7')
  await posts.refreshComments('p')
  expect(state()).toEqual([['e', 'd', 'p', 'a'], ['c2', 'c3', 'c4'], 3])
})

// Each page is built from new objects, so equal content arrives under new identities. The store
// has to keep its old objects where nothing changed, as Vue tells changes by identity.
it('leaves on screen as it is what has not changed, and redraws the rest', async () => {
  const pages = [
    [post('a'), post('b')],
    [post('a'), post('b')],
    [post('a'), post('b', 10, { comments_count: 4 })],
  ]
  serve({ 'GET /walls/group/7/posts': () => page(pages.shift()!) })
  const posts = usePostsStore()
  const wall = computed(() => posts.postsFor('group', '7'))
  await posts.ensureWall('group', '7')
  const before = wall.value
  await posts.refreshWall('group', '7')
  // toBe asks for the very same array, not an equal one. In the next refresh only b's count
  // differs (3 to 4), so `a` keeps its object and `b` gets a new one.
  expect(wall.value).toBe(before)
  await posts.refreshWall('group', '7')
  expect(wall.value.map((one, index) => one === before[index])).toEqual([true, false])
})

// A post without an author counts as missing even though the service answers 200. For `p`, the 404
// to the reaction leads to a look at the post itself, which goes on after toggleReaction has
// resolved, hence waitFor.
it('says so when a post turns out to be gone', async () => {
  const { posts, places } = await everywhere({
    'POST /posts/p/reactions': { status: 404 },
    'GET /posts/p': { status: 404 },
    'GET /posts/left': data({ ...post('left'), author: null }),
  })
  await posts.ensurePost('left') // as its author did
  expect(posts.isPostMissing('left')).toBe(true)
  await posts.toggleReaction('p', '🔥')
  await vi.waitFor(() => expect(posts.isPostMissing('p')).toBe(true))
  expect(places().filter((one) => one?.id === 'p')).toEqual([])
})

// Unlike after a reaction, the post must stay here, as removing it would take the unsaved text off
// the screen with it.
it('leaves what was written in a post on screen when the post is gone', async () => {
  const { posts } = await everywhere({ 'PUT /posts/p': { status: 404 }, 'GET /posts/p': { status: 404 } })
  await expect(posts.updatePost('p', draft)).rejects.toThrow()
  // There is no event to wait for when something must not happen, so this leaves time for any look
  // in the background to finish.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(posts.postById('p')).toBeDefined()
})

const own = (id: string, visibility: Post['visibility'], more: Partial<Post> = {}) =>
  post(id, 10, { author: { id: 'anna', name: 'Anna' }, owner_id: 'anna', visibility, ...more })

const pictures = (...names: string[]) => names.map((media_id) => ({ media_id, kind: 'image' as const }))

// The third column is what must be saved where it differs from what was written. For the pictures:
// known is pie, the author leaves pie, lake, cat, and the service has lake. Pie was removed
// elsewhere and stays out, lake is not doubled, cat is added: lake, cat.
it.each<[string, Partial<Post>, Partial<Post>?]>([
  ['a word', { text: 'b' }],
  ['the audience', { visibility: 'friends' }],
  ['the pictures', { media: pictures('pie', 'lake', 'cat') }, { media: pictures('lake', 'cat') }],
])('whoever mends %s leaves what another device has changed', async (_, mended, saved = mended) => {
  const known = own('p', 'everyone', { text: 'The code is 1234 ', media: pictures('pie') })
  const now = own('p', 'nobody', { text: 'Come in', media: pictures('lake') })
  const sent: unknown[] = []
  serve({
    'GET /users/anna/posts': page([known]),
    'GET /posts/p': data(now),
    'PUT /posts/p': ({ body }) => (sent.push(body), data({ ...now, ...saved })),
  })
  const posts = usePostsStore()
  await posts.ensureWall('user', 'anna')
  // The trailing space of the known text is trimmed, as an editor would do. That must not count as
  // a change, or the old text would overwrite 'Come in'.
  await posts.updatePost('p', { ...known, text: known.text.trim(), ...mended })
  const { text, visibility, media } = now
  expect(sent).toMatchObject([{ text, visibility, media, ...saved }])
  expect(posts.postById('p')).toMatchObject({ ...now, ...saved })
})

// The first save arrives but its answer is lost. The author then goes back to the post as first
// loaded, which by itself looks like no change at all. `tries` lists what was written before, so
// the store can see that the service's state is the author's own earlier save and undo it.
it('whoever takes back what was saved without an answer has it taken back', async () => {
  const [before, arrived] = [own('p', 'nobody'), own('p', 'everyone', { media: pictures('pie') })]
  const looks = [data(before), null, data(arrived)]
  const replies = [null, data(before)]
  const sent: unknown[] = []
  serve({
    'GET /users/anna/posts': page([before]),
    'GET /posts/p': () => looks.shift()!,
    'PUT /posts/p': ({ body }) => (sent.push(body), replies.shift()!),
  })
  const posts = usePostsStore()
  await posts.ensureWall('user', 'anna')
  await expect(posts.updatePost('p', arrived)).rejects.toThrow()
  // The rejected save is followed by one more look, which takes the null. Waiting for it keeps the
  // last answer for the next update.
  await vi.waitFor(() => expect(looks).toHaveLength(1))
  const tries = [arrived, before].map((written) => ({ before, written }))
  await posts.updatePost('p', before, tries)
  expect(sent).toMatchObject([arrived, before].map(({ visibility, media }) => ({ visibility, media })))
})

// The first save fails at its look, so no PUT goes out, and `sent` has one entry in the end. The
// second save still says 'everyone', but only because this device knows no better; its one real
// change is the text, so 'nobody' from the service must win.
it('what could not be hidden here, and was on another device, stays hidden when a word is mended', async () => {
  const looks = [null, null, data(own('p', 'nobody'))]
  const sent: unknown[] = []
  serve({
    'GET /users/anna/posts': page([own('p', 'everyone')]),
    'GET /posts/p': () => looks.shift()!,
    'PUT /posts/p': ({ body }) => (sent.push(body), data(own('p', 'nobody'))),
  })
  const posts = usePostsStore()
  await posts.ensureWall('user', 'anna')
  await expect(posts.updatePost('p', own('p', 'nobody'))).rejects.toThrow()
  await vi.waitFor(() => expect(looks).toHaveLength(1))
  await posts.updatePost('p', own('p', 'everyone', { text: 'b' }))
  expect(sent).toMatchObject([{ text: 'b', visibility: 'nobody' }])
})

// The service answers the repeated POST with what an earlier try had stored: 'Hi' for everyone.
// The same client_id in both requests lets it recognise the post, and the newer text and audience
// then have to follow as an edit.
it('a post that comes again is there once, as its author has written it since', async () => {
  const replies = [null, data(own('p', 'everyone', { text: 'Hi' }))]
  const sent: unknown[] = []
  serve({
    'POST /posts': ({ body }) => (sent.push(body), replies.shift()!),
    'GET /posts/p': data(own('p', 'everyone', { text: 'Hi' })),
    'PUT /posts/p': ({ body }) => data(own('p', 'everyone', body as Post)),
  })
  const posts = usePostsStore()
  await posts.createPost({
    ...draft,
    text: 'Hi\nAll',
    visibility: 'nobody',
    client_id: 'tmp-1',
    comesAgain: true,
  })
  expect(sent).toEqual(Array(2).fill(expect.objectContaining({ client_id: 'tmp-1' })))
  expect(posts.postsFor('user', 'anna')).toMatchObject([{ id: 'p', text: 'Hi\nAll', visibility: 'nobody' }])
})

// The service stores 'everyone' although 'friends' was asked for. What ends up on the wall must be
// the narrower choice.
it('a post is never for more people than its author chose, whatever the service answers', async () => {
  serve({
    'POST /posts': data(own('p', 'everyone')),
    'GET /posts/p': data(own('p', 'everyone')),
    'PUT /posts/p': ({ body }) => data(own('p', 'everyone', body as Post)),
  })
  const posts = usePostsStore()
  await posts.createPost({ ...draft, visibility: 'friends' })
  expect(posts.postsFor('user', 'anna')).toMatchObject([{ visibility: 'friends' }])
})

// Here the difference comes from another device: the second answer is already hidden and
// shortened. The store has to accept it as it is, so there are two POSTs and no PUT that would
// bring the old text back.
it('a post that was hidden on another device before its answer came stays hidden', async () => {
  const replies = [null, data(own('p', 'nobody', { text: 'Come in' }))]
  const calls = serve({ 'POST /posts': () => replies.shift()!, 'GET /posts/p': data(own('p', 'nobody')) })
  const posts = usePostsStore()
  await posts.createPost({ ...draft, text: 'Come in, the code is 1234' })
  expect(posts.postsFor('user', 'anna')).toMatchObject([{ text: 'Come in', visibility: 'nobody' }])
  expect(calls()).toEqual(['POST /posts', 'POST /posts'])
})

// The service gives the same post for the same client_id: 'tmp-1' is at index 0 and yields p0,
// even after p0 was deleted. p1 and p2 can only come from a second and a third id, so the store
// has to choose a new one after each deletion.
it('publishes again what its author has deleted since a try without an answer, as often as they do', async () => {
  const taken: string[] = []
  serve({
    'POST /posts': ({ body }) => {
      const { client_id } = body as PostInput
      if (!taken.includes(client_id)) taken.push(client_id)
      return data(own(`p${taken.indexOf(client_id)}`, 'everyone'))
    },
    'DELETE /posts/p0': { status: 204 },
    'DELETE /posts/p1': { status: 204 },
  })
  const posts = usePostsStore()
  for (const id of ['p0', 'p1', 'p2']) {
    await posts.createPost({ ...draft, client_id: 'tmp-1' })
    expect(ids(posts.postsFor('user', 'anna'))).toEqual([id])
    if (id !== 'p2') await posts.removePost(id)
  }
})

// 'tmp-1' keeps yielding 'Hi', which is gone by now (404), so a new id is needed. The first
// attempt with it gets the 503 and rejects.
it.each(['Hi', 'Hi\nAll'])(
  'publishes %j again, and once, when its first try was deleted on another device',
  async (text) => {
    const refusals = [{ status: 503 }]
    const sent = new Set<string>()
    serve({
      'GET /users/anna/posts': () => page([own('Hi', 'everyone')]),
      'POST /posts': ({ body }) => {
        const { client_id } = body as PostInput
        sent.add(client_id)
        if (client_id === 'tmp-1') return data(own('Hi', 'everyone'))
        return refusals.pop() ?? data(own('new', 'everyone', body as Post))
      },
      'GET /posts/Hi': { status: 404 },
    })
    const posts = usePostsStore()
    await posts.ensureWall('user', 'anna')
    const publish = () => posts.createPost({ ...draft, text, client_id: 'tmp-1', comesAgain: true })
    await expect(publish()).rejects.toThrow()
    await publish()
    expect(posts.postsFor('user', 'anna')).toMatchObject([{ id: 'new', text }])
    // 'tmp-1' and one other: the second publish has to reuse the new id of the first. Yet another
    // id could publish the post twice if the refused try had been stored after all.
    expect(sent.size).toBe(2)
  },
)

// Every POST yields a post that is gone at once, which could go on without end. Two of five
// replies are used, the first try and one anew, and then the call must give up.
it('publishes a post anew no more than once, whatever the service answers', async () => {
  const replies = Array(5).fill(data(own('p', 'everyone')))
  serve({ 'POST /posts': () => replies.shift() ?? { status: 500 }, 'GET /posts/p': { status: 404 } })
  const again = { ...draft, visibility: 'friends' as const, client_id: 'tmp-1', comesAgain: true }
  await expect(usePostsStore().createPost(again)).rejects.toThrow()
  expect(replies).toHaveLength(3)
})

// Both actions reject, as their outcome is unknown, but the store then looks for itself. The post
// turns out to be public, and the wall turns out to have 'new', so the author sees what others can
// see.
it('shows what became of a post whose answer was lost', async () => {
  const walls = [[own('old', 'nobody')], [own('new', 'everyone'), own('old', 'everyone')]]
  const replies = [null, { status: 503 }]
  serve({
    'GET /users/anna/posts': () => page(walls.shift()!),
    'GET /posts/old': data(own('old', 'everyone')),
    'PUT /posts/old': null,
    'POST /posts': () => replies.shift()!,
  })
  const posts = usePostsStore()
  await posts.ensureWall('user', 'anna')
  await expect(posts.updatePost('old', draft)).rejects.toThrow()
  await vi.waitFor(() => expect(posts.postById('old')?.visibility).toBe('everyone'))
  await expect(posts.createPost(draft)).rejects.toThrow()
  await vi.waitFor(() => expect(ids(posts.postsFor('user', 'anna'))).toEqual(['new', 'old']))
})

// 'old' is an earlier repost of the same post, so finding just any repost of `p` proves nothing.
// The second call has to notice that 'new' was not there before and take it instead of posting
// again; it must also reach the feed, which is not loaded a second time.
it('repeats no post twice when only the answer was lost', async () => {
  const [old, made] = ['old', 'new'].map((id, index) =>
    post(id, 10 + index, { author: { id: 'anna', name: 'Anna' }, owner_id: 'anna', repost_of: post('p') }),
  )
  const walls = [[old!], [made!, old!]]
  const calls = serve({
    'GET /posts/feed': page([post('p')]),
    'GET /users/anna/posts': () => page(walls.shift()!),
    'POST /posts/p/repost': null, // taken, but nobody hears of it
  })
  const posts = usePostsStore()
  await Promise.all([posts.ensureFeedPosts(), posts.ensureWall('user', 'anna')])
  await expect(posts.repost('p')).rejects.toThrow()
  await posts.repost('p')
  expect(ids(posts.feedPosts)).toEqual(['new', 'p'])
  expect(calls().filter((call) => call.startsWith('POST'))).toHaveLength(1)
})

// The store instance stays the same across the change of user, so the reset has to empty it. The
// feed and 'shared' are still under way at that moment, and their answers belong to anna, so grace
// may not see them, nor a loading sign or a mark for a missing post.
it('has nothing of one user for the next, late answers included', async () => {
  const late = held<Reply>()
  const calls = serve({
    'GET /users/ben/posts': page([post('a')]),
    'GET /posts/feed': late.promise,
    'GET /posts/gone': { status: 404 },
    'GET /posts/shared': late.promise,
  })
  const posts = usePostsStore()
  await posts.ensureWall('user', 'ben')
  await posts.ensurePost('gone')
  const loading = Promise.all([posts.ensureFeedPosts().catch(() => {}), posts.ensurePost('shared')])
  await signIn('grace')
  late.give(page([post('b')]))
  await loading
  expect([posts.postsFor('user', 'ben'), posts.feedPosts, posts.postById('a')]).toEqual([[], [], undefined])
  expect(posts.feedPostsLoading).toBe(false)
  expect(['gone', 'shared'].filter(posts.isPostMissing)).toEqual([])
  await posts.ensureWall('user', 'ben')
  // The view of `a` is sent once for each user: what anna has seen must not keep grace's view from
  // being counted.
  await vi.waitFor(() => expect(calls().filter((call) => call.endsWith('/views'))).toHaveLength(2))
})
