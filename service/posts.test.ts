// @vitest-environment node
import { expect, it } from 'vitest'
import { send, signIn, startService, type Client } from './testing'

startService()

/**
 * Holds only the fields these tests look at. The service leaves out owner_type and owner_id for a
 * post on a person's own wall, so their presence marks a group or channel post.
 */
interface Post {
  id: string
  text: string
  author: { id: string; name: string }
  owner_type?: string
  owner_id: string
  media: { media_id: string; width: number }[]
  poll: { options: { id: string; votes: number }[]; my_votes: string[]; total_votes: number } | null
  repost_of: Post | null
  reactions: { emoji: string; count: number; me: boolean }[]
  comments_count: number
}

/**
 * Fails the test on any status from 300 up, with the request line as the message, and unwraps
 * `data`. T is a cast: nothing checks the shape of the answer.
 */
async function ask<T>(person: Client, line: string, body?: object): Promise<T> {
  const reply = await person.send(line, body)
  expect(reply.status, line).toBeLessThan(300)
  return (reply.body as unknown as { data: T }).data
}
/**
 * For requests that may be refused, since `ask` would fail on them.
 */
const statusOf = async (person: Client, line: string, body?: object) => (await person.send(line, body)).status
const feedOf = async (person: Client) =>
  (await ask<{ posts: Post[] }>(person, 'GET /v1/posts/feed?limit=200')).posts
/**
 * The text alone makes this valid: without text, media or poll the service answers 400.
 */
const draft = { text: 'Hello', media: [], visibility: 'everyone', poll: null }

it('has a feed of more than one page for everybody, without a post twice', async () => {
  const ben = await signIn('ben', 'feed')
  interface Page {
    posts: Post[]
    next_cursor?: string
  }
  const first = await ask<Page>(ben, 'GET /v1/posts/feed?limit=50')
  // Arrives between the two pages on purpose. Counting posts from the top would now show the 50th
  // twice; a cursor made of a time does not shift.
  await ask(ben, 'POST /v1/posts', draft)
  const second = await ask<Page>(ben, `GET /v1/posts/feed?limit=25&cursor=${first.next_cursor}`)
  const ids = [...first.posts, ...second.posts].map(({ id }) => id)
  // The first page holds at most 50, so more than 60 proves that the second one brought posts too.
  expect(ids.length).toBeGreaterThan(60)
  expect(new Set(ids).size).toBe(ids.length)
  expect(second.next_cursor).toBeUndefined()
})

it('shows posts to those they are for', async () => {
  const [anna, ben, grace] = await Promise.all(['anna', 'ben', 'grace'].map((name) => signIn(name, 'rights')))
  const seen = async (person: Client, id: string) => (await feedOf(person)).some((post) => post.id === id)
  // After the visibility stand what anna and then grace should see of ben's post; byBen is anna's
  // column.
  for (const [visibility, byBen, byGrace] of [
    ['everyone', true, true],
    ['friends', true, false],
    ['nobody', false, false],
  ] as const) {
    // Makes grace a stranger to ben, so that 'friends' shuts her out while anna still sees the
    // post.
    await ben!.send(`DELETE /v1/users/contacts/${grace!.id}`)
    const { id } = await ask<Post>(ben!, 'POST /v1/posts', { ...draft, visibility })
    // The visibility stands on both sides only to name the failing case.
    expect([visibility, await seen(anna!, id), await seen(grace!, id)]).toEqual([visibility, byBen, byGrace])
    expect(await statusOf(grace!, `GET /v1/posts/${id}/comments`)).toBe(byGrace ? 200 : 403)
  }
})

it('opens the wall of a group to its members only', async () => {
  const [anna, ben] = await Promise.all(['anna', 'ben'].map((name) => signIn(name, 'groups')))
  const post = (await feedOf(anna!)).find(({ text }) => text.startsWith('Маршрут гатовы'))!
  const wall = `/v1/walls/${post.owner_type}/${post.owner_id}/posts`
  expect(await statusOf(anna!, `POST ${wall}`, draft)).toBe(200)
  // Each line meets a check of its own: reading the wall, posting on it, and reading one post by
  // its id.
  for (const line of [`GET ${wall}`, `POST ${wall}`, `GET /v1/posts/${post.id}`])
    expect(await statusOf(ben!, line, line.startsWith('POST') ? draft : undefined), line).toBe(403)
})

it('tells the members of a group in their chat lists what is new on its wall', async () => {
  const [grace, ben] = await Promise.all(['grace', 'ben'].map((name) => signIn(name, 'rows')))
  const { id: seededId, owner_id: id } = (await feedOf(ben!)).find((post) => post.owner_type === 'group')!
  const wall = `/v1/walls/group/${id}/posts`
  // Looking at the row does not mark it as read: below, the count goes on from where it was.
  const row = async () => {
    const { unread_count, last_message } = (await ben!.send(`GET /v1/chat/conversations/${id}`)).body
    return [unread_count, last_message.type, last_message.body]
  }
  const { comments } = await ask<{ comments: { text: string }[] }>(ben!, `GET /v1/posts/${seededId}/comments`)
  expect(await row()).toEqual([2, 'text', comments.at(-1)!.text])

  await ben!.send(`PUT /v1/chat/conversations/${id}/read`)
  const post = await ask<Post>(grace!, `POST ${wall}`, draft)
  expect(await row()).toEqual([1, 'text', 'Hello'])
  // An edit changes the line in place, so the unread count stays at 1.
  await ask(grace!, `PUT /v1/posts/${post.id}`, { ...draft, text: 'Hello!' })
  expect(await row()).toEqual([1, 'text', 'Hello!'])
  await ask(grace!, `POST /v1/posts/${post.id}/comments`, { text: 'Anybody?' })
  expect(await row()).toEqual([2, 'text', 'Anybody?'])
  await ask(grace!, `POST ${wall}`, { ...draft, text: '', repost_of: post.id })
  expect(await row()).toEqual([3, 'post_share', ''])
  // The repost and the comment go with the post: all three unread lines vanish, and the last
  // seeded comment is the latest line again.
  await grace!.send(`DELETE /v1/posts/${post.id}`)
  expect(await row()).toEqual([0, 'text', comments.at(-1)!.text])
})

it('keeps people apart who have blocked each other', async () => {
  const [anna, ben] = await Promise.all(['anna', 'ben'].map((name) => signIn(name, 'blocked')))
  await anna!.send('POST /v1/users/contacts/block', { target_user_id: ben!.id })
  // Leaves out posts on group walls, where blocking is not asked about.
  const own = (person: Client) => (post: Post) => !post.owner_type && post.author.id === person.id
  expect((await feedOf(ben!)).some(own(anna!))).toBe(false)
  expect((await feedOf(anna!)).some(own(ben!))).toBe(false)
  expect(await statusOf(ben!, `GET /v1/users/${anna!.id}/posts`)).toBe(403)
})

it('takes a repeated client id for the same post', async () => {
  const ben = await signIn('ben', 'again')
  const sent = { ...draft, client_id: 'tmp-1' }
  await send('POST /test/fault', { path: '/posts', method: 'POST', lose: true }, '', 'again')
  // This try may fail without failing the test; the next two must still end up at one post.
  await ben.send('POST /v1/posts', sent).catch(() => {})
  const [one, two] = [
    await ask<Post>(ben, 'POST /v1/posts', sent),
    await ask<Post>(ben, 'POST /v1/posts', sent),
  ]
  expect(one.id).toBe(two.id)
  expect((await feedOf(ben)).filter(({ text }) => text === draft.text)).toHaveLength(1)
})

it('shares text, reactions and votes between a post and its reposts', async () => {
  const [anna, ben] = await Promise.all(['anna', 'ben'].map((name) => signIn(name, 'reposts')))
  const poll = { question: '?', multiple: false, anonymous: false, options: ['a', 'b'] }
  const original = await ask<Post>(anna!, 'POST /v1/posts', { ...draft, poll })
  const repost = await ask<Post>(ben!, `POST /v1/posts/${original.id}/repost`)
  await ask(ben!, `POST /v1/posts/${repost.id}/reactions`, { emoji: '🔥' })
  await ask(ben!, `POST /v1/posts/${original.id}/vote`, { option_ids: ['1'] })
  // Only one choice is allowed, and the service takes it in the order of the poll: '1' wins over
  // '2', and the earlier vote is replaced, not added to.
  await ask(ben!, `POST /v1/posts/${original.id}/vote`, { option_ids: ['2', '1'] })
  await ask(anna!, `PUT /v1/posts/${original.id}`, { ...draft, text: 'Bye' })
  for (const { id } of [original, repost]) {
    const post = await ask<Post>(ben!, `GET /v1/posts/${id}`)
    expect(post).toMatchObject({ text: 'Bye', reactions: [{ emoji: '🔥', count: 1, me: true }] })
    expect(post.poll).toMatchObject({ my_votes: ['1'], total_votes: 1 })
  }
  expect(await statusOf(ben!, `DELETE /v1/posts/${original.id}`)).toBe(403)
  expect(await statusOf(anna!, `DELETE /v1/posts/${original.id}`)).toBe(204)
  // The repost went with its original, so it is not found, rather than forbidden.
  expect(await statusOf(ben!, `GET /v1/posts/${repost.id}`)).toBe(404)
})
