// @vitest-environment node
import { expect, it } from 'vitest'
import { send, signIn, startService, type Client } from './testing'

// Runs once for the whole file. The tests stay apart because each gives meet a world name of its
// own; a name used twice would mix their messages and counts.
startService()

/**
 * Signs in three people and opens a chat between anna and ben. Grace stays outside it, which makes
 * her the one who must hear nothing and be refused.
 */
async function meet(world: string) {
  const [anna, ben, grace] = [
    await signIn('anna', world),
    await signIn('ben', world),
    await signIn('grace', world),
  ]
  const chat = await anna.chatWith(ben)
  const write = (who: Client, body: string, more = {}) =>
    who.send(`POST /v1/chat/conversations/${chat}/messages`, { body, ...more })
  const open = async (who: Client) => (await who.send(`GET /v1/chat/conversations/${chat}`)).body
  return { world, anna, ben, grace, chat, write, open }
}

it('tells everybody of a message, and takes a repeated one for the same', async () => {
  const { anna, ben, grace, write, open } = await meet('send')
  // Connected before the first message is written, since the checks below count the events from
  // the start.
  await Promise.all([anna.connect(), ben.connect(), grace.connect()])
  // The chat may already have a history, so unread count and revision are compared with these
  // values and not with fixed numbers.
  const before = await open(ben)
  const first = await write(anna, 'On my way', { client_message_id: 'c1' })
  const again = await write(anna, 'On my way', { client_message_id: 'c1' })
  const next = await write(anna, 'Nearly there', { client_message_id: 'c2' })
  expect(again.body.id).toBe(first.body.id)
  expect(next.body.id).toBeGreaterThan(first.body.id)

  // Waiting comes first, because heard only looks at what has arrived so far. The checks for empty
  // lists further down depend on this order too.
  await anna.hears('chat.message.created', 2)
  await ben.hears('chat.conversation.updated', 2)
  const ids = [first.body.id, next.body.id]
  // Three posts, two ids: the repeated c1 sends no second event, and it doesn't raise the unread
  // count below either.
  expect(anna.heard('chat.message.created').map(({ id }) => id)).toEqual(ids)
  expect(ben.heard('chat.message.created').map(({ id }) => id)).toEqual(ids)
  const after = await open(ben)
  expect(after.unread_count).toBe(before.unread_count + 2)
  expect(after.history_revision).toBeGreaterThan(before.history_revision)
  expect(anna.heard('chat.message.created')[0]).toMatchObject({ is_read: true, read_by_others: false })
  expect(grace.heard('chat.message.created')).toEqual([])
  // The sender gets her own message as created, but no conversation update for it.
  expect(anna.heard('chat.conversation.updated')).toEqual([])

  await write(ben, 'Take your time') // answering is not reading
  expect((await open(ben)).unread_count).toBe(after.unread_count)
})

it('keeps a message whose answer was lost, and lets the echo overtake the answer', async () => {
  const { world, anna, write } = await meet('network')
  await anna.connect()
  // The service takes the post and stores the message, but the answer never arrives, so the client
  // sees a failed request. One fault is used up by one post: the retry below gets through.
  await send('POST /test/fault', { user: 'anna', method: 'POST', path: '/messages$', lose: true }, '', world)
  await expect(write(anna, 'Lost?', { client_message_id: 'c1' })).rejects.toThrow()
  await anna.hears('chat.message.created')
  // The retry with the same client id must find the stored message. Its id is compared with the
  // one from the event, as the first answer was lost.
  expect((await write(anna, 'Lost?', { client_message_id: 'c1' })).body.id).toBe(
    anna.heard('chat.message.created')[0]?.id,
  )

  await send('POST /test/echo', { user: 'anna', before: true, copies: 2 }, '', world)
  await write(anna, 'Overtaken')
  // One event for the lost message, none for its retry, and two copies of the last one. No waiting
  // is needed, because this echo is sent before the answer to the post.
  expect(anna.heard('chat.message.created')).toHaveLength(3)
})

it('refuses what belongs to others', async () => {
  const { anna, ben, grace, chat, write } = await meet('rights')
  const { id } = (await write(anna, 'Between us')).body
  const path = `/v1/chat/conversations/${chat}`
  // The line is also handed to expect as its message, so a failure names the request that got
  // through.
  for (const line of [
    `GET ${path}`,
    `GET ${path}/messages`,
    `PUT ${path}/read`,
    `DELETE ${path}/messages/${id}`,
  ])
    expect((await grace.send(line)).status, line).toBe(403)
  // Ben is a member here and may read the message, but he didn't write it. In a direct chat that
  // rules out editing it and deleting it for both.
  expect((await ben.send(`PUT ${path}/messages/${id}`, { body: 'Changed' })).status).toBe(403)
  expect((await ben.send(`DELETE ${path}/messages/${id}`, { scope: 'for_everyone' })).status).toBe(403)
  // A chat that doesn't exist gives 404, one that exists but belongs to others 403, and a request
  // without signing in 401.
  expect((await anna.send('GET /v1/chat/conversations/99')).status).toBe(404)
  expect((await send(`GET ${path}`)).status).toBe(401)
})

it('pages through a history in both directions without a gap', async () => {
  const { anna, ben, chat, write } = await meet('pages')
  // Even counts are written by ben, odd ones by anna, so the pages mix both senders.
  for (let count = 0; count < 30; count += 1) await write(count % 2 ? anna : ben, `Line ${count}`)
  const page = async (query: string) =>
    (await anna.send(`GET /v1/chat/conversations/${chat}/messages${query}`)).body.data.map(({ id }) => id)
  const all = await page('?limit=1000')
  const older = await page('?limit=7')
  // The body replaces next before the push runs, so older is never appended to itself. A page with
  // fewer than 7 messages ends the loop; if the history divides evenly by 7, that is an empty one.
  for (let next = older; next.length === 7; older.push(...next))
    next = await page(`?limit=7&before_id=${older.at(-1)}`)
  expect(older).toEqual(all)
  // Position 0 is the newest. The four messages that follow all[9] in time are at 8, 7, 6 and 5,
  // and they come back newest first: the nearest ones, not the newest of the chat.
  expect(await page(`?limit=4&after_id=${all[9]}`)).toEqual(all.slice(5, 9))
  expect(await page(`?limit=9&after_id=${all[9]}`)).toEqual(all.slice(0, 9))

  // A limit of 8 means four on each side plus the message itself: 6 to 9, then 10, then 11 to 14,
  // nine in all.
  const { body } = await anna.send(`GET /v1/chat/conversations/${chat}/messages/${all[10]}/context?limit=8`)
  expect(body.data.map(({ id }) => id)).toEqual(all.slice(6, 15))
  expect(body.meta).toEqual({ has_more_before: true, has_more_after: true })
})

it('shows reading, typing, reactions, edits and deletions to those they concern', async () => {
  const { anna, ben, chat, write, open } = await meet('marks')
  await Promise.all([anna.connect(), ben.connect()])
  const path = `/v1/chat/conversations/${chat}`
  const { id } = (await write(anna, 'Soup or salad?')).body

  await ben.send(`POST ${path}/typing`)
  await anna.hears('chat.user.typing')
  expect(ben.heard('chat.user.typing')).toEqual([])

  await ben.send(`PUT ${path}/read`)
  await anna.hears('chat.message.read')
  expect((await open(anna)).last_message.read_by_others).toBe(true)
  expect((await open(ben)).unread_count).toBe(0)

  const react = (emoji: string) => ben.send(`POST ${path}/messages/${id}/reactions`, { emoji })
  await react('👍')
  await react('heart')
  expect((await react('fire')).status).toBe(409)
  await ben.send(`DELETE ${path}/messages/${id}/reactions/${encodeURIComponent('👍')}`)
  // Two reactions added and one taken away. The refused third sends nothing.
  await anna.hears('chat.reaction.updated', 3)
  expect(anna.heard('chat.reaction.updated').at(-1)?.reactions).toMatchObject([
    { emoji: 'heart', user_ids: [ben.id] },
  ])
  // Taking away the older 👍 must not clear the heart, which was the latest reaction.
  expect((await open(anna)).last_reaction.emoji).toBe('heart')

  const reply = (await write(ben, 'Soup', { reply_to_message_id: id, quote_text: 'Soup or' })).body
  // The quote is still part of the original here. After the edit to "Pizza?" the reply shows the
  // new text, and the quote counts as stale.
  expect(reply.reply_to).toMatchObject({ id, body: 'Soup or salad?', quote_stale: false })
  await anna.send(`PUT ${path}/messages/${id}`, { body: 'Pizza?' })
  await ben.hears('chat.message.updated')
  expect((await open(anna)).last_message.reply_to).toMatchObject({ body: 'Pizza?', quote_stale: true })

  await ben.send(`DELETE ${path}/messages/${id}`, { scope: 'for_me' })
  // Deleting for oneself is no business of the other side.
  expect(anna.heard('chat.message.deleted')).toEqual([])
  await anna.connect() // with a second device she is told what she does on the other
  await anna.send(`DELETE ${path}/messages/${id}`, { scope: 'for_everyone' })
  await anna.hears('chat.message.deleted')
  await ben.hears('chat.message.deleted')
  expect(ben.heard('chat.message.deleted')).toHaveLength(1)
  expect((await open(anna)).last_message.reply_to).toMatchObject({ id, deleted: true })
})

it('brings a chat that was deleted for oneself back with the next message, without the old ones', async () => {
  const { anna, ben, chat, write } = await meet('deleted')
  await anna.send(`DELETE /v1/chat/conversations/${chat}`, { scope: 'for_me' })
  const listed = async () =>
    (await anna.send('GET /v1/chat/conversations')).body.data.some(({ id }) => id === chat)
  // Reading changes the chat as well, but only a new message may bring it back into anna's list.
  await ben.send(`PUT /v1/chat/conversations/${chat}/read`)
  expect(await listed()).toBe(false)
  await write(ben, 'Hello again')
  expect(await listed()).toBe(true)
  expect((await anna.send(`GET /v1/chat/conversations/${chat}/messages`)).body.data).toHaveLength(1)
})

it('lists what was recorded apart from videos, and a sound that was sent as a file with the files', async () => {
  const { anna, chat, write } = await meet('shared')
  const shared = async (kind: string) =>
    (await anna.send(`GET /v1/chat/conversations/${chat}/shared?kind=${kind}`)).body.data.map(({ id }) => id)
  // Uploads first, then posts a message with the media type that the upload reported. The content
  // is no real film or sound; the declared mime type decides.
  const sent = async (type: string, mimeType: string) => {
    const form = new FormData()
    form.append('file', new Blob(['…'], { type: mimeType }), 'sent')
    const { media_id, media_type } = (await anna.send('POST /v1/media/upload', form)).body
    return (await write(anna, '', { type, attachments: [{ media_id, type: media_type }] })).body.id
  }
  // The attachment is reported as video, yet the message type video_circle puts it with the voice
  // notes. Below, the type file outweighs an audio attachment in the same way.
  const circle = await sent('video_circle', 'video/webm')
  const sound = await sent('file', 'audio/mpeg')
  expect(await shared('voice')).toContain(circle)
  expect(await shared('video')).not.toContain(circle)
  expect(await shared('voice')).not.toContain(sound)
  expect(await shared('file')).toContain(sound)
})

it('lets nobody make themselves an admin', async () => {
  const { anna, ben } = await meet('roles')
  const group = { type: 'group', name: 'Tea', participant_ids: [ben.id] }
  const { id } = (await anna.send('POST /v1/chat/conversations', group)).body
  // One request line for both callers, aimed at ben's own entry. Only who sends it differs: ben is
  // refused, anna as the creator of the group is not.
  const own = `PATCH /v1/chat/conversations/${id}/participants/${ben.id}`
  expect((await ben.send(own, { role: 'admin' })).status).toBe(403)
  expect((await anna.send(own, { role: 'admin' })).status).toBeLessThan(300)
})
