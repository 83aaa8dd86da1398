// What the session and the notification taps ask of the messenger that stands above the core.

export interface Messenger {
  /** Follows the device's network from now on; asked again, it does nothing. */
  bindNetwork: () => void
  /** Opens the user's database and connection; asked again for the same user, it completes when both are there. */
  init: (userId: string) => Promise<void>
  dispose: () => Promise<void>
  deleteDatabase: (userId: string) => Promise<void>
  /**
   * Reconnects, refreshes the list of chats, and holds back this chat's new messages until `loadThread`. Answers whether
   * the messenger is running.
   */
  prepareThread: (conversationId: number) => Promise<boolean>
  /** Brings the chat's messages up to date with the server. Answers whether that worked. */
  loadThread: (conversationId: number) => Promise<boolean>
  markRead: (conversationId: number) => Promise<void>
}

let load: (() => Promise<Messenger>) | undefined
let loaded: Promise<Messenger> | undefined

/** Called once by wiring.ts. The messenger is loaded when a user needs it, not with the first screen. */
export const provideMessenger = (loader: () => Promise<Messenger>): void => void (load = loader)

export async function useMessenger(): Promise<Messenger | undefined> {
  try {
    return await (loaded ??= load?.())
  } catch (error) {
    loaded = undefined // the network was gone; the next one to ask tries again
    throw error
  }
}
