/*
 * Checks what lies between the screens and the service: how answers are filled in where fields are
 * missing, which addresses are asked, and what other windows hear. The faked service answers each
 * call and logs it. Reactions and poll votes are worked out without any service, from short
 * notations that the helpers unfold.
 */
import { expect, it, vi } from 'vitest'
import { fakeService } from '@/core/session/fakeService'
import { hiddenUserNameMarker } from '@/data/specialUsers'
import { applyPollVote } from './pollVote'
import {
  deletePostComment,
  editPost,
  fetchPost,
  fetchWallPosts,
  publishPost,
  registerPostView,
  sendPostComment,
  toggleReactionList,
  type PostPoll,
  type PostReaction,
} from './postsApi'

/** "❤️2 🔥1!" is two hearts and the reader's own fire. */
const reactions = (line: string): PostReaction[] =>
  line
    .split(' ')
    .filter(Boolean)
    .map((one) => {
      const [, emoji = '', count, me] = /^(\D+)(\d+)(!?)$/.exec(one)!
      return { emoji, count: Number(count), me: me === '!' }
    })

// A reaction given keeps its place in the list, but one taken back moves to the end if others
// still share it: from "❤️2! 🔥1" the heart goes behind the fire with 1.
it.each([
  ['', '🔥', '🔥1!'],
  ['❤️1!', '❤️', ''],
  ['❤️2! 🔥1', '❤️', '🔥1 ❤️1'],
  ['❤️2 🔥1', '❤️', '❤️3! 🔥1'],
])('%j after a tap on %s is %j', (before, emoji, after) => {
  const list = reactions(before)
  expect(toggleReactionList(list, emoji)).toEqual(reactions(after))
  // Parsed afresh for comparison, as the list passed in must stay unchanged.
  expect(list).toEqual(reactions(before))
})

/**
 * Option ids are the indexes of `votes`, so '1' is the second option.
 */
const poll = (votes: number[], mine: string[], total: number, multiple: boolean): PostPoll => ({
  question: '?',
  multiple,
  options: votes.map((count, id) => ({ id: String(id), text: '', votes: count })),
  my_votes: mine,
  total_votes: total,
})

// In "one more of several" the reader had voted already: option 2 goes from 3 to 4, option 0 stays
// at 1, and the total stays 3 because it counts people. In "a vote taken back" the first option
// would fall to -1 and is held at 0.
it.each([
  ['a first vote', false, [4, 6], [], 10, ['1'], [4, 7], ['1'], 11],
  ['another choice', false, [4, 6], ['1'], 10, ['0'], [5, 5], ['0'], 10],
  ['two choices where one counts', false, [4, 6], [], 10, ['1', '0'], [5, 7], ['0'], 11],
  ['one more of several', true, [1, 0, 3], ['0'], 3, ['2', '0'], [1, 0, 4], ['0', '2'], 3],
  ['a vote taken back', true, [0, 1], ['0', '1'], 1, [], [0, 0], [], 0],
])('counts %s', (_, multiple, votes, mine, total, chosen, newVotes, newMine, newTotal) => {
  expect(applyPollVote(poll(votes, mine, total, multiple), chosen)).toEqual(
    poll(newVotes, newMine, newTotal, multiple),
  )
})

it('tells whose words they are, and keeps all of them and the pictures of an edited post', async () => {
  // The long text would show any cut. The original has no author, and must not be given to vera,
  // who repeats it.
  const wire = {
    id: 'p',
    author: { id: 'vera', name: hiddenUserNameMarker, nickname: 'vera_k' },
    text: 'a'.repeat(200_000),
    repost_of: { id: 'o', author: null },
  }
  fakeService(() => ({ status: 200, body: { data: wire } }))
  const media = [{ media_id: 'lake', kind: 'image' as const }]
  const post = await editPost('p', { text: '', visibility: 'everyone', media })
  expect(post).toMatchObject({
    author: { name: '@vera_k' },
    repost_of: { author: { name: hiddenUserNameMarker } },
    text: wire.text,
  })
  // The answer names no media, so those that were sent are kept.
  expect(post?.media).toEqual(media)
})

it('takes what others wrote for their friends alone when the service does not say for whom it is', async () => {
  const posts = [true, false].map((is_mine) => ({ id: 'p', author: { id: 'ben', name: 'Ben' }, is_mine }))
  fakeService(() => ({ status: 200, body: { data: { posts } } }))
  const page = await fetchWallPosts('user', 'ben', { limit: 50 })
  expect(page.posts.map(({ visibility }) => visibility)).toEqual(['everyone', 'friends'])
})

it('asks at the right address, whatever an id holds', async () => {
  const log = fakeService(() => ({ status: 200, body: { data: {} } }))
  const draft = { text: '', media: [], visibility: 'everyone' as const, poll: null, client_id: 'c' }
  await fetchWallPosts('user', '42', { limit: 50 })
  await fetchWallPosts('group', '7/../8?x', { limit: 25, cursor: 'c1' })
  await fetchPost('a/b?c')
  await deletePostComment('1', '../2')
  await publishPost({ ...draft, owner_type: 'user', owner_id: '42' })
  // Without an owner id there is no wall to name, so this goes to the plain address.
  await publishPost({ ...draft, owner_type: 'group', owner_id: '' })
  await publishPost({ ...draft, owner_type: 'group', owner_id: '7' })
  await sendPostComment({ post_id: '1', text: 'Hi' })
  expect(log.map(({ call }) => call.replace(/http.*\/v1/, ''))).toEqual([
    'GET /users/42/posts',
    'GET /walls/group/7%2F..%2F8%3Fx/posts',
    'GET /posts/a%2Fb%3Fc',
    'DELETE /posts/1/comments/..%2F2',
    'POST /posts',
    'POST /posts',
    'POST /walls/group/7/posts',
    'POST /posts/1/comments',
  ])
  expect(log.at(-1)!.body).toEqual({ text: 'Hi', parent_id: null })
  // Unlike '../2', where the slash can be encoded, '..' alone would still climb a step in the
  // address, so it has to fail.
  await expect(async () => fetchPost('..')).rejects.toThrow()
})

it('tells the other windows what was changed, but not what was looked at', async () => {
  fakeService(() => ({ status: 200, body: { data: {} } }))
  const told = vi.fn()
  // Hides the global `window` in this test. A channel hears what other channel objects of the same
  // name send, even within one page.
  const window = new BroadcastChannel('parlivo-changes')
  window.addEventListener('message', told)
  await fetchPost('1')
  await registerPostView('1')
  // The deletion goes last: once it is heard, word of the two calls before it should have been
  // counted as well.
  await deletePostComment('1', '2')
  await vi.waitFor(() => expect(told).toHaveBeenCalled())
  expect(told).toHaveBeenCalledOnce()
  window.close()
})
