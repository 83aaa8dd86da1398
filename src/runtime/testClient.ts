// For tests: the messenger of one person as the session runs it, without its screens, talking to a running service. Each is
// a set of modules of its own, so that several people can be here at once, and one can start anew on the same database.
import type * as Pinia from 'pinia'
import { vi } from 'vitest'
import { ref } from 'vue'
import { WebSocket } from 'ws'
import type { ConnectivityState } from '@/core/connectivity'
import type { FileStore } from '@/core/platform/fileStore'
import type { SqliteBinding } from '@/data/sqlite/binding'
import './messenger' // read from the disk before any test's time begins: each client only runs it anew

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

/**
 * Nobody is signed in yet. One opens after another: the modules of two clients must not mix. With a folder for files it
 * behaves like a phone.
 */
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
  const network: ((isOnline: boolean) => void)[] = []
  vi.doMock('@/core/platform/network', async (original) => ({
    ...(await original<object>()),
    onNetworkChange: (listener: (isOnline: boolean) => void) => network.push(listener),
  }))
  const connectivityState = ref<ConnectivityState>('ok')
  vi.doMock('@/core/connectivity', () => ({ connectivityState }))
  const looks: (() => void)[] = []
  vi.doMock('@/core/platform/lifecycle', () => ({
    onLookAgain: (listener: () => void) => looks.push(listener),
  }))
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
  const { settings } = await import('@/core/settings')
  settings.chatApiBase = settings.authApiBase = `${address}/api`
  settings.realtimeSocketBase = address.replace('http', 'ws')

  const { setAppForegroundFlag } = await import('@/core/foreground')
  const { provideDeviceFiles } = await import('@/core/platform/files')
  const { beginUserSession, endUserSession } = await import('@/core/session/generation')
  const { unbindDatabase, useSqlite } = await import('@/data/database')
  const { messengerRealtime } = await import('@/data/realtime/client')
  const { useConversationsStore } = await import('@/messages/conversationsStore')
  const { useMessagesStore } = await import('@/messages/messagesStore')
  const { cacheWritten } = await import('@/messages/repository/cacheQueue')
  const { messenger } = await import('./messenger')
  const { useMessengerRuntimeStore } = await import('./runtime')
  const runtime = useMessengerRuntimeStore()
  const messages = useMessagesStore()
  const conversations = useConversationsStore()
  provideDeviceFiles(files)
  useSqlite(sqlite)
  beginUserSession(id)

  const client = {
    id,
    runtime,
    messages,
    conversations,
    messenger,
    realtime: messengerRealtime,
    cacheWritten,
    setInForeground: setAppForegroundFlag,
    changeNetwork: (isOnline: boolean) => network.forEach((listener) => listener(isOnline)),
    findOut: (state: ConnectivityState) => void (connectivityState.value = state),
    wakeUp: () => looks.forEach((listener) => listener()),

    /** Completes when the chats of this device can be read; the connection may still be on its way. */
    async start() {
      messenger.bindNetwork()
      await messenger.init(id)
    },
    connected: () => vi.waitUntil(() => runtime.isWsConnected, { timeout: 10_000 }),
    async signIn() {
      await client.start()
      await client.connected()
      await conversations.load()
    },
    async signOut() {
      endUserSession()
      await messenger.dispose()
    },
    open(conversationId: number) {
      messages.setActiveConversation(conversationId)
      return messages.loadThread(conversationId, id)
    },
    texts: (conversationId: number) =>
      messages.chronologicalList(conversationId).map(({ content }) => content),

    /** The app is killed: what it was about to write is lost, what it was sending may still arrive. */
    end() {
      messengerRealtime.disconnect()
      runtime.isReady = false // or it would go on answering other windows
      endUserSession()
      unbindDatabase()
      provideDeviceFiles(null) // what lies in its folder is for the next one
    },
  }
  return client
}
