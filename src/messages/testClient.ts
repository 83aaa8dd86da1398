// For tests: the whole client of one person, without its screens, talking to a running service. Each is a set of modules
// of its own, so that several people can be here at once, and one can start anew on the same database.
import type * as Pinia from 'pinia'
import { vi } from 'vitest'
import { WebSocket } from 'ws'
import type { FileStore } from '@/core/platform/fileStore'
import type { SqliteBinding } from '@/data/sqlite/binding'

/** As in a browser, a socket that does not open is no uncaught error. */
class QuietWebSocket extends WebSocket {
  constructor(address: string) {
    super(address)
    this.on('error', () => {})
  }
}

interface Person {
  id: string
  token: string
}

let opening: Promise<unknown> = Promise.resolve()

/** One after another: the modules of two clients must not mix. With a folder for files it behaves like a phone. */
export function openClient(
  address: string,
  person: Person,
  sqlite: SqliteBinding,
  files: FileStore | null = null,
): Promise<TestClient> {
  const client = opening.then(() => loadClient(address, person, sqlite, files))
  opening = client.catch(() => {})
  return client
}

export type TestClient = Awaited<ReturnType<typeof loadClient>>

async function loadClient(
  address: string,
  { id, token }: Person,
  sqlite: SqliteBinding,
  files: FileStore | null,
) {
  vi.resetModules()
  vi.stubGlobal('WebSocket', QuietWebSocket)
  vi.doMock('@/core/session/tokenStore', async (original) => ({
    ...(await original<object>()),
    getAccessToken: async () => token,
  }))
  const { settings } = await import('@/core/settings')
  settings.chatApiBase = settings.authApiBase = `${address}/api`
  settings.realtimeSocketBase = address.replace('http', 'ws')

  // There is one pinia in a process, and it knows one active set of stores.
  vi.doMock('pinia', async (original) => {
    const pinia = await original<typeof Pinia>()
    const stores = pinia.createPinia()
    const defineStore = (name: string, setup: () => object) => {
      const use = pinia.defineStore(name, setup)
      return () => use(stores)
    }
    return { ...pinia, defineStore }
  })
  const { setAppForegroundFlag } = await import('@/core/foreground')
  const { provideDeviceFiles } = await import('@/core/platform/files')
  const { beginUserSession, endUserSession } = await import('@/core/session/generation')
  const { resetUserData } = await import('@/core/userDataReset')
  const { closeDatabase, initDatabase, useSqlite } = await import('@/data/database')
  const { failInterruptedSends } = await import('@/data/messageDao/messages')
  const { messengerRealtime } = await import('@/data/realtime/client')
  const { routeEvent } = await import('@/runtime/events')
  const { useConversationsStore } = await import('./conversationsStore')
  const { useMessagesStore } = await import('./messagesStore')
  const { cacheWritten } = await import('./repository/cacheQueue')
  const messages = useMessagesStore()
  const conversations = useConversationsStore()

  provideDeviceFiles(files)
  beginUserSession(id)
  useSqlite(sqlite)
  await initDatabase(id)
  await failInterruptedSends()
  messengerRealtime.subscribe((event) => void routeEvent(event, id))
  let openings = 0
  messengerRealtime.onConnectionOpen(() => {
    void conversations.refresh()
    const open = messages.activeConversationId
    if (openings++ && open !== null && !messages.isDetachedFromLatest(open))
      void messages.loadThread(open, id, { forceSync: true })
  })

  async function leave(): Promise<void> {
    endUserSession()
    await resetUserData()
  }

  return {
    id,
    messages,
    conversations,
    setInForeground: setAppForegroundFlag,
    connect: async () => {
      await messengerRealtime.connect(id)
      await vi.waitUntil(() => openings > 0, { timeout: 10_000 })
    },
    open: (conversationId: number) => {
      messages.setActiveConversation(conversationId)
      return messages.loadThread(conversationId, id)
    },
    texts: (conversationId: number) =>
      messages.chronologicalList(conversationId).map(({ content }) => content),
    cacheWritten,
    signOut: leave,
    /** The app is killed: what it was about to write is lost, what it was sending may still arrive. */
    async stop() {
      provideDeviceFiles(null) // what lies in its folder is for the next one
      messengerRealtime.disconnect()
      await leave()
      await closeDatabase()
    },
  }
}
