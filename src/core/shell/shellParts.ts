// What the shell shows of areas that lie above it. The start-up fills these in; until then nothing is active.
import { shallowReactive, type Component } from 'vue'

type Id = number | string

export interface ShellParts {
  /** The requests of people who want to be contacts. */
  contactRequests: {
    readonly visibleItems: readonly { readonly request: { readonly id: number } }[]
    readonly visibleCount: number
    readonly isLoaded: boolean
    ensureLoaded(): Promise<void>
    /** On the page that has them, which may be open already. */
    show(): void
  } | null

  /** The player of voice notes and video circles. */
  player: {
    readonly circlePipActive: boolean
    readonly playing: boolean
    readonly loading: boolean
    readonly progress: number
    readonly conversationId: number | null
    toggle(): void
    stop(): void
    requestScrollToCurrent(): void
    setCirclePipHost(host: HTMLElement | null): void
  } | null

  /** The community voice channel that the user is in. */
  voiceRoom: {
    readonly activeChannelId: Id | null
    readonly activeCommunityId: Id | null
    readonly callChannelName: string
    readonly muted: boolean
    readonly deafened: boolean
    toggleMute(): void
    toggleDeafen(): void
    disconnect(): void
    requestVoiceScreenOpen(): void
  } | null

  /** Draws the voice room's floating bar. */
  voiceBar: Component | null

  /** Lies over every page while there is a call. */
  callScreen: Component | null

  /** The community that lies under an open conversation, or nothing. */
  communityOf: (conversationId: number) => Id | null | undefined
}

export const shellParts = shallowReactive<ShellParts>({
  contactRequests: null,
  player: null,
  voiceRoom: null,
  voiceBar: null,
  callScreen: null,
  communityOf: () => null,
})

export const fillShell = (parts: Partial<ShellParts>): void => void Object.assign(shellParts, parts)
