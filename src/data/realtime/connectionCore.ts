// The one socket of the signed-in user. It comes back after every drop, however often, until it is stopped.
import { parsed } from '@/core/json'
import { createListeners } from './listeners'
import { decodeServerEvent, type ClientFrame, type RealtimeEvent } from './protocol'

export type ConnectionState = 'disconnected' | 'connecting' | 'connected' | 'reconnecting'

interface Options {
  /** A ticket opens one socket. */
  fetchTicket: () => Promise<string>
  buildUrl: (userId: string, ticket: string) => string
  onEvent: (event: RealtimeEvent) => void
}

const afterDropMs = 2000
const afterFailedTicketMs = 5000
const openingMs = 15_000
/** After so long without a word, an open socket may be dead: nobody tells when the line was lost on its way. */
const silenceMs = 45_000

export class ConnectionCore {
  private state: ConnectionState = 'disconnected'
  /** Set from start to stop. */
  private userId: string | null = null
  private socket: WebSocket | null = null
  /** Open, and perhaps dead. Until another one is open it is heard: if it does live, nobody notices the change. */
  private doubted: WebSocket | null = null
  /** The attempt that waits for its ticket. One that was replaced or given up opens no socket. */
  private attempt: symbol | null = null
  private retry: ReturnType<typeof setTimeout> | undefined
  /** When the service last said anything; 0 when it has not since its socket is doubted. */
  private heardAt = 0

  private readonly stateListeners = createListeners<[ConnectionState]>(
    '[chat-core ConnectionCore] state listener:',
  )
  private readonly openListeners = createListeners<[]>('[chat-core ConnectionCore] open listener:')

  constructor(private readonly options: Options) {}

  /** Calls back at once with the state of this moment. Answers how to stop. */
  onStateChange(listener: (state: ConnectionState) => void): () => void {
    listener(this.state)
    return this.stateListeners.add(listener)
  }

  /** Calls back after every opening. Answers how to stop. */
  readonly onOpen = this.openListeners.add

  /** Completes when the first attempt has made its socket or has failed; a failed one is tried again. */
  async start(userId: string): Promise<void> {
    if (!userId || userId === 'undefined') {
      console.error('[chat-core ConnectionCore] start called with invalid userId')
      return
    }
    this.userId = userId
    this.attempt = null
    await this.connect()
  }

  stop(): void {
    this.userId = null
    this.giveUp()
    this.setState('disconnected')
  }

  /**
   * Comes back at once instead of after the pause, also in place of an open socket that is silent or doubted. Answers
   * whether there was such a one.
   */
  reconnect(isDoubted = false): boolean {
    const isOpen = this.socket?.readyState === WebSocket.OPEN
    if (!this.userId || (isOpen && !isDoubted && Date.now() - this.heardAt < silenceMs)) return false
    if (isOpen) {
      this.doubted = this.socket
      this.socket = null
      this.heardAt = 0
    }
    this.dropSocket()
    void this.connect()
    return isOpen
  }

  /** The socket itself may take minutes to notice. */
  notifyNetworkOffline(): void {
    if (!this.userId) return
    this.giveUp()
    this.retryIn(afterDropMs)
  }

  /** Answers false while the socket is not open: the frame is lost. */
  sendJson(frame: ClientFrame): boolean {
    const sockets = [this.socket, this.heardAt ? this.doubted : null]
    const open = sockets.find((socket) => socket?.readyState === WebSocket.OPEN)
    open?.send(JSON.stringify(frame))
    return !!open
  }

  private async connect(): Promise<void> {
    clearTimeout(this.retry)
    const { userId } = this
    if (this.socket || this.attempt || !userId) return
    if (this.state !== 'reconnecting') this.setState('connecting')
    const attempt = Symbol()
    this.attempt = attempt
    try {
      const ticket = await this.options.fetchTicket()
      if (this.attempt !== attempt) return
      this.open(this.options.buildUrl(userId, ticket))
      this.attempt = null
    } catch {
      if (this.attempt !== attempt) return
      this.attempt = null
      this.retryIn(afterFailedTicketMs)
    }
  }

  private open(url: string): void {
    const socket = new WebSocket(url)
    this.socket = socket
    this.retry = setTimeout(() => this.reconnect(), openingMs)
    // A socket that was dropped may still speak; nobody listens to it any more.
    socket.onopen = () => {
      if (this.socket !== socket) return
      this.dropDoubted()
      this.heardAt = Date.now()
      this.setState('connected')
      this.openListeners.call()
    }
    socket.onmessage = ({ data }) => {
      if (this.socket === socket || this.doubted === socket) this.receive(data)
    }
    socket.onclose = () => {
      if (this.socket !== socket) return
      this.socket = null
      this.retryIn(afterDropMs)
    }
  }

  private receive(data: unknown): void {
    this.heardAt = Date.now()
    const event = decodeServerEvent(parsed(String(data)))
    if (event) this.options.onEvent(event)
  }

  private giveUp(): void {
    clearTimeout(this.retry)
    this.attempt = null
    this.dropSocket()
    this.dropDoubted()
  }

  private dropSocket(): void {
    const { socket } = this
    this.socket = null
    socket?.close()
  }

  private dropDoubted(): void {
    this.doubted?.close()
    this.doubted = null
  }

  private retryIn(ms: number): void {
    this.setState('reconnecting')
    clearTimeout(this.retry)
    this.retry = setTimeout(() => void this.connect(), ms)
  }

  private setState(state: ConnectionState): void {
    if (state === this.state) return
    this.state = state
    this.stateListeners.call(state)
  }
}
