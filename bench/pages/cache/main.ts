// The client's local database without the client: fills it with everything the service has, and times it.
import { getDatabase, initDatabase } from '@/data/database'
import { listCachedConversations } from '@/data/messageDao/conversations'
import {
  getLatestCachedMessages,
  upsertCachedMessage,
  upsertCachedMessages,
} from '@/data/messageDao/messages'
import type { Message } from '@/data/types'
import { mapWireMessageList } from '@/messages/repository/messages'

const userId = localStorage.getItem('auth_user_id')!
const pageSize = 2000

async function timed<T>(job: () => Promise<T>): Promise<{ ms: number; result: T }> {
  const start = performance.now()
  const result = await job()
  return { ms: performance.now() - start, result }
}

async function fetchPage(conversationId: number, before?: number): Promise<Message[]> {
  const query = new URLSearchParams({ limit: `${pageSize}`, ...(before && { before_id: `${before}` }) })
  const answer = await fetch(`/api/v1/chat/conversations/${conversationId}/messages?${query}`, {
    headers: { Authorization: `Bearer ${localStorage.getItem('auth_token')}` },
  })
  return mapWireMessageList((await answer.json()).data, userId)
}

const cache = {
  open: async () => (await timed(() => initDatabase(userId))).ms,

  /** Answers how many messages there are now, and which chat has most of them. */
  async fill() {
    const counts = new Map<number, number>()
    for (const { id } of await listCachedConversations()) {
      let page: Message[] = []
      do {
        page = await fetchPage(id, page.at(-1)?.id)
        await upsertCachedMessages(page)
        counts.set(id, (counts.get(id) ?? 0) + page.length)
      } while (page.length === pageSize)
    }
    await (await getDatabase()).execute('PRAGMA wal_checkpoint(TRUNCATE)')
    const most = Math.max(...counts.values())
    return {
      count: [...counts.values()].reduce((sum, count) => sum + count, 0),
      longest: [...counts].find(([, count]) => count === most)?.[0],
    }
  },

  /** The newest 50 messages of a chat, with the number of queries it took */
  async read(conversationId: number) {
    const database = await getDatabase()
    const { query } = database
    let queries = 0
    database.query = <Row extends object>(...call: Parameters<typeof query>) => {
      queries += 1
      return query<Row>(...call)
    }
    const { ms, result } = await timed(() => getLatestCachedMessages(conversationId, 50))
    database.query = query
    return { ms, queries, count: result.length }
  },

  /** Writes one message after another. Answers how long each took, and the longest task of the page meanwhile. */
  async write(conversationId: number, times: number) {
    const tasks: number[] = []
    const observer = new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map(({ duration }) => duration)),
    )
    observer.observe({ type: 'longtask' })
    const [message] = await getLatestCachedMessages(conversationId, 1)
    const writes: number[] = []
    for (let count = 0; count < times; count += 1) {
      writes.push((await timed(() => upsertCachedMessage({ ...message!, transcript: `${count}` }))).ms)
    }
    await new Promise((resolve) => setTimeout(resolve, 1000)) // what was put off until things are quiet
    observer.disconnect()
    return { writes, longestTask: Math.max(0, ...tasks) }
  },
}

Object.assign(globalThis, { cache })
