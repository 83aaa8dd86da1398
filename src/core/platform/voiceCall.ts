// The phone's notification of a running voice room, with buttons to mute and to leave. The native side is the app's own
// plugin; a browser shows none.
import { Capacitor, registerPlugin, type PluginListenerHandle } from '@capacitor/core'

export interface VoiceCallLabels {
  /** Of the system's notification channel */
  channelTitle: string
  channelDescription: string
  /** Of the buttons */
  mute: string
  unmute: string
  deafen: string
  undeafen: string
  hangup: string
  /** Of the present state */
  micMuted: string
  micActive: string
  soundMuted: string
  soundActive: string
}

interface VoiceCallState {
  channelName: string
  muted: boolean
  deafened: boolean
  labels: VoiceCallLabels
}

/** `action` ends in "TOGGLE_MUTE", "TOGGLE_DEAFEN" or "HANGUP"; the notification itself shows the new state already. */
export interface VoiceCallControl {
  action: string
  muted: boolean
  deafened: boolean
}

interface VoiceCallPlugin {
  checkNotificationAccess(
    options: Pick<VoiceCallLabels, 'channelTitle' | 'channelDescription'>,
  ): Promise<{ enabled: boolean }>
  start(state: VoiceCallState): Promise<void>
  update(state: VoiceCallState): Promise<void>
  stop(): Promise<void>
  addListener(
    event: 'controlAction',
    handler: (control: VoiceCallControl) => void,
  ): Promise<PluginListenerHandle>
}

const nothing = async () => {}

export const VoiceCall: VoiceCallPlugin = Capacitor.isPluginAvailable('VoiceCall')
  ? registerPlugin<VoiceCallPlugin>('VoiceCall')
  : {
      checkNotificationAccess: async () => ({ enabled: true }),
      start: nothing,
      update: nothing,
      stop: nothing,
      addListener: async () => ({ remove: nothing }),
    }
