/*
 * Runs the store of stories against a faked service and checks what it shows while requests are
 * pending, refused or unanswered. `serve` answers from a list of stories unless a test decides
 * otherwise, and `ids` reads the feed back as the store groups it. In the replies null stands for
 * no answer at all, which differs from a refusal: the service may have done what was asked. Each
 * test starts with a new Pinia and a new session of Anna.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { fakeService, held, type Asked, type Reply } from '@/core/session/fakeService'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { currentUser } from '@/core/session/useAuth'
import { resetUserData } from '@/core/userDataReset'
import type { Story, StoryMedia } from './storiesApi'
import { groupStories, useStoriesStore } from './storiesStore'

/**
 * `hour` goes into the date as it is and so needs two digits. `more` is spread last and overrides
 * the rest.
 */
const story = (id: string, by = 'ben', hour = 10, more: Partial<Story> = {}): Story => ({
  id,
  author: { id: by, name: by },
  media: { media_id: `m-${id}`, kind: 'image' },
  caption: null,
  created_at: `2026-05-01T${hour}:00:00Z`,
  expires_at: '2999-01-01T00:00:00Z',
  viewers: [],
  is_mine: by === 'anna',
  archived: false,
  ...more,
})
/**
 * The sizes of 0 are there on purpose: they must not turn up in the request.
 */
const media: StoryMedia = { media_id: 'm1', kind: 'image', width: 0, height: 0 }

/** Answers in place of the service; `reply` decides what is not just a list of the stories it holds. */
function serve(
  active: Story[],
  reply: (asked: Asked) => Reply | Promise<Reply> | undefined = () => undefined,
) {
  const log = fakeService((asked) => {
    // Undefined leaves the answer to the lines below, while null is a reply of its own. Therefore
    // the comparison with undefined and not a test for falsy values.
    const own = reply(asked)
    if (own !== undefined) return own
    // The feed gets the stories, other reading requests an empty list, and changes a success
    // without data.
    const data = asked.call.endsWith('/feed') ? { active } : asked.call.startsWith('GET') ? [] : undefined
    return { status: 200, body: { data } }
  })
  return {
    log,
    // Cuts the address up to the last `/stories`, which leaves `GET /feed` or `DELETE /s9`.
    calls: () => log.map(({ call }) => call.replace(/http.*\/stories/, '')),
  }
}

const ids = () => useStoriesStore().feed.flatMap(({ stories }) => stories.map(({ id }) => id))

beforeEach(async () => {
  // What was seen outlasts a session on the device, so stored data has to go as well as the
  // session.
  localStorage.clear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The old session ends and its data is reset before the new Pinia is made, so nothing of the
  // last test reaches the new store.
  endUserSession()
  await resetUserData()
  setActivePinia(createPinia())
  beginUserSession('anna')
  currentUser.value = { id: 'anna', name: 'Anna' }
})

// In the second case `a` has a story from 12 and `b` none after 11, so `a` comes first; within the
// group 10 stands before 12.
it.each([
  ['nobody', [], []],
  ['who posted last comes first, each from the oldest on', ['b 11', 'a 12', 'a 10'], ['a 10 12', 'b 11']],
  ['an equal time keeps the order', ['b 10', 'a 10'], ['b 10', 'a 10']],
])('groups stories by their authors: %s', (_, stories, groups) => {
  const listed = stories.map((line) => {
    const [by, hour] = line.split(' ')
    return story(line, by, Number(hour))
  })
  const hours = (group: Story[]) => group.map(({ created_at }) => created_at.slice(11, 13)).join(' ')
  expect(groupStories(listed).map(({ author, stories: own }) => `${author.id} ${hours(own)}`)).toEqual(groups)
})

it('asks for the stories once, and again only after a failure', async () => {
  let reply: Reply | undefined = null
  const { calls } = serve([story('s1')], () => reply)
  const store = useStoriesStore()
  await expect(store.ensureFeed()).rejects.toThrow()
  expect([store.feedLoaded, store.feedLoading]).toEqual([false, false])
  reply = undefined
  // Two calls at once share one request, and the call after them needs none. With the failed one
  // that makes two in all.
  await Promise.all([store.ensureFeed(), store.ensureFeed()])
  await store.ensureFeed()
  expect(calls()).toHaveLength(2)
  expect(ids()).toEqual(['s1'])
})

it('shows a new story at once, and the published one in its place', async () => {
  const answer = held<Reply>()
  const published = story('s9', 'anna')
  const { log } = serve([published], ({ call }) => (call.startsWith('POST') ? answer.promise : undefined))
  const store = useStoriesStore()
  // Not awaited: the story has to stand in the feed before the service has answered.
  const creating = store.createStory({ media, caption: '' })
  expect(store.publishing).toBe(true)
  expect(store.myStories).toMatchObject([{ author: { name: 'Anna' }, media, is_mine: true }])
  const ownId = ids()[0]
  // While one story is being published, a second is turned away with null and no request; the log
  // below holds a single POST.
  expect(await store.createStory({ media, caption: null })).toBeNull()
  answer.give({ status: 200, body: { data: published } })
  expect(await creating).toBe('s9')
  expect(ids()).toEqual(['s9'])
  expect([store.publishing, store.publishingError]).toEqual([false, null])
  // Width, height and caption are left out as empty, and the temporary id that the feed showed
  // goes along as `client_id`.
  expect(log.filter(({ call }) => call.startsWith('POST')).map(({ body }) => body)).toEqual([
    { media_id: 'm1', media_kind: 'image', client_id: ownId },
  ])
})

// The last column counts requests. The second case fails although the status is 200, as the answer
// holds no story; the third fails before anything is sent.
it.each<[string, Reply, StoryMedia, number]>([
  ['refused', { status: 500 }, media, 1],
  ['answered with nothing', { status: 200, body: {} }, media, 1],
  ['without an uploaded file', { status: 200 }, { ...media, media_id: '' }, 0],
])('keeps a story that could not be published: %s', async (_, reply, shown, requests) => {
  const { log } = serve([], () => reply)
  const store = useStoriesStore()
  const id = await store.createStory({ media: shown, caption: null })
  expect(id).toMatch(/^tmp-/)
  expect(ids()).toEqual([id])
  expect([store.publishing, store.publishingError]).toEqual([false, 'failed'])
  expect(log).toHaveLength(requests)
})

it('drops a story that could not be published without asking for its deletion', async () => {
  // A 404 is an answer, so the service certainly did not take the story and there is nothing to
  // delete there.
  const { calls } = serve([], ({ call }) => (call.startsWith('GET') ? undefined : { status: 404 }))
  const store = useStoriesStore()
  const id = await store.createStory({ media, caption: null })
  expect(await store.removeStory(id!)).toBe(true)
  expect([ids(), store.actionError]).toEqual([[], null])
  expect(calls().some((call) => call.startsWith('DELETE'))).toBe(false)
})

it('deletes a story that was published though no answer came', async () => {
  // The published story carries the same media as the try. With the default `m-s9` the two would
  // have nothing in common but the author.
  const published = story('s9', 'anna', 10, { media })
  const { calls } = serve([published], ({ call }) => (call.startsWith('POST') ? null : undefined))
  const store = useStoriesStore()
  const id = await store.createStory({ media, caption: null })
  expect(await store.removeStory(id!)).toBe(true)
  expect(calls()).toContain('DELETE /s9')
})

it('tries the same story again under the same id, until it is published or deleted', async () => {
  const published = { status: 200, body: { data: story('s9', 'anna') } }
  // One reply for each POST: the third try succeeds, the others get no answer.
  const replies = [null, null, published, null, null, null]
  const { log } = serve([], ({ call }) => (call.startsWith('POST') ? replies.shift() : undefined))
  const store = useStoriesStore()
  const publish = (caption: string) => store.createStory({ media, caption })
  await publish('Hi')
  await publish('Hello')
  // The loaded feed replaces the stories that were not confirmed, but their ids must be remembered
  // for the next try.
  await store.refreshFeed() // after an outage
  expect(ids()).toEqual([])
  expect(await publish('Hi')).toBe('s9')
  const again = await publish('Hi')
  await store.removeStory(again!)
  await publish('Hi')
  await publish('Hello')
  const sent = log.flatMap(({ call, body }) => (call.startsWith('POST') ? [Object(body).client_id] : []))
  // Each id is replaced by the place where it was first sent. The third request repeats the first.
  // After success, and again after the deletion, `Hi` gets a new id, at 3 and 4, while `Hello`
  // still has the one from place 1.
  expect(sent.map((id) => sent.indexOf(id))).toEqual([0, 1, 0, 3, 4, 1])
})

it('files one story at a time, and counts it as filed when the lists do not load afterwards', async () => {
  const answer = held<Reply>()
  // Filing waits for the held answer; everything else, the loading of lists included, gets none.
  const { calls } = serve([], ({ call }) => (call.startsWith('PATCH') ? answer.promise : null))
  const store = useStoriesStore()
  const archiving = store.archiveStoryOnly('s1')
  expect(store.albumMutation).toBe('__archive__')
  expect(
    await Promise.all([
      store.archiveStoryOnly('s2'),
      store.archiveToAlbum('s2', 'a1'),
      store.restoreStory('s2'),
      store.removeFromAlbum('a1', 's2'),
    ]),
  ).toEqual([false, false, false, false])
  answer.give({ status: 200, body: { data: story('s1', 'anna', 10, { archived: true }) } })
  expect(await archiving).toBe(true)
  // The four calls that were turned away sent nothing. The feed was asked for after the PATCH and
  // failed, which changes neither the result nor `actionError`.
  expect(calls()).toEqual(['PATCH /s1/archive', 'GET /feed'])
  expect([store.albumMutation, store.actionError]).toEqual([null, null])
  // The PATCH gets the same answer, which has already come, so this succeeds. Filing into an album
  // needs another request, gets no answer and fails.
  expect(await store.restoreStory('s1')).toBe(true)
  expect(await store.archiveToAlbum('s1', 'a1')).toBe(false)
  expect([store.albumMutation, store.actionError]).toEqual([null, 'archive_failed'])
})

it('loads the archive again after something was put there', async () => {
  const { calls } = serve([])
  const store = useStoriesStore()
  await store.ensureArchive()
  await store.archiveStoryOnly('s1')
  // A list that is loaded is not fetched twice by itself; the filing in between has made it
  // outdated.
  await store.ensureArchive()
  expect(calls().filter((call) => call === 'GET /archive')).toHaveLength(2)
})

it('shows who may see an album whose change got no answer, and one that was made without one', async () => {
  const album = (id: string, visibility: string) => ({ id, visibility, author: { id: 'anna', name: 'Anna' } })
  // One list for each GET: the first loading, then one after the failed change and one after the
  // failed creation.
  const lists = [
    [album('a', 'private')],
    [album('a', 'public')],
    [album('b', 'friends'), album('a', 'public')],
  ]
  serve([], ({ call }) => (call.startsWith('GET') ? { status: 200, body: { data: lists.shift() } } : null))
  const store = useStoriesStore()
  const seenBy = () => store.albums.map(({ visibility }) => visibility)
  await store.ensureAlbums()
  expect(await store.updateAlbum('a', { visibility: 'public' })).toBe(false)
  // The change reports failure, yet the service may have made it, so the albums are loaded again.
  // The call does not wait for that, hence the waiting here.
  await vi.waitFor(() => expect(seenBy()).toEqual(['public']))
  expect(await store.createAlbum('B', 'friends')).toBeNull()
  await vi.waitFor(() => expect(seenBy()).toEqual(['friends', 'public']))
})

it('remembers what was seen, and tells the service of the stories of others', async () => {
  const { calls } = serve([story('s1'), story('mine', 'anna')])
  const store = useStoriesStore()
  await store.ensureFeed()
  for (const id of ['s1', 's1', 'mine', 'elsewhere']) await store.viewStory(id)
  // The first request is the feed. A repeated view is reported again, but Anna is entered among
  // the viewers once; her own story is remembered as seen without a report, and an unknown one is
  // ignored.
  expect(calls().slice(1)).toEqual(['POST /s1/view', 'POST /s1/view'])
  expect([...store.viewedIds]).toEqual(['s1', 'mine'])
  const viewers = store.feed.flatMap(({ stories }) => stories.flatMap((one) => one.viewers))
  expect(viewers.map(({ user_id }) => user_id)).toEqual(['anna'])
})

// 404 and 403 mean that the story is no longer there for this user, so it leaves the feed. A 500
// or no answer says nothing about the story, and it stays.
it.each([
  [404, []],
  [403, []],
  [500, ['s1']],
  [null, ['s1']],
])('after a view that is answered with %s there is %j', async (status, left) => {
  serve([story('s1')], ({ call }) => (call.startsWith('POST') ? (status ? { status } : null) : undefined))
  const store = useStoriesStore()
  await store.ensureFeed()
  expect(await store.viewStory('s1')).toBe(left.length > 0)
  expect(ids()).toEqual(left)
})

it('forgets its user, and nothing that arrives later brings them back', async () => {
  const late = held<Reply>()
  let isFirst = true
  // Until `isFirst` is cleared, the feed, the publishing and the view all wait for the same
  // promise.
  serve([story('s1')], () => (isFirst ? late.promise : undefined))
  const store = useStoriesStore()
  const loading = store.ensureFeed().catch(() => {})
  const publishing = store.createStory({ media, caption: null })
  void store.viewStory(ids()[0]!)
  endUserSession()
  currentUser.value = null
  await resetUserData()
  isFirst = false
  expect([store.feed, store.publishing, store.feedLoading, store.viewedIds.size]).toEqual([
    [],
    false,
    false,
    0,
  ])

  beginUserSession('ben')
  currentUser.value = { id: 'ben', name: 'Ben' }
  // One answer for all of them: its fields read as a published story, and `active` as a feed. Both
  // belong to the session that has ended, so neither may reach Ben's store.
  late.give({ status: 200, body: { data: { ...story('old', 'anna'), active: [story('old')] } } })
  await Promise.all([loading, publishing])
  expect([store.feed, store.feedLoaded, store.publishingError]).toEqual([[], false, null])
  await store.ensureFeed()
  expect(ids()).toEqual(['s1'])

  currentUser.value = { id: 'anna', name: 'Anna' }
  expect(store.viewedIds.size).toBe(1) // what she had seen on this device
})
