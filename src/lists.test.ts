// Whatever comes in a list, the rest of it is shown.
import { beforeEach, expect, it } from 'vitest'
import { fetchCallHistory } from './calls/callHistoryStore'
import {
  fetchCommunities,
  fetchCommunityChannels,
  fetchCommunityMembers,
  fetchCommunityRoles,
} from './communities/communityApi'
import {
  listBlockedContacts,
  listContactBook,
  listIncomingContactRequests,
  searchUsers,
} from './contacts/contactsApi'
import { fakeService } from './core/session/fakeService'
import { peerProfileFromWire } from './data/peerProfiles'
import { fetchFeedPosts, fetchPost, fetchPostComments } from './social/posts/postsApi'
import { fetchStoryAlbums, fetchStoryArchive, fetchStoryFeed } from './social/stories/storiesApi'

/** What the service answers */
let data: unknown
// The answer is put together when a request comes, so a test sets `data` after this hook and
// before it loads. `void` keeps the hook from returning anything, since Vitest would take a
// returned function for a cleanup.
beforeEach(() => void fakeService(() => ({ status: 200, body: { data } })))

const user = { id: 'ben', name: 'Ben' }
const entry = { user: { id: 'ben' } }
const post = { id: '1', author: user }
const story = { ...post, media: { media_id: 'm' } }
/**
 * Without an author it is dropped from a list of posts or comments, yet as a `repost_of` it is
 * still shown.
 */
const unsigned = { id: '2', author: null }
const call = { call_id: '1', caller_id: 'ben', callee_id: 'anna' }
const named = { id: '1', name: 'Night sky' }

// Each row names a loader, an entry that must survive and one that must be dropped. `field` is
// given where the service wraps its list in an object; otherwise `data` is the list itself.
it.each<[string, () => Promise<unknown>, whole: object, broken: object, field?: string]>([
  ['contacts', listContactBook, entry, { user: null }],
  ['people', () => searchUsers('b'), entry, { user: {} }],
  ['blocked people', listBlockedContacts, entry, {}],
  ['requests', listIncomingContactRequests, { ...entry, request: { id: 1 } }, entry],
  ['posts', async () => (await fetchFeedPosts({ limit: 9 })).posts, post, unsigned, 'posts'],
  ['comments', () => fetchPostComments('1'), post, unsigned, 'comments'],
  ['stories', async () => (await fetchStoryFeed()).active, story, post, 'active'],
  ['archived stories', fetchStoryArchive, story, { ...story, author: null }],
  ['albums', fetchStoryAlbums, post, unsigned],
  ['communities', fetchCommunities, named, { name: 'Nowhere' }],
  ['channels', async () => (await fetchCommunityChannels('1')).channels, named, {}, 'channels'],
  ['roles', () => fetchCommunityRoles('1'), named, {}],
  ['members', () => fetchCommunityMembers('1'), { user_id: 'ben' }, { user_id: null }],
  ['calls', async () => (await fetchCallHistory()).items, call, { ...call, caller_id: null }],
])('shows the %s beside one that is broken', async (_, load, whole, broken, field) => {
  // The broken one comes first, so a loader that gives up at the first bad entry shows nothing and
  // fails. Null and a bare string check that an entry need not even be an object.
  const list = [broken, null, whole, 'text']
  data = field ? { [field]: list } : list
  // The lengths of the arrays must match as well, so exactly one of the four entries may be left.
  expect(await load()).toMatchObject([whole])
})

it('takes a channel of a kind that is not known for one with messages', async () => {
  // All four have the id '1' and all four are expected back, so channels are not merged by id.
  data = { channels: ['voice', 'announcement', 'stage', null].map((type) => ({ ...named, type })) }
  const { channels } = await fetchCommunityChannels('1')
  expect(channels.map(({ type }) => type)).toEqual(['voice', 'announcement', 'text', 'text'])
})

it('gives a post everything that is drawn', async () => {
  const poll = { options: [{ id: 1, text: 'Yes' }, null] }
  // The numeric option id comes out as '1' with 0 votes, while the null option and the empty
  // reaction are left out.
  data = { ...post, poll, repost_of: unsigned, reactions: [{}] }
  expect(await fetchPost('1')).toMatchObject({
    text: '',
    media: [],
    poll: { options: [{ id: '1', text: 'Yes', votes: 0 }], my_votes: [], total_votes: 0 },
    visibility: 'friends',
    repost_of: { id: '2', text: '', media: [] },
    reactions: [],
  })
})

it('shows a person whose games are not all there', () => {
  const steam = { favorite_games: [null, { appid: 1 }] }
  // The null game is dropped, the one without a name gets an empty one, and the missing showcase
  // becomes an empty list.
  expect(peerProfileFromWire({ ...user, steam })?.steam).toMatchObject({
    favorite_games: [{ appid: 1, name: '' }],
    showcase: [],
  })
})
