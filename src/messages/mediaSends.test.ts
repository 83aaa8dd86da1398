// @vitest-environment node
// Messages with files, sent by whole clients to a running service. A client with a folder of its own behaves like a phone.
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { send, service, signIn, startService, type Client } from '../../service/testing'
import { memoryFiles, type MemoryFiles } from '@/core/platform/memoryFiles'
import { databaseNameFor } from '@/data/database'
import type { SqliteBinding } from '@/data/sqlite/binding'
import { memorySqlite } from '@/data/sqlite/memory'
import type { Message } from '@/data/types'
import { openClient, type TestClient } from '@/runtime/testClient'

startService()

let anna: Client
let ben: Client
let chat: number
/**
 * Clients that still run: a test may end some itself and leave the rest to afterEach.
 */
const clients = new Set<TestClient>()

beforeEach(async () => {
  await send('POST /test/reset')
  anna = await signIn('anna')
  ben = await signIn('ben')
  chat = await anna.chatWith(ben)
  for (const person of [anna, ben]) await person.send(`POST /v1/chat/conversations/${chat}/clear`)
})
// The callback takes clients out of the set while forEach walks it, which a Set allows.
afterEach(() => clients.forEach(end))

/**
 * What outlives a client. Opening a second client on the same device stands for a restart of the
 * app; without files the device is a browser.
 */
interface Device {
  sqlite: SqliteBinding
  files: MemoryFiles | null
}
const browser = (): Device => ({ sqlite: memorySqlite(), files: null })
const phone = (): Device & { files: MemoryFiles } => ({ sqlite: memorySqlite(), files: memoryFiles() })

/**
 * Neither signs in nor opens the chat, for tests in which the client has to start from what the
 * device holds.
 */
async function begin({ sqlite, files }: Device): Promise<TestClient> {
  const client = await openClient(service.address, anna, sqlite, files)
  clients.add(client)
  return client
}
async function start(device: Device): Promise<TestClient> {
  const client = await begin(device)
  await client.signIn()
  await client.open(chat)
  return client
}

function end(client: TestClient): void {
  clients.delete(client)
  client.end()
}

/**
 * The name is also the content, so files with different names differ in their bytes.
 */
const picked = (name: string, type = 'image/png', content = name) => {
  const file = new File([content], name, { type })
  return { file, previewUrl: URL.createObjectURL(file) }
}
const formWith = (file: File) => {
  const form = new FormData()
  form.append('file', file)
  return form
}
const recording = new Blob(['hello'], { type: 'audio/ogg;codecs=opus' })
const sendFiles = (client: TestClient, names: string[], caption = '') =>
  client.messages.sendMediaAttachments(
    chat,
    client.id,
    'Anna',
    names.map((name) => picked(name)),
    caption,
  )

/**
 * The trouble is bound to anna unless told otherwise, so ben can still look up what has arrived.
 * Warnings and errors are silenced, since a trouble is expected to cause them.
 */
function trouble(kind: string, how: object = {}) {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  return send(`POST /test/${kind}`, { user: 'anna', ...how })
}
const uploading = { method: 'POST', path: '/media/upload' }
const posting = { method: 'POST', path: '/messages$' }

const namesOf = ({ attachments }: Pick<Message, 'attachments'>) => attachments.map(({ fileName }) => fileName)
/**
 * Oldest first, one row for a message: its status, then the names of its files.
 */
const shown = (client: TestClient) =>
  client.messages.chronologicalList(chat).map((message) => [message.status, ...namesOf(message)])
/** What the other one finds in the chat, the oldest first. The file of a recording has no name. */
const arrived = async (): Promise<string[][]> => {
  // The service lists the newest first, hence the reverse below. A text has an empty list of
  // attachments and reads as [], while a recording has no such list and reads as its type.
  const { data } = (await ben.send(`GET /v1/chat/conversations/${chat}/messages`)).body
  const messages = data as unknown as { type: string; attachments?: { file_name: string }[] }[]
  return messages
    .map(({ type, attachments }) => attachments?.map(({ file_name }) => file_name) ?? [type])
    .reverse()
}

it('shows an album at once and sends it as one message', async () => {
  const client = await start(browser())
  // Not awaited, so that the next check sees the album before the service has answered.
  const sending = sendFiles(client, ['a.png', 'b.png'])
  expect(shown(client)).toEqual([['sending', 'a.png', 'b.png']])
  expect(await sending).toBe(true)
  expect(shown(client)).toEqual([['sent', 'a.png', 'b.png']])
  expect(await arrived()).toEqual([['a.png', 'b.png']])
})

it.each([
  ['the full ring is seen for a moment after the answer', {}, 100],
  ['no ring comes back with the answer to a message that has come by event', { before: true, delay: 200 }],
])('%s', async (_, echo, progress?: number) => {
  const client = await start(browser())
  await trouble('echo', echo)
  await sendFiles(client, ['a.png'])
  // The second case gives no third value, so progress is undefined there and stands for no ring.
  expect(client.messages.uploadProgressOf(client.messages.list(chat)[0]!.id)).toBe(progress)
})

it('sends music as a file, and a voice note as one', async () => {
  const client = await start(browser())
  const song = picked('song.mp3', 'audio/mpeg')
  // The audio type of the song must not turn it into a voice note.
  await client.messages.sendMediaAttachments(chat, anna.id, 'Anna', [song])
  await client.messages.sendVoice(chat, anna.id, 'Anna', recording, 2, 'peaks')
  const { data } = (await ben.send(`GET /v1/chat/conversations/${chat}/messages`)).body
  // Newest first: the voice note was sent last. Its type has lost the codecs part that the
  // recording carries.
  expect(data).toMatchObject([
    { type: 'voice', duration_seconds: 2, mime_type: 'audio/ogg', has_media: true },
    { type: 'file', attachments: [{ type: 'file', file_name: 'song.mp3' }] },
  ])
})

it('plays a circle just sent from its recording', async () => {
  const letGo = vi.spyOn(URL, 'revokeObjectURL')
  const client = await start(browser())
  const localUrl = URL.createObjectURL(recording)
  await client.messages.sendVideoCircle(chat, anna.id, 'Anna', { blob: recording, localUrl, durationSec: 2 })
  const [circle] = client.messages.list(chat)
  expect(circle).toMatchObject({
    status: 'sent',
    attachments: [{ isVideoCircle: true, localVideoUrl: localUrl }],
  })
  // The message still points to this address after it was sent, so releasing it would leave the
  // circle with nothing to play.
  expect(letGo).not.toHaveBeenCalledWith(localUrl)
})

describe('a sender who thinks better of it', () => {
  it('takes back the files that they see, one after another', async () => {
    const client = await start(browser())
    // Slow uploads leave time to take back two files.
    await trouble('fault', { ...uploading, delay: 200 })
    const sending = sendFiles(client, ['a.png', 'b.png', 'c.png', 'd.png'])
    const [{ id }] = client.messages.list(chat) as [Message]
    // Unsent files are numbered -1 to -4 in the order picked, and the numbers do not shift when
    // one goes: with a.png taken back, -3 is still c.png, so b.png and d.png remain.
    await client.messages.cancelMediaAttachment(chat, id, -1)
    await client.messages.cancelMediaAttachment(chat, id, -3)
    expect(shown(client)).toEqual([['sending', 'b.png', 'd.png']])
    // The row of the chat counts along: four photos less two.
    expect(client.conversations.byId.get(chat)?.lastMessagePhotoCount).toBe(2)
    expect(await sending).toBe(true)
    expect(await arrived()).toEqual([['b.png', 'd.png']])
  })

  // The first number is the progress to wait for, the second how many uploaded files have to be
  // deleted at the service: none while the first upload is held up, both once the message is being
  // posted.
  it.each([
    ['is being uploaded', 0, 0],
    ['is being posted', 96, 2],
  ])('takes back a message that %s, and its files', async (_, progress, uploaded) => {
    const client = await start(browser())
    const { chatApi } = await import('@/core/session/http')
    const remove = vi.spyOn(chatApi, 'delete')
    // A progress of 0 is falsy and picks the slow upload, 96 picks the slow post.
    await trouble('fault', { ...(progress ? posting : uploading), delay: 500 })
    const sending = sendFiles(client, ['a.png', 'b.png'])
    const [{ id }] = client.messages.list(chat) as [Message]
    // Unknown progress counts as -1, so even the first case waits until there is a progress to
    // report.
    await vi.waitUntil(() => (client.messages.uploadProgressOf(id) ?? -1) >= progress, 5000)
    await client.messages.deleteMessage(chat, id)
    expect(await sending).toBe(false)
    // The post may already be under way when the message is deleted, so the chat is looked at
    // until it is empty.
    await vi.waitFor(async () => expect(await arrived()).toEqual([]))
    expect(shown(client)).toEqual([])
    await vi.waitFor(() => expect(remove).toHaveBeenCalledTimes(uploaded))
  })

  it('is not offered to take one back when the message that names it is on its way', async () => {
    const client = await start(browser())
    await trouble('fault', { ...posting, delay: 300 })
    const sending = sendFiles(client, ['a.png', 'b.png'])
    const unsent = () => client.messages.list(chat)[0]!
    expect(client.messages.canCancelAttachments(unsent())).toBe(true)
    // Turns false while the post is still unanswered: that request names both files, and taking
    // one back could no longer change it.
    await vi.waitUntil(() => !client.messages.canCancelAttachments(unsent()))
    // Has to do nothing now, as the same two files below show.
    await client.messages.cancelMediaAttachment(chat, unsent().id, -1)
    expect(shown(client)).toEqual([['sending', 'a.png', 'b.png']])
    await sending
    expect(shown(client)).toEqual([['sent', 'a.png', 'b.png']])
    expect(await arrived()).toEqual([['a.png', 'b.png']])
  })
})

it('sends pieces that were shown together one after another, without those deleted meanwhile', async () => {
  const client = await start(browser())
  // Fixed temporary ids let a later call find the message that an earlier one showed. They lie
  // below the largest safe integer, which is about 9.007e15.
  const ids = [1, 2, 3].map((number) => 8_000_000_000_000_000 + number)
  // Called twice for a piece: with deferSend it shows the message without sending it, with resume
  // it sends what was shown. Both calls pass the same tempId and clientMessageId.
  const step = (index: number, options: object) =>
    client.messages.sendMediaAttachments(
      chat,
      anna.id,
      'Anna',
      [picked(`${index}.png`)],
      '',
      null,
      undefined,
      { tempId: ids[index], clientMessageId: `piece ${index}`, ...options },
    )
  for (const index of ids.keys()) expect(await step(index, { deferSend: true })).toBe(true)
  expect(await arrived()).toEqual([])
  await client.messages.deleteMessage(chat, ids[1]!)
  const results = []
  for (const index of ids.keys()) results.push(await step(index, { resume: true }))
  // The deleted piece answers false and does not hold up the third.
  expect(results).toEqual([true, false, true])
  expect(await arrived()).toEqual([['0.png'], ['2.png']])
})

it('posts a photo after the text that was written before it', async () => {
  const client = await start(browser())
  // The post of the text takes 300 ms and the upload of the photo is not slowed, so the photo
  // would overtake the text if its own post did not wait.
  await trouble('fault', { ...posting, delay: 300 })
  const text = client.messages.sendText(chat, anna.id, 'Anna', 'Look:')
  await sendFiles(client, ['a.png'])
  await text
  expect(await arrived()).toEqual([[], ['a.png']])
})

describe('in a browser', () => {
  it.each([
    ['the service had the message', { ...posting, lose: true }],
    ['it was refused', { ...posting, status: 500 }],
    ['a file did not get through', { ...uploading, lose: true }],
  ])('a failed message can be sent again, and arrives once, when %s', async (_, fault) => {
    const client = await start(browser())
    // Without events the client cannot learn that the service has the message, so the send ends as
    // failed even where just the answer was lost.
    await trouble('echo', { copies: 0 })
    await trouble('fault', fault)
    expect(await sendFiles(client, ['a.png', 'b.png'])).toBe(false)
    expect(client.messages.sendError).toBe('send_failed')
    expect(shown(client)).toEqual([['failed', 'a.png', 'b.png']])
    const [failed] = client.messages.list(chat) as [Message]
    // In the first case the service has the message already, and the retry must not add a second.
    expect(await client.messages.retryMedia(chat, failed)).toBe(true)
    expect(await arrived()).toEqual([['a.png', 'b.png']])
    expect(shown(client)).toEqual([['sent', 'a.png', 'b.png']])
  })

  it('a message whose answer was lost is there once, as soon as the service tells of it', async () => {
    const client = await start(browser())
    // Here the event comes before the answer, so the loss of the answer no longer matters and the
    // send counts as done.
    await trouble('echo', { before: true })
    await trouble('fault', { ...posting, lose: true })
    expect(await sendFiles(client, ['a.png'])).toBe(true)
    expect(shown(client)).toEqual([['sent', 'a.png']])
  })

  it('a failed photo stays when another one is forwarded into the chat', async () => {
    const client = await start(browser())
    await sendFiles(client, ['old.png'])
    await trouble('fault', { ...uploading, status: 500 })
    await sendFiles(client, ['new.png'])
    // The list starts with the newest, so the second entry is old.png, the one to forward.
    const [, { id }] = client.messages.list(chat) as [Message, Message]
    const { forwardMessages } = await import('./repository/messages')
    await forwardMessages(chat, [id], chat)
    // The forwarded copy is a new message of the same sender, but must not take the place of the
    // failed one. It shows up some time after the call, hence the wait.
    await vi.waitFor(() =>
      expect(shown(client)).toEqual([
        ['sent', 'old.png'],
        ['failed', 'new.png'],
        ['sent', 'old.png'],
      ]),
    )
  })

  it('a failed sticker can be sent again, and arrives once', async () => {
    const client = await start(browser())
    // Uploaded past the client's store, since a sticker is sent by the id of media that the
    // service already has.
    const mediaId = (await anna.send('POST /v1/media/upload', formWith(picked('s.webp').file))).body.media_id
    await trouble('echo', { copies: 0 })
    await trouble('fault', { ...posting, lose: true })
    expect(await client.messages.sendSticker(chat, anna.id, 'Anna', { mediaId, emoji: '🐌' })).toBe(false)
    expect(await client.messages.retryMedia(chat, client.messages.list(chat)[0]!)).toBe(true)
    expect(await arrived()).toEqual([['sticker.webp']])
  })

  it('a failed voice note keeps its recording, until the page is gone', async () => {
    const device = browser()
    const before = await start(device)
    // Two failures, one for each note.
    await trouble('fault', { ...uploading, status: 500, times: 2 })
    const say = () => before.messages.sendVoice(chat, anna.id, 'Anna', recording, 2, 'peaks')
    await Promise.all([say(), say()])
    const [second, first] = before.messages.list(chat) as [Message, Message]
    // Sending the first note again must leave the recording of the second in place.
    expect(await before.messages.retryVoice(chat, anna.id, 'Anna', first)).toBe(true)
    expect(await arrived()).toEqual([['voice']])
    expect(before.messages.canSendAgain(second)).toBe(true)
    end(before)

    // The database survives the restart and with it the message, but this device keeps no files,
    // so the recording is gone.
    const after = await start(device)
    const lost = after.messages.message(second.id)!
    expect(after.messages.canSendAgain(lost)).toBe(false)
    expect(await after.messages.retryVoice(chat, anna.id, 'Anna', lost)).toBe(false)
    expect(after.messages.sendError).toBe('voice_retry_expired')
  })
})

describe('on a phone', () => {
  /** In the order in which they were sent */
  const outboxOf = async ({ sqlite }: Device) => {
    // Reads the table on the device itself, past the client. A row reads as its status and its
    // count of tries, such as "pending 1".
    const database = await sqlite.open(databaseNameFor(anna.id))
    const { values } = await database.query<{ status: string; retries: number }>(
      'SELECT status, retries FROM media_outbox ORDER BY created_at',
    )
    return values.map(({ status, retries }) => `${status} ${retries}`)
  }

  /** As if all attempts had failed */
  const giveUp = async ({ sqlite }: Device) => {
    const database = await sqlite.open(databaseNameFor(anna.id))
    // Five is the count at which the outbox stops trying by itself.
    await database.run('UPDATE media_outbox SET retries = 5')
  }

  // The outbox keeps its copies in a folder of its own, apart from the cache of received media.
  const unsentFiles = ({ files }: Device) =>
    [...(files?.files.keys() ?? [])].filter((path) => path.startsWith('messenger-outbox'))
  const setOnline = (onLine: boolean) => vi.stubGlobal('navigator', { onLine })

  it('what was sent without a connection outlives the app and goes out in order', async () => {
    const device = phone()
    const before = await start(device)
    await trouble('silent')
    // True means that the outbox has taken the files, not that they have arrived.
    expect(await sendFiles(before, ['a.png', 'b.png'])).toBe(true)
    await before.messages.sendVoice(chat, anna.id, 'Anna', recording, 2, 'peaks')
    expect(shown(before)).toEqual([
      ['sending', 'a.png', 'b.png'],
      ['sending', 'voice.ogg'],
    ])
    end(before)

    // Nobody signs in here: the client has to find what waits from what the device holds.
    const after = await begin(device)
    await after.start()
    await after.open(chat)
    const [voice, album] = after.messages.list(chat) as [Message, Message]
    expect(voice.attachments[0]?.localUrl).toMatch(/voice\.ogg$/)
    expect(album.attachments.map(({ localUrl }) => localUrl?.slice(-5))).toEqual(['0.png', '1.png'])
    // The network is still silent, and a look without hope of a connection must not use up the
    // tries.
    await after.messages.flushMediaOutboxQueue({ isHopeful: false })
    await trouble('silent', { on: false })
    // News of a network has to be enough to send what waits; the test does not flush again.
    after.changeNetwork(true)
    const sent = [
      ['sent', 'a.png', 'b.png'],
      ['sent', 'voice.webm'],
    ]
    await vi.waitFor(() => expect(shown(after)).toEqual(sent), 5000)
    expect(await arrived()).toEqual([['a.png', 'b.png'], ['voice']])
    // The files are gone, so nothing may show them any more.
    await vi.waitFor(() => expect(unsentFiles(device)).toEqual([]))
    const files = after.messages.list(chat).flatMap(({ attachments }) => attachments)
    expect(files.filter(({ localUrl }) => localUrl)).toEqual([])
    expect(await outboxOf(device)).toEqual([])
  })

  it('the page may go once the message itself is written down, too', async () => {
    const client = await start(phone())
    const { changeCache } = await import('@/messages/repository/cacheQueue')
    const { hasUnsavedMedia } = await import('@/messages/repository/mediaSend')
    await trouble('silent')
    let goOn = () => {}
    // Blocks the queue of cache writes until goOn is called. The message cannot be written down
    // meanwhile, so its media count as unsaved even after sendFiles has come back.
    void changeCache(() => new Promise<void>((resolve) => (goOn = resolve)))
    await sendFiles(client, ['a.png']) // an attempt waits until the outbox has it
    expect(hasUnsavedMedia()).toBe(true)
    goOn()
    await vi.waitFor(() => expect(hasUnsavedMedia()).toBe(false))
  })

  it('films tell how long they are, also when they go out after a restart', async () => {
    const device = phone()
    const before = await start(device)
    await trouble('silent')
    const film = { ...picked('film.mp4', 'video/mp4'), width: 16, height: 9, durationSeconds: 12.5 }
    await before.messages.sendMediaAttachments(chat, anna.id, 'Anna', [film])
    const circle = { blob: film.file, localUrl: film.previewUrl, durationSec: 7 }
    await before.messages.sendVideoCircle(chat, anna.id, 'Anna', circle)
    const lengths = ({ messages }: TestClient) =>
      messages.chronologicalList(chat).map(({ attachments }) => attachments[0]?.durationSeconds)
    expect(lengths(before)).toEqual([12.5, 7])
    end(before)
    await trouble('silent', { on: false })

    const after = await start(device)
    expect(lengths(after)).toEqual([12.5, 7])
    // Newest first: the circle was sent after the film. Its length stands on the message, the
    // film's on the attachment.
    const sent = [
      { type: 'video_circle', duration_seconds: 7 },
      { type: 'video', attachments: [{ width: 16, height: 9, duration_seconds: 12.5 }] },
    ]
    await vi.waitFor(async () =>
      expect((await ben.send(`GET /v1/chat/conversations/${chat}/messages`)).body.data).toMatchObject(sent),
    )
  })

  it('an upload that the end of the app cut off is made again', async () => {
    const device = phone()
    const before = await start(device)
    await trouble('fault', { ...uploading, delay: 500 })
    void sendFiles(before, ['a.png'])
    // The row says uploading before an answer is there, so the end of the app leaves it in that
    // state.
    await vi.waitFor(async () => expect(await outboxOf(device)).toEqual(['uploading 0']))
    // Five tries would normally mean that the outbox has given up, yet an upload that was cut off
    // has to go out once more.
    await giveUp(device) // and its sender had asked for one more
    end(before)
    await start(device)
    await vi.waitFor(async () => expect(await arrived()).toEqual([['a.png']]), 5000)
  })

  it('what the service refuses, or cannot take at the moment, holds up nothing else', async () => {
    const device = phone()
    const client = await start(device)
    // Uses up the first attempt of the three photos, so that they wait in the outbox when the
    // flush begins.
    await trouble('fault', { ...uploading, status: 503, times: 3 })
    for (const name of ['refused.png', 'later.png', 'fine.png']) await sendFiles(client, [name])
    // The two faults strike in the order in which they are set: refused.png meets the 413 and
    // fails at once, later.png meets the 503 and goes on waiting, and fine.png gets through.
    await trouble('fault', { ...uploading, status: 413 })
    await trouble('fault', { ...uploading, status: 503 })
    await client.messages.flushMediaOutboxQueue()
    expect(shown(client)).toEqual([
      ['failed', 'refused.png'],
      ['sending', 'later.png'],
      ['sent', 'fine.png'],
    ])
    // Without anybody or anything asking for it
    await vi.waitFor(async () => expect(await arrived()).toEqual([['fine.png'], ['later.png']]), 5000)
    // The row left over is that of refused.png, with one try for the 503 and one for the 413.
    expect(await outboxOf(device)).toEqual(['failed 2'])
  })

  it('the outbox gives up what never gets through, until its sender asks', async () => {
    const device = phone()
    const client = await start(device)
    setOnline(false)
    await trouble('silent')
    for (const name of ['a.png', 'b.png']) await sendFiles(client, [name])
    // A flush while offline costs no try, as the zeros below show.
    await client.messages.flushMediaOutboxQueue()
    setOnline(true)
    // A look at the app says nothing about the network.
    await client.messages.flushMediaOutboxQueue({ isHopeful: false })
    expect(await outboxOf(device)).toEqual(['pending 0', 'pending 0'])

    // Two flushes at the same time count as one attempt: both rows go to 1 and not to 2.
    await Promise.all([client.messages.flushMediaOutboxQueue(), client.messages.flushMediaOutboxQueue()])
    expect(await outboxOf(device)).toEqual(['pending 1', 'pending 1'])
    // Attempts two to five; the fifth failure turns pending into failed.
    for (const _ of [2, 3, 4, 5]) await client.messages.flushMediaOutboxQueue()
    expect(await outboxOf(device)).toEqual(['failed 5', 'failed 5'])
    expect(shown(client).map(([status]) => status)).toEqual(['failed', 'failed'])

    // Asked for by its sender it waits for the connection.
    setOnline(false)
    const [given] = client.messages.chronologicalList(chat) as [Message]
    // True even without a connection: this message waits again, while the other one stays given
    // up.
    expect(await client.messages.retryMedia(chat, given)).toBe(true)
    expect(shown(client).map(([status]) => status)).toEqual(['sending', 'failed'])
    setOnline(true)
    await trouble('silent', { on: false })
    await client.messages.flushMediaOutboxQueue()
    // The second photo stays behind, since its sender did not ask for it.
    expect(await arrived()).toEqual([['a.png']])
  })

  it('many photos sent on a network that leads nowhere all wait', async () => {
    const client = await start(phone())
    await trouble('silent')
    // Seven rounds are more than the five tries after which the outbox gives up, so if these
    // flushes counted, the first photos would show as failed.
    for (let count = 0; count < 7; count += 1) {
      await sendFiles(client, ['a.png'])
      await client.messages.flushMediaOutboxQueue({ isHopeful: false })
    }
    expect(new Set(shown(client).map(([status]) => status))).toEqual(new Set(['sending']))
  })

  it('what was given up leaves the phone once the service turns out to have it', async () => {
    const device = phone()
    const client = await start(device)
    // With no event and the answer lost, the client does not know that the service has the
    // message.
    await trouble('echo', { copies: 0 })
    await trouble('fault', { ...posting, lose: true })
    await sendFiles(client, ['a.png'])
    expect(await outboxOf(device)).toEqual(['pending 0'])
    await giveUp(device)
    // Reads the chat anew and so finds the message at the service. The outbox then has to drop its
    // copy, although the tries are used up and it would not send it again.
    await client.messages.loadThread(chat, anna.id, { forceSync: true })
    // What the sync found has to be in the database before the outbox is looked through.
    await client.cacheWritten()
    await client.messages.flushMediaOutboxQueue()
    await vi.waitFor(() => expect(unsentFiles(device)).toEqual([]))
    expect(shown(client)).toEqual([['sent', 'a.png']])
  })

  it('files taken back while they wait are not sent', async () => {
    const device = phone()
    const client = await start(device)
    setOnline(false)
    await trouble('silent')
    await sendFiles(client, ['a.png', 'b.png', 'c.png'])
    await sendFiles(client, ['d.png'])
    // Newest first, so the single photo comes before the album.
    const [single, album] = client.messages.list(chat) as [Message, Message]
    await client.messages.cancelMediaAttachment(chat, album.id, -2)
    // Takes back the one file of the message, and the message goes with it: d.png is not among the
    // arrivals.
    await client.messages.cancelMediaAttachment(chat, single.id, -1)
    end(client)
    setOnline(true)
    await trouble('silent', { on: false })
    await start(device)
    await vi.waitFor(async () => expect(await arrived()).toEqual([['a.png', 'c.png']]), 5000)
  })

  it('a file taken back while the phone reads the message from its outbox is not sent', async () => {
    const device = phone()
    const before = await start(device)
    setOnline(false)
    await trouble('silent')
    await sendFiles(before, ['a.png', 'b.png', 'c.png'])
    end(before)
    setOnline(true)
    await trouble('silent', { on: false })

    // Fetched before the spy replaces it, or the slow read would call itself.
    const { read } = device.files
    const reading = vi.spyOn(device.files, 'read').mockImplementation(async (path) => {
      await new Promise((resolve) => setTimeout(resolve, 100))
      return read(path)
    })
    const after = await begin(device)
    await after.start()
    const unsent = () => after.messages.list(chat)[0]
    // The third read has begun and takes 100 ms, so b.png is taken back after its reading has
    // started and before the message is sent.
    await vi.waitUntil(() => reading.mock.calls.length === 3 && unsent())
    await after.messages.cancelMediaAttachment(chat, unsent()!.id, -2)
    await vi.waitFor(() => expect(shown(after)).toEqual([['sent', 'a.png', 'c.png']]), 5000)
    expect(await arrived()).toEqual([['a.png', 'c.png']])
  })

  it('single files are not to be taken back from a message that the service may have', async () => {
    const client = await start(phone())
    await trouble('echo', { copies: 0 })
    await trouble('fault', { ...posting, lose: true, times: 2 })
    await sendFiles(client, ['a.png', 'b.png'])
    const unsent = client.messages.list(chat)[0]!
    // The message still reads as sending, but with the answer lost the service may hold both
    // files, so a single one can no longer be taken back.
    expect(unsent.status).toBe('sending')
    expect(client.messages.canCancelAttachments(unsent)).toBe(false)
  })

  it('what waits in a chat goes with the chat', async () => {
    const device = phone()
    const client = await start(device)
    setOnline(false)
    await trouble('silent')
    await sendFiles(client, ['a.png'])
    // The chat goes from this device, and the waiting row and its file have to follow, or the
    // photo could still be sent to a chat that was removed.
    await client.conversations.removeLocalConversation(chat)
    await vi.waitFor(async () => expect(await outboxOf(device)).toEqual([]))
    expect(unsentFiles(device)).toEqual([])
  })

  it('media and voice notes go out without a database too', async () => {
    // This phone can keep files but opens no database, so there is no outbox to wait in and the
    // media have to go out directly.
    const sqlite = { ...memorySqlite(), open: () => Promise.reject(new Error('disk full')) }
    vi.spyOn(console, 'warn').mockReturnValue()
    const client = await start({ sqlite, files: memoryFiles() })
    expect(await sendFiles(client, ['a.png'])).toBe(true)
    expect(await client.messages.sendVoice(chat, anna.id, 'Anna', recording, 2, 'peaks')).toBe(true)
    expect(await arrived()).toEqual([['a.png'], ['voice']])
  })

  it('the next user sends no photo that waited behind a text', async () => {
    const client = await start(phone())
    // The slow text holds back the post of the photo, which leaves time to sign out in between.
    await trouble('fault', { ...posting, delay: 500 })
    void client.messages.sendText(chat, anna.id, 'Anna', 'Look:')
    const sending = sendFiles(client, ['a.png'])
    const { id } = client.messages.list(chat)[0]!
    await vi.waitUntil(() => client.messages.uploadProgressOf(id) === 88, 5000)
    await client.signOut()
    expect(await sending).toBe(false)
    // The empty list is the text. The photo must not follow it, even when the wait for the text is
    // over.
    await vi.waitFor(async () => expect(await arrived()).toEqual([[]]))
  })

  it.each(['is copied', 'goes up'])('nothing of a file that %s reaches the next user', async (moment) => {
    const device = phone()
    const client = await start(device)
    await trouble('fault', { ...uploading, delay: 200, status: 500 })
    // Kept from before the spy, which calls it after its delay.
    const { write } = device.files
    if (moment === 'is copied')
      vi.spyOn(device.files, 'write').mockImplementation(async (path, content) => {
        await new Promise((resolve) => setTimeout(resolve, 150))
        await write(path, content)
      })
    const sending = sendFiles(client, ['a.png'])
    // After 100 ms the copy, which is held up for 150, or the upload, which is held up for 200, is
    // still under way.
    await new Promise((resolve) => setTimeout(resolve, 100))
    await client.signOut()
    expect(await sending).toBe(false)
    expect(shown(client)).toEqual([])
    // The failure belongs to the user who has left, so the next one is told nothing of it.
    expect(client.messages.sendError).toBeNull()
    // This makes about 200 ms in all. A copy held up for 150 has then been written after the
    // sign-out began, and has to be gone again.
    await new Promise((resolve) => setTimeout(resolve, 100))
    expect(unsentFiles(device)).toEqual([])
  })
})
