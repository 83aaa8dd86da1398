// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { endUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { ChatApiError } from '@/data/chatTransport'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import { openTestDatabase } from '@/data/sqlite/memory'
import * as api from './communityApi'
import { readCachedCommunities, writeCachedCommunities } from './communityCache'
import { useCommunitiesStore } from './communitiesStore'
import type { Community, CommunityCategory, CommunityChannel } from './records'

// Every function of the service answers undefined until a test gives it something else. The store
// imports the same mocked module.
vi.mock('./communityApi')
// Nothing is tried again by itself; the last test takes the callback from this mock and runs it by
// hand.
vi.mock('@/data/realtime/tryAgain')
const service = vi.mocked(api)

const community = (id: string, fields: Partial<Community> = {}): Community => ({
  id,
  name: id,
  is_public: true,
  owner_id: 'anna',
  created_at: '2026-01-01',
  ...fields,
})
const channel = (id: string, fields: Partial<CommunityChannel> = {}): CommunityChannel => ({
  id,
  community_id: 'c',
  type: 'text',
  name: `#${id}`,
  position: 0,
  category_id: null,
  created_at: '2026-01-01',
  ...fields,
})
/**
 * A function, so that the rejected promise comes into being only when the service is asked.
 */
const offline = () => Promise.reject(new Error('offline'))
/** As after closing the app */
const start = () => {
  // A new Pinia makes a store with empty state, while the test database stays open and keeps what
  // was cached.
  setActivePinia(createPinia())
  return useCommunitiesStore()
}
/**
 * Channels without a category come under undefined, each written like "voice room".
 */
const shownChannels = () =>
  useCommunitiesStore()
    .sections('c')
    .map(({ category, channels }) => [category?.name, channels.map(({ id, type }) => `${type} ${id}`)])

beforeEach(async () => {
  await openTestDatabase()
  // Also drops answers that an earlier test queued with mockResolvedValueOnce but never used up.
  vi.resetAllMocks()
  start()
})

it('shows at a start without a network what the service said last', async () => {
  const known = community('c', { description: 'Stars', icon_url: 'https://x.test/a.png' })
  // my_permissions is in the answer but not in what the cache is expected to give back below.
  service.fetchCommunities.mockResolvedValueOnce([{ ...known, my_permissions: 4 }])
  // "talk" holds the comments of "news", so it must get no row of its own although it has no
  // category either.
  service.fetchCommunityChannels.mockResolvedValueOnce({
    channels: [
      channel('news', { type: 'announcement', discussion_channel_id: 'talk', category_id: 'k' }),
      channel('talk'),
      channel('room', { type: 'voice' }),
    ],
    categories: [{ id: 'k', community_id: 'c', name: 'Town', position: 1 } as CommunityCategory],
  })
  const store = useCommunitiesStore()
  await store.load()
  await store.loadChannels('c')
  const before = shownChannels()
  // The store doesn't wait for its cache write, so the test has to before it starts again.
  await vi.waitFor(async () => expect(await readCachedCommunities()).toEqual([known]))

  service.fetchCommunities.mockImplementation(offline)
  service.fetchCommunityChannels.mockImplementation(offline)
  const next = start()
  await next.load()
  await next.loadChannels('c')
  expect([next.communities, next.loaded, next.error]).toEqual([[known], true, null])
  expect(shownChannels()).toEqual(before)
  // The channel without a category comes first, then Town; "talk" is missing here but is still
  // found through "news" below.
  expect(before).toEqual([
    [undefined, ['voice room']],
    ['Town', ['announcement news']],
  ])
  expect(next.discussionChannel(next.channelById('news')!)?.id).toBe('talk')

  // Unlike a lost connection, this answer says that the viewer is out, so even channels known from
  // the cache must vanish.
  service.fetchCommunityChannels.mockRejectedValue(new ChatApiError(403, 'not_a_member', ''))
  await next.loadChannels('c')
  expect(shownChannels()).toEqual([])
})

it('keeps the old list when one record of the new one is refused', async () => {
  await writeCachedCommunities([community('old')])
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The list is written whole or not at all: "new" has no fault of its own, yet it isn't kept
  // either.
  await writeCachedCommunities([community('new'), community('broken', { name: null as never })])
  expect((await readCachedCommunities()).map(({ id }) => id)).toEqual(['old'])
})

it('shows nobody the communities that were asked for by the user before', async () => {
  // Holds the answer back, so that the session can end between the request and its reply.
  let answer = (_list: Community[]) => {}
  service.fetchCommunities.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const store = useCommunitiesStore()
  const loading = store.load()
  // load() reads the cache before it asks the service; ending the session earlier would never
  // reach the case of a late answer.
  await vi.waitFor(() => expect(service.fetchCommunities).toHaveBeenCalled())
  endUserSession()
  await resetUserData()
  answer([community('secret')])
  await loading
  expect([store.communities, store.loaded, store.isLoading]).toEqual([[], false, false])
})

it('sends the roles that were chosen, and knows that everybody has the common one', async () => {
  const role = { name: '', position: 0, is_everyone: false }
  service.fetchCommunityRoles.mockResolvedValue([
    { ...role, id: 'all', is_everyone: true },
    { ...role, id: 'guide' },
  ])
  service.fetchCommunityMembers.mockResolvedValue([{ user_id: 'ben', role_ids: ['all'] }])
  const store = useCommunitiesStore()
  // The roles have to be loaded first, as setMemberRoles finds the common role among them.
  await Promise.all([store.loadRoles('c'), store.loadMembers('c')])
  await store.setMemberRoles('c', 'ben', ['guide'])
  // The request carries just the chosen role; the common one is added only to the list held here.
  expect(service.putCommunityMemberRoles).toHaveBeenCalledWith('c', 'ben', ['guide'])
  expect(store.members('c')).toEqual([{ user_id: 'ben', role_ids: ['all', 'guide'] }])

  // The list changes after the request has succeeded, so a refused kick leaves ben counted.
  service.kickCommunityMember.mockImplementationOnce(offline)
  await expect(store.kickMember('c', 'ben')).rejects.toThrow('offline')
  expect(store.memberCount('c')).toBe(1)
})

it('holds a community once, whether the list or somebody who needs it brings it first', async () => {
  let answer = (_one: Community) => {}
  service.fetchCommunity.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  service.fetchCommunities.mockResolvedValue([community('c')])
  const store = useCommunitiesStore()
  // The single request starts first but is answered last, when the list has already brought "c";
  // it must not be added again.
  const needed = store.ensureCommunity('c')
  await store.load()
  answer(community('c'))
  expect([await needed, store.communities.length]).toEqual([community('c'), 1])
})

it('keeps a change when an older answer comes after it', async () => {
  const people = ['anna', 'ben'].map((user_id) => ({ user_id, role_ids: [] }))
  service.fetchCommunityMembers.mockResolvedValueOnce(people)
  const store = useCommunitiesStore()
  await store.loadMembers('c')
  let answer = (_list: typeof people) => {}
  // This second load is still waiting when ben is kicked, and its answer still has him.
  service.fetchCommunityMembers.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const loading = store.loadMembers('c')
  await store.kickMember('c', 'ben')
  // Whoever asks from here on gets the list without ben.
  service.fetchCommunityMembers.mockResolvedValue(people.slice(0, 1))
  answer(people)
  await loading
  expect(store.members('c').map(({ user_id }) => user_id)).toEqual(['anna'])
})

it('makes no second channel, and leaves, when only the answer was lost', async () => {
  const draft = { type: 'text' as const, name: 'Comets', category_id: null }
  const lists = (...channels: CommunityChannel[]) => ({ channels, categories: [] })
  // A channel of the same name is there beforehand, so a name alone can't prove that the new one
  // was made.
  service.fetchCommunityChannels.mockResolvedValueOnce(lists(channel('old', { name: 'Comets' })))
  service.fetchCommunities.mockResolvedValueOnce([community('c')])
  const store = useCommunitiesStore()
  await Promise.all([store.load(), store.loadChannels('c')])

  service.createCommunityChannel.mockImplementation(offline)
  // After the failed request the list shows only the channel known before, so the error has to
  // come through.
  service.fetchCommunityChannels.mockResolvedValueOnce(lists(channel('old', { name: 'Comets' })))
  await expect(store.createChannel('c', draft)).rejects.toThrow('offline')
  // Now the list has an unknown id with the drafted name: the channel was made, and the call
  // succeeds although its request failed.
  service.fetchCommunityChannels.mockResolvedValueOnce(lists(channel('new', { name: 'Comets' })))
  expect((await store.createChannel('c', draft)).id).toBe('new')

  service.leaveCommunity.mockImplementation(offline)
  // Still listed after the failed request, so leaving did not work; once the list comes back
  // empty, the same failure counts as having left.
  service.fetchCommunities.mockResolvedValueOnce([community('c')])
  await expect(store.leave('c')).rejects.toThrow('offline')
  service.fetchCommunities.mockResolvedValueOnce([])
  await store.leave('c')
  expect(store.communities).toEqual([])
})

it('asks an ill service for the list alone, and for the rest once that has come', async () => {
  const isDown = new ChatApiError(503, '', '')
  const asks = [service.fetchCommunities, service.fetchCommunityChannels, service.fetchCommunityMembers]
  for (const ask of asks) ask.mockRejectedValue(isDown)
  const store = useCommunitiesStore()
  await Promise.all([store.load(), store.loadChannels('c'), store.loadMembers('c')])
  // What the store handed over to be run later, called here without waiting for any timer.
  const lookAgain = vi.mocked(tryAgainWhileConnected).mock.lastCall![0]
  await lookAgain()
  // Each was asked once at the start. The list failed again in lookAgain(), so the other two were
  // not asked a second time.
  expect(asks.map(({ mock }) => mock.calls.length)).toEqual([2, 1, 1])

  service.fetchCommunities.mockResolvedValue([community('c')])
  service.fetchCommunityChannels.mockResolvedValue({ channels: [channel('news')], categories: [] })
  service.fetchCommunityMembers.mockResolvedValue([{ user_id: 'ben', role_ids: [] }])
  await lookAgain()
  // lookAgain() starts the channel and member loads without awaiting them, so their results have
  // to be waited for.
  await vi.waitFor(() => expect([shownChannels().length, store.memberCount('c')]).toEqual([1, 1]))
  expect(store.byId('c')).not.toBeNull()
})
