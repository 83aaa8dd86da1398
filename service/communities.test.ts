// @vitest-environment node
import { expect, it, vi } from 'vitest'
import { send, signIn, startService, type Client } from './testing'

// Each test signs in to a world under a name of its own, so that removing a member or renaming the
// community in one does not disturb the next. Only the rows of the first test share a world.
startService()

/**
 * Fields of several answers in one type. Each answer fills some of them and nothing checks that at
 * run time, so read only what the route in question sends.
 */
interface CommunityContent {
  id: string
  name: string
  icon_url: string
  my_permissions: number
  discussion_channel_id: string
  role_ids: string[]
  user_id: string
  url: string
}
/** What the answer's `data` holds, in the words of communities. */
const ask = async <Wanted = CommunityContent>(who: Client, line: string, body?: object) =>
  (await who.send(line, body)).body.data as unknown as Wanted
const statusOf = async (who: Client, line: string, body?: object) => (await who.send(line, body)).status

const sky = '/v1/communities/c-night-sky'
/**
 * The order counts: `onWall` and `passed` below are compared by position. Anna owns the community,
 * and grace starts outside it.
 */
const townspeople = ['anna', 'ben', 'maxim', 'yanka', 'grace'] as const

/**
 * `Promise.all` keeps the order of its input, whichever sign-in ends first, so the client at an
 * index belongs to the name at that index.
 */
async function meet(world: string) {
  const clients = await Promise.all(townspeople.map((nickname) => signIn(nickname, world)))
  return Object.fromEntries(townspeople.map((name, index) => [name, clients[index]!])) as Record<
    (typeof townspeople)[number],
    Client
  >
}

/**
 * Channel ids start with the id of their community: 'campfire' becomes c-night-sky-campfire. The
 * conversation's id stands at the top of the answer, outside `data`.
 */
async function conversationOf(who: Client, channel: string, community = 'c-night-sky') {
  const query = `community_id=${community}&channel_id=${community}-${channel}`
  return (await who.send(`GET /v1/chat/conversations/by-channel?${query}`)).body.id
}

// Who gets past the rights. Wrong ids and names make sure that nothing changes for the next line.
it.each([
  ['GET %', 'anna ben maxim yanka'],
  ['GET %/channels', 'anna ben maxim yanka'],
  ['GET %/members', 'anna ben maxim yanka'],
  ['GET %/roles', 'anna ben maxim yanka'],
  ['PUT %', 'anna'],
  ['POST %/channels', 'anna maxim'],
  ['DELETE %/channels/none', 'anna maxim'],
  ['PUT %/members/none/roles', 'anna'],
  ['DELETE %/members/none', 'anna ben'],
  ['POST %/members', 'anna ben'],
  ['POST %/invites', 'anna ben'],
])('lets only those in who have the right: %s', async (line, allowed) => {
  const people = await meet('rights')
  const passed = []
  for (const name of townspeople) {
    // The empty name makes the PUT and the new channel fail with 400 for those who have the right,
    // because `readName` runs after the check of rights.
    const body = line.startsWith('GET') ? undefined : { name: '' }
    const status = await statusOf(people[name], line.replace('%', sky), body)
    // A crash would answer with something other than 403 too, and pass for a granted right.
    expect(status).toBeLessThan(500)
    // 400 and 404 count as let in. For DELETE %/members/none, anna and ben get 404, as
    // `otherMember` looks for the member only after the right is confirmed, while maxim is stopped
    // with 403.
    if (status !== 403) passed.push(name)
  }
  expect(passed.join(' ')).toBe(allowed)
})

it('lets people post where their roles allow it, and says so in the rights of each channel', async () => {
  const people = await meet('posting')
  const wall = '/v1/walls/channel/c-night-sky-tonight/posts'
  const onWall = await Promise.all(
    townspeople.map((name) => statusOf(people[name], `POST ${wall}`, { text: 'Clear!' })),
  )
  expect(onWall).toEqual([200, 200, 403, 403, 403])
  const { posts } = await ask<{ posts: object[] }>(people.yanka, `GET ${wall}`)
  expect(posts).toHaveLength(5)
  expect(await statusOf(people.grace, `GET ${wall}`)).toBe(403)

  const posted: Record<string, string[]> = {}
  for (const channel of ['tonight', 'tonight-comments', 'campfire']) {
    const chat = await conversationOf(people.anna, channel)
    posted[channel] = []
    for (const name of townspeople) {
      const status = await statusOf(people[name], `POST /v1/chat/conversations/${chat}/messages`, {
        body: 'Hi',
      })
      if (status === 200) posted[channel].push(name)
      if (name === 'grace') continue
      const { channels } = await ask<{ channels: CommunityContent[] }>(people[name], `GET ${sky}/channels`)
      const rights = channels.find(({ id }) => id === `c-night-sky-${channel}`)!.my_permissions
      // Bit 2048 of `my_permissions` has to agree with what the service really does: set if the
      // post went through, clear if it was refused.
      expect((rights & 2048) !== 0).toBe(status === 200)
    }
  }
  const members = ['anna', 'ben', 'maxim', 'yanka']
  expect(posted).toEqual({ tonight: ['anna', 'ben'], 'tonight-comments': members, campfire: members })
})

it('changes what a member may do with the roles, but not for the owner and oneself', async () => {
  const { anna, ben, yanka } = await meet('roles')
  await yanka.connect()
  const roles = await ask<CommunityContent[]>(anna, `GET ${sky}/roles`)
  const idOf = (name: string) => roles.find((role) => role.name === name)!.id
  // The names replace whatever roles the person had, so a call without names takes all of them
  // away.
  const give = (who: Client, to: Client, ...names: string[]) =>
    statusOf(who, `PUT ${sky}/members/${to.id}/roles`, { role_ids: names.map(idOf) })

  const chat = await conversationOf(yanka, 'campfire')
  const [first] = (await yanka.send(`GET /v1/chat/conversations/${chat}/messages`)).body.data
  const pin = () =>
    statusOf(yanka, `PUT /v1/chat/conversations/${chat}/messages/${first!.id}/pin`, { notify: false })
  expect(await pin()).toBe(403)
  expect(await give(anna, yanka, 'Night watch')).toBe(204)
  await yanka.hears('community.permissions.changed')
  expect(await pin()).toBe(204)
  expect(await give(anna, anna)).toBe(403)
  // Ben does have the right to remove members, as the table of rights shows, so this 403 comes
  // from the protection of the owner.
  expect(await statusOf(ben, `DELETE ${sky}/members/${anna.id}`)).toBe(403)
  expect(await give(anna, yanka)).toBe(204)
  expect(await pin()).toBe(403)
})

it('takes everything from somebody who is removed, and lets them come back by an invitation', async () => {
  const { anna, ben, yanka, grace } = await meet('members')
  await Promise.all([yanka.connect(), grace.connect()])
  const chat = await conversationOf(yanka, 'campfire')
  // Fetched while yanka is still a member, because she cannot list the channels afterwards and
  // their number is needed below.
  const community = await ask<{ channels: object[] }>(yanka, `GET ${sky}/channels`)
  await ben.send(`DELETE ${sky}/members/${yanka.id}`)
  // One event for each channel, as every channel has a conversation of its own.
  await yanka.hears('chat.conversation.deleted', community.channels.length)
  expect(await statusOf(yanka, `GET /v1/chat/conversations/${chat}`)).toBe(403)
  expect(await ask<CommunityContent[]>(yanka, 'GET /v1/communities')).toHaveLength(1)

  const { url } = (await ben.send(`POST ${sky}/invites`)).body as unknown as CommunityContent
  const code = url.split('/join/')[1]
  const preview = async () => (await yanka.send(`GET /v1/invites/${code}`)).body
  expect(await preview()).toMatchObject({
    community: { name: 'Night Sky Club' },
    member_count: 299,
    is_member: false,
  })
  // The loop runs once per character, six times in all. Joining again must answer the same and add
  // nobody twice: the count goes from 299 to 300 and stays there.
  for (const _ of 'twice!') expect((await ask(yanka, `POST /v1/invites/${code}/join`)).id).toBe('c-night-sky')
  expect(await preview()).toMatchObject({ member_count: 300, is_member: true })
  // `admit` marks the last message of each conversation as read, so what was written before she
  // came back does not count.
  expect((await yanka.send(`GET /v1/chat/conversations/${chat}`)).body.unread_count).toBe(0)
  expect(await statusOf(yanka, 'GET /v1/invites/last-summer')).toBe(410)
  expect(await statusOf(yanka, 'POST /v1/invites/unheard-of/join')).toBe(404)

  await anna.send(`POST ${sky}/members`, { user_id: grace.id })
  await grace.hears('chat.message.created')
  expect(await ask<CommunityContent[]>(grace, 'GET /v1/communities')).toHaveLength(1)
  const refusal = await anna.send(`POST ${sky}/members`, { user_id: 'u-107' })
  expect([refusal.status, refusal.body.code]).toEqual([403, 'add_not_allowed'])
  expect([await statusOf(grace, `POST ${sky}/leave`), await statusOf(anna, `POST ${sky}/leave`)]).toEqual([
    204, 403,
  ])
})

it('opens announcements together with their comments, and closes both', async () => {
  const { anna, yanka } = await meet('channels')
  await yanka.connect()
  const draft = { type: 'announcement', name: ' Eclipse ', category_id: null, poster_role_ids: [] }
  const made = await ask(anna, `POST ${sky}/channels`, draft)
  expect(made.name).toBe('Eclipse')
  await yanka.hears('community.structure.changed')
  await anna.send(`DELETE ${sky}/channels/${made.id}`)
  // Two deletions from one request: the announcement channel and its comments channel. Both bear
  // the name Eclipse, so the filter below would find either if it stayed.
  await yanka.hears('chat.conversation.deleted', 2)
  const { channels } = await ask<{ channels: CommunityContent[] }>(yanka, `GET ${sky}/channels`)
  expect(channels.filter(({ name }) => name === 'Eclipse')).toEqual([])
})

it('stops telling that somebody types when the channel is gone', async () => {
  const { anna, yanka } = await meet('typing')
  await Promise.all([anna.connect(), yanka.connect()])
  const chat = await conversationOf(yanka, 'campfire')
  // Faked only now, so that intervals set up by signing in and connecting stay real, and limited
  // to intervals, so that timeouts go on as usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  try {
    await yanka.send(`POST /v1/chat/conversations/${chat}/typing`)
    vi.advanceTimersToNextTimer()
    // Yanka reports typing once, so the second event has to come from the interval moved on above.
    await anna.hears('chat.user.typing', 2)
    await anna.send(`DELETE ${sky}/channels/c-night-sky-campfire`)
    vi.advanceTimersToNextTimer()
    expect(vi.getTimerCount()).toBe(0)
  } finally {
    // In `finally`, since a failed check would otherwise leave the later tests with faked
    // intervals.
    vi.useRealTimers()
  }
})

it('shows an uploaded picture at an address that loads', async () => {
  const { anna } = await meet('picture')
  const form = new FormData()
  form.append('file', new Blob(['moon'], { type: 'image/png' }), 'moon.png')
  const { media_id: id } = (await anna.send('POST /v1/media/upload', form)).body
  // The request takes the id of the upload in `icon_url`, while the answer gives an address under
  // the same name. The type image/png matters: anything but an image is refused.
  await anna.send(`PUT ${sky}`, { name: 'Moon Club', description: '', icon_url: id })
  const community = await ask(anna, `GET ${sky}`)
  expect(community.name).toBe('Moon Club')
  // This request goes past the client, so it names its world in a cookie itself.
  expect(await (await fetch(community.icon_url, { headers: { Cookie: 'world=picture' } })).text()).toBe(
    'moon',
  )
})

it('keeps channels out of what only groups can do', async () => {
  const { anna } = await meet('no group')
  const chat = `/v1/chat/conversations/${await conversationOf(anna, 'campfire')}`
  // Anna owns the community, so the 400 shows that the kind of conversation is refused, not her
  // rights.
  for (const line of [`DELETE ${chat}`, `PATCH ${chat}`, `POST ${chat}/clear`, `POST ${chat}/participants`])
    expect(await statusOf(anna, line, { scope: 'for_everyone', name: 'Mine' })).toBe(400)
})

it('mutes communities beside conversations, and hides the neighbours from search', async () => {
  const world = 'quiet'
  const { yanka } = await meet(world)
  await yanka.send('PUT /v1/chat/communities/c-night-sky/mute')
  const mutes = () => ask<object[]>(yanka, 'GET /v1/chat/notifications/mutes')
  expect(await mutes()).toContainEqual({ scope: 'community', target_id: 'c-night-sky' })
  await yanka.send('DELETE /v1/chat/communities/c-night-sky/mute')
  expect(await mutes()).toEqual([])

  const members = await ask<CommunityContent[]>(yanka, `GET ${sky}/members`)
  const ids = members.map(({ user_id: id }) => id)
  const profiles = (await yanka.send('POST /v1/users/profiles', { user_ids: ids })).body.data
  const names = profiles.map(
    (one) => `${one.first_name} ${(one as unknown as { last_name: string }).last_name}`,
  )
  expect(new Set(names).size).toBe(300)
  // Yanka shares a community with this person, yet a search by their first name finds nobody.
  const found = await yanka.send(`GET /v1/users/contacts/search?q=${profiles.at(-1)!.first_name}`)
  expect(found.body.data).toBeNull()

  await yanka.connect()
  await send(
    'POST /test/nickname',
    { user: 'ben', community_id: 'c-night-sky', nickname: 'Big Ben' },
    '',
    world,
  )
  await yanka.hears('community.nickname.updated')
})
