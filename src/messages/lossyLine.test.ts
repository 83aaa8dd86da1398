// @vitest-environment node
// Two people write, send photos, edit, delete and react at random, and start their apps anew, while the line between them
// and the service loses, delays and repeats.
import { expect, it, onTestFinished, vi } from 'vitest'
import { send, service, signIn, startService, type Client, type Content } from '../../service/testing'
import { memoryFiles } from '@/core/platform/memoryFiles'
import { memorySqlite } from '@/data/sqlite/memory'
import { openClient, type TestClient } from '@/runtime/testClient'

startService()

/** The same numbers from 0 to 1 for the same seed. */
function numbersFrom(seed: number): () => number {
  let state = seed
  return () => {
    // The product stays below 2 ** 53, so the state remains a whole number without rounding. Seed
    // 1 gives the state 1015568748 and the number 0.236.
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32
    return state / 2 ** 32
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

async function join(nickname: string) {
  const person = await signIn(nickname)
  const sqlite = memorySqlite()
  const files = memoryFiles()
  let client: TestClient | null = null
  return {
    person,
    nickname,
    /** Nothing while the app starts */
    client: () => client,
    // Until the new client has opened the chat, client is null and the steps of the test pass this
    // person over. The old client ends first, because the new one works on the same database and
    // files, as after a restart of the app.
    async start(chat: number) {
      const last = client
      client = null
      last?.end()
      const next = await openClient(service.address, person, sqlite, files)
      onTestFinished(next.end)
      await next.signIn()
      await next.open(chat)
      client = next
    },
  }
}

interface Line {
  id: number
  body?: string
  content?: string | null
  attachments: { fileName?: string; file_name?: string }[]
  reactions: { emoji: string; count: number }[]
}
/**
 * Brings both sides to the same text: a client's message has content and fileName, the service's
 * has body and file_name. Reactions are sorted, so a different order does not count as a
 * difference.
 */
const lineOf = ({ id, body, content, attachments, reactions }: Line) =>
  [
    ...[id, body ?? content],
    ...attachments.map(({ fileName, file_name: name }) => fileName ?? name),
    ...reactions.map(({ emoji, count }) => emoji + count).sort(),
  ].join(' ')

async function linesOfService(person: Client, chat: number): Promise<string[]> {
  // One page must hold the whole chat: 60 old messages and at most one new one in each of 180
  // steps make 240.
  const { data } = (await person.send(`GET /v1/chat/conversations/${chat}/messages?limit=300`)).body
  return data.map((message) => lineOf(message as Content & Line))
}

it.each([1, 2, 3])(
  'ends with the same messages on both sides, each once (%i)',
  { timeout: 60_000 },
  async (seed) => {
    for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
    await send('POST /test/reset')
    const random = numbersFrom(seed)
    // An empty list gives undefined despite the type, so editing and deleting check for a message
    // first.
    const oneOf = <T>(items: readonly T[]): T => items[Math.floor(random() * items.length)]!
    const people = [await join('anna'), await join('ben')]
    const [anna, ben] = people.map(({ person }) => person) as [Client, Client]
    const chat = await anna.chatWith(ben)
    for (const { person } of people) await person.send(`POST /v1/chat/conversations/${chat}/clear`)
    // More than a page: a chat that has less is always read anew.
    for (let count = 1; count <= 60; count += 1)
      await ben.send(`POST /v1/chat/conversations/${chat}/messages`, { body: `old${count}` })
    for (const { start } of people) await start(chat)

    let written = 0
    // The counter is shared by both people and by texts and albums, so a number that turns up
    // twice at the end means a message that is there twice.
    const write = ({ id, messages }: TestClient) => messages.sendText(chat, id, '', `${(written += 1)}`)
    function sendPhotos({ id, messages }: TestClient) {
      const files = ['a.png', 'b.png'].map((name) => new File([name], name, { type: 'image/png' }))
      const picked = files.map((file) => ({ file, previewUrl: '' }))
      return messages.sendMediaAttachments(chat, id, '', picked, `${(written += 1)}`)
    }
    const ownMessage = ({ id, messages }: TestClient) =>
      oneOf(messages.list(chat).filter(({ senderId }) => senderId === id))
    // Repeated entries are weights: of nine actions four write a text and two send photos, one
    // edits, one deletes and one reacts.
    const actions = [
      ...[write, write, write, write, sendPhotos, sendPhotos],
      (client: TestClient) => {
        const message = ownMessage(client)
        return message && client.messages.editText(chat, message.id, `${message.content} edited`)
      },
      (client: TestClient) => {
        const message = ownMessage(client)
        return message && client.messages.deleteMessage(chat, message.id, 'for_everyone')
      },
      ({ id, messages }: TestClient) =>
        messages.toggleReaction(chat, oneOf(messages.list(chat)).id, oneOf(['a', 'b']), id),
    ]
    // These are functions so that delays and statuses are drawn when a trouble is chosen, not once
    // for the whole test.
    const troubles = [
      () => send('POST /test/fault', { path: '/messages', lose: true }),
      () => send('POST /test/fault', { path: '/messages', status: 500 }),
      () => send('POST /test/fault', { path: '/messages', delay: random() * 300 }),
      () => send('POST /test/fault', { path: '/upload', lose: true }),
      () => send('POST /test/fault', { path: '/upload', status: oneOf([413, 503]) }),
      () => send('POST /test/echo', { before: random() < 0.5, delay: random() * 200, copies: 2 }),
      () => send('POST /test/close-sockets', { user: oneOf(people).nickname }),
    ]
    // Actions and restarts are collected here without being awaited, so that they overlap with one
    // another and with the troubles.
    const underWay: Promise<unknown>[] = []
    for (let step = 0; step < 180; step += 1) {
      const one = oneOf(people)
      const client = one.client()
      if (random() < 0.15) await oneOf(troubles)()
      else if (client && random() < 0.01) underWay.push(one.start(chat))
      else if (client) underWay.push(Promise.resolve(oneOf(actions)(client)).catch(() => {}))
      await pause(random() * 20)
    }
    // Restarts must have finished, or client() could still be null below.
    await Promise.all(underWay)

    const clients = people.map(({ client }) => client()!)
    // Sends what still waits, tries failed messages again and loads older pages, so that whole
    // chats can be compared. The bound of ten pages ends the loop even if the chat goes on
    // reporting more.
    async function tidyUp({ id, messages }: TestClient) {
      await messages.flushMediaOutboxQueue()
      for (const message of messages.list(chat))
        if (message.status === 'failed')
          await (message.type === 'text'
            ? messages.retryText(chat, id, '', message)
            : messages.retryMedia(chat, message))
      for (let pages = 0; pages < 10 && messages.hasMore.get(chat); pages += 1)
        await messages.loadOlder(chat, id)
    }
    const linesOf = ({ messages }: TestClient) => messages.list(chat).map(lineOf)
    // Late events and retries can still change a list, so tidying and comparing are repeated until
    // both clients agree with the service.
    await vi.waitFor(
      async () => {
        await Promise.all(clients.map(tidyUp))
        const kept = await linesOfService(anna, chat)
        for (const client of clients) expect(linesOf(client)).toEqual(kept)
        // The second word is the number of the message, and an edit leaves it in place: "17
        // edited" still yields 17. Two copies would have different ids but the same number.
        const numbers = kept.map((line) => line.split(' ')[1])
        expect(new Set(numbers).size).toBe(numbers.length)
      },
      { timeout: 15_000, interval: 200 },
    )

    const kept = await linesOfService(anna, chat)
    for (const { client, start } of people) {
      // Without this the restart could end the client before its latest changes are in the
      // database.
      await client()?.cacheWritten()
      await start(chat)
      const shown = linesOf(client()!)
      // A restarted client need not have loaded the older pages, so what it shows is compared with
      // as many of the newest lines.
      expect(shown).toEqual(kept.slice(0, shown.length))
    }
  },
)
