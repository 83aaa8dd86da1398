// Starts the client as the app of a phone: the page finds Capacitor's native side, and this file answers for it.
//
//   const phone = new Phone('android')
//   const anna = await Talker.signsIn('anna', world, { phone })
//   await phone.pressesBack()
//   await phone.joins('cellular')                              another network, or "none"
//   phone.sees('parlivo://join?code=...')                      a code before its camera
//   await phone.tells('NativeVoice.ended')                     an event of a plugin, once the client listens for it
//   phone.answers('NativeVoiceRecorder', {                     a plugin that only some journeys need, or other answers
//     start: () => {},                                         of one below; name all its methods before the start
//     stop: () => ({ filePath: phone.keeps('note.m4a', bytes) }),
//   })
//
// What a plugin is asked arrives as the one argument of its method. One that throws refuses; a `code` goes along. Plugins
// without answers are missing, as in an app built without them. Preferences, files and databases outlive a reload.
import { extname } from 'node:path'
import type { BrowserContext } from 'playwright-core'
import { memorySqlite } from '../src/data/sqlite/memory'
import type { BatchEntry, DatabaseConnection, SqlValue } from '../src/data/sqlite/binding'

type Answer = (asked: never) => unknown
type Answers = Record<string, Answer>

const nothing = () => {}
const fileAddress = '/_capacitor_file_/'
/** By the ending, as a phone tells it. */
const fileTypes: Record<string, string> = {
  jpg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
  svg: 'image/svg+xml',
  mp4: 'video/mp4',
  webm: 'video/webm',
  m4a: 'audio/mp4',
}

const refusal = (message: string, code: string) => Object.assign(new Error(message), { code })

function preferences(values: Map<string, string>): Answers {
  return {
    get: ({ key }: { key: string }) => ({ value: values.get(key) ?? null }),
    set: ({ key, value }: { key: string; value: string }) => void values.set(key, value),
    remove: ({ key }: { key: string }) => void values.delete(key),
  }
}

function filesystem(files: Map<string, Buffer>): Answers {
  interface Place {
    path: string
    data: string
  }
  const below = (path: string) => [...files.keys()].filter((name) => name.startsWith(`${path}/`))
  const write = (path: string, before: Buffer, data: string) => {
    files.set(path, Buffer.concat([before, Buffer.from(data, 'base64')]))
    return { uri: `file:///${path}` }
  }
  return {
    writeFile: ({ path, data }: Place) => write(path, Buffer.alloc(0), data),
    appendFile: ({ path, data }: Place) => void write(path, files.get(path) ?? Buffer.alloc(0), data),
    stat({ path }: Place) {
      const file = files.get(path)
      if (!file && !below(path).length) throw new Error('File does not exist.')
      return { type: file ? 'file' : 'directory', size: file?.length ?? 0, uri: `file:///${path}` }
    },
    deleteFile({ path }: Place) {
      if (!files.delete(path)) throw new Error('File does not exist.')
    },
    rmdir: ({ path }: Place) => below(path).forEach((name) => files.delete(name)),
  }
}

/** Keeps its connections over a reload of the page, and then forgets them when the page asks what is still there. */
function sqlite(platform: string): Answers {
  const engine = memorySqlite()
  const known = new Map<string, DatabaseConnection | null>()
  interface Named {
    database: string
  }
  const opened = (name: string): DatabaseConnection => {
    const connection = known.get(name)
    if (!connection) throw new Error(`Database ${name} is not opened`)
    return connection
  }
  const changes = { changes: { changes: 0 } }
  return {
    checkConnectionsConsistency({ dbNames }: { dbNames: string[] }) {
      const result =
        dbNames.length > 0 && dbNames.length === known.size && dbNames.every((name) => known.has(name))
      if (!result) known.clear()
      return { result }
    },
    createConnection({ database }: Named) {
      if (known.has(database)) throw new Error(`Connection ${database} already exists`)
      known.set(database, null)
    },
    closeConnection: ({ database }: Named) => void known.delete(database),
    isDatabase: async ({ database }: Named) => ({ result: await engine.exists(database) }),
    isDBOpen: ({ database }: Named) => ({ result: Boolean(known.get(database)) }),
    open: async ({ database }: Named) => void known.set(database, await engine.open(database)),
    close: ({ database }: Named) => void known.set(database, null),
    deleteDatabase({ database }: Named) {
      if (!known.has(database)) throw new Error(`No available connection for database ${database}`)
      known.set(database, null)
      return engine.delete(database)
    },
    async getDatabaseList() {
      const values = (await engine.names()).map((name) => `${name}SQLite.db`)
      if (!values.length && platform === 'android') throw new Error('No databases available ')
      return { values }
    },
    async query({ database, statement, values }: Named & { statement: string; values: SqlValue[] }) {
      const rows = (await opened(database).query(statement, values)).values
      const columns = platform === 'ios' && rows[0] ? [{ ios_columns: Object.keys(rows[0]) }] : []
      return { values: [...columns, ...rows] }
    },
    async run({ database, statement, values }: Named & { statement: string; values: SqlValue[] }) {
      await opened(database).run(statement, values)
      return changes
    },
    async execute({ database, statements }: Named & { statements: string }) {
      await opened(database).execute(statements)
      return changes
    },
    async executeSet({ database, set, transaction }: Named & { set: BatchEntry[]; transaction: boolean }) {
      await opened(database).runBatch(set, transaction)
      return changes
    },
  }
}

export class Phone {
  private readonly files = new Map<string, Buffer>()
  private readonly values = new Map<string, string>()
  private network: object
  private code: string | null = null
  private readonly plugins: Record<string, Answers>
  private context!: BrowserContext

  constructor(private readonly platform: 'android' | 'ios') {
    this.network = this.networkOf('wifi')
    this.plugins = {
      App: {
        getState: () => ({ isActive: true }),
        // Newer than the release notes of the local service, which would cover the first screen
        getInfo: () => ({ version: '1.0.1', build: '2' }),
        exitApp: nothing,
      },
      CapacitorBarcodeScanner: {
        scanBarcode: (asked: object) => {
          const needed = ['hint', 'scanInstructions', 'scanButton', 'cameraDirection', 'scanOrientation']
          if (platform === 'ios' && needed.some((option) => !(option in asked)))
            throw refusal('Scanning parameters are invalid.', 'OS-PLUG-BARC-0008')
          if (this.code === null) throw refusal('The process was cancelled.', 'OS-PLUG-BARC-0006')
          return { ScanResult: this.code, format: 0 }
        },
      },
      CapacitorSQLite: sqlite(platform),
      Device: {
        getId: () => ({ identifier: 'a-phone' }),
        getInfo: () => ({ manufacturer: 'Parlivo', model: 'Phone' }),
      },
      Filesystem: filesystem(this.files),
      Haptics: { impact: nothing, vibrate: nothing },
      Keyboard: { hide: nothing, setScroll: nothing, setAccessoryBarVisible: nothing },
      Network: { getStatus: () => this.network },
      Preferences: preferences(this.values),
      PushNotifications: {
        requestPermissions: () => ({ receive: 'granted' }),
        // The journey may be over before the page listens.
        register: () =>
          void this.tells('PushNotifications.registration', { value: 'a-token' }).catch(nothing),
        removeAllDeliveredNotifications: nothing,
      },
      SplashScreen: { hide: nothing },
      SystemBars: { setStyle: nothing },
    }
    if (platform === 'android')
      this.plugins.NotificationState = {
        clearAllNotifications: nothing,
        clearConversationNotifications: nothing,
        setActiveConversation: nothing,
        setAppInForeground: nothing,
        consumePendingOpenConversation: () => ({ conversationId: null }),
      }
  }

  answers(plugin: string, answers: Answers) {
    this.plugins[plugin] = { ...this.plugins[plugin], ...answers }
  }

  /** Puts values among the app's preferences. */
  remembers(values: Record<string, string>) {
    for (const [key, value] of Object.entries(values)) this.values.set(key, value)
  }

  /** Puts a file on the phone and answers its path, as the native side of a recorder does. */
  keeps(path: string, content: Buffer): string {
    this.files.set(path, content)
    return `file:///${path}`
  }

  /** Android checks the internet with a service of its own, which the local one is not. */
  private readonly networkOf = (connectionType: string) => ({
    connected: this.platform === 'ios' && connectionType !== 'none',
    connectionType,
  })

  async joins(network: 'wifi' | 'cellular' | 'none') {
    this.network = this.networkOf(network)
    await this.tells('Network.networkStatusChange', this.network)
  }

  /** Whoever scans while there is no code has to back out. */
  sees(code: string) {
    this.code = code
  }

  /** Makes every page of the context, from its next start, the page of this phone's app. */
  async runs(context: BrowserContext) {
    this.context = context
    await context.exposeFunction('askPhone', async (plugin: string, method: string, asked: unknown) => {
      try {
        return { answer: await this.plugins[plugin]![method]!(asked as never) }
      } catch (error) {
        const { message, code } = error as Error & { code?: string }
        return { refusal: { message, code } }
      }
    })
    await context.route(`**${fileAddress}**`, (route) => {
      const path = decodeURIComponent(new URL(route.request().url()).pathname.slice(fileAddress.length))
      const body = this.files.get(path)
      return route.fulfill(body ? { body, contentType: fileTypes[extname(path).slice(1)] } : { status: 404 })
    })
    const methods = Object.entries(this.plugins).map(
      ([name, answers]) => [name, Object.keys(answers)] as const,
    )
    await context.addInitScript(playBridge, { platform: this.platform, methods, fileAddress })
  }

  private readonly page = () => this.context.pages().at(-1)!

  /** An event such as "App.appStateChange". It waits for the client to listen, as notifications wait for the app. */
  async tells(event: string, data: object = {}) {
    const told = ([name, content]: readonly [string, object]) =>
      (window as unknown as PhonePage).hearPhone(name, content)
    await this.page().waitForFunction(told, [event, data] as const)
  }

  /** Android's Back button: a client that does not listen to it goes back in its history. */
  async pressesBack() {
    await this.page().evaluate(() => {
      const heard = (window as unknown as PhonePage).hearPhone('App.backButton', {})
      if (!heard && navigation.canGoBack) history.back()
    })
  }
}

interface PhonePage {
  askPhone(
    plugin: string,
    method: string,
    asked: unknown,
  ): Promise<{ answer?: unknown; refusal?: { message: string } }>
  /** Whether anybody listened. */
  hearPhone(event: string, data: object): boolean
}

/** Runs in the page, before the client; nothing from outside can be used here. */
function playBridge(phone: {
  platform: string
  methods: (readonly [string, string[]])[]
  fileAddress: string
}) {
  const page = window as unknown as PhonePage & Record<string, unknown>
  const listeners = new Map<string, { event: string; callback: (data: object) => void }>()
  let lastId = 0
  page[phone.platform === 'ios' ? 'webkit' : 'androidBridge'] = { messageHandlers: { bridge: {} } }
  // An app begins with its first page; here the browser's empty one lies before it.
  Object.defineProperty(history, 'length', { value: history.length - 1 })
  const ask = window.fetch
  if (phone.platform === 'ios')
    window.fetch = async (...asked) => {
      const answer = await ask(...asked)
      const isUnnumbered = /_capacitor_file_.*\.(mp4|m4a)$/.test(answer.url) // sound and video have no status there
      return isUnnumbered
        ? Object.defineProperties(answer, { status: { value: 0 }, ok: { value: false } })
        : answer
    }
  page.hearPhone = (event, data) => {
    const heard = [...listeners.values()].filter((listener) => listener.event === event)
    for (const { callback } of heard) callback(data)
    return heard.length > 0
  }
  page.Capacitor = {
    PluginHeaders: phone.methods.map(([name, methods]) => ({
      name,
      methods: [
        ...methods.map((method) => ({ name: method, rtype: 'promise' })),
        { name: 'addListener', rtype: 'callback' },
        { name: 'removeListener', rtype: 'callback' },
      ],
    })),
    convertFileSrc: (path: string) => path.replace(/^(file:\/\/)?\//, phone.fileAddress),
    async nativePromise(plugin: string, method: string, asked: unknown = {}) {
      const { answer, refusal } = await page.askPhone(plugin, method, asked)
      if (refusal) throw Object.assign(new Error(refusal.message), refusal)
      return answer
    },
    nativeCallback(
      plugin: string,
      method: string,
      { eventName, callbackId }: { eventName: string; callbackId: string },
      callback: (data: object) => void,
    ) {
      if (method === 'removeListener') return void listeners.delete(callbackId)
      const id = String((lastId += 1))
      listeners.set(id, { event: `${plugin}.${eventName}`, callback })
      return id
    },
  }
}
