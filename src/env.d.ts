/// <reference types="vite/client" />

/** What a build may set. All of it is optional; src/core/settings.ts says what holds otherwise. */
interface ImportMetaEnv {
  readonly VITE_CHAT_API_BASE?: string
  readonly VITE_AUTH_API_BASE?: string
  readonly VITE_COMMUNITY_API_BASE?: string
  readonly VITE_REALTIME_SOCKET_BASE?: string
  readonly VITE_UPDATE_LATEST_URL?: string
  readonly VITE_DOMESTIC_PROBE_URL?: string
  readonly VITE_FOREIGN_PROBE_URL?: string
  readonly VITE_FAVICON_SERVICE_URL?: string
  readonly VITE_SUPPORT_EMAIL?: string
  readonly VITE_MESSENGER_KILL_SWITCH?: string
  readonly VITE_VIDEO_UPLOAD_UI_V2?: string
}

/** The one function of a later language that the oldest web view has. */
interface Array<T> {
  findLast(matches: (value: T, index: number, all: T[]) => unknown): T | undefined
}
