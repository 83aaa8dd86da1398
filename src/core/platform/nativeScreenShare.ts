// Shows the phone's screen in a voice room, which it joins as a participant of its own. The native side is the app's own
// plugin for Android.
import { Capacitor, registerPlugin, type PluginListenerHandle } from '@capacitor/core'

export interface ScreenShareLabels {
  /** Of the notification that is shown meanwhile */
  title: string
  text: string
  /** Of its notification channel */
  channelTitle: string
  channelDescription: string
}

interface NativeScreenSharePlugin {
  /** Completes when the screen is shown, and fails when it cannot be. */
  start(options: { url: string; token: string; labels: ScreenShareLabels }): Promise<void>
  /** Harmless when nothing is shown. */
  stop(): Promise<void>
  /** The phone itself ended it. */
  addListener(event: 'stopped', handler: () => void): Promise<PluginListenerHandle>
}

const nothing = async () => {}

export const NativeScreenShare: NativeScreenSharePlugin = Capacitor.isPluginAvailable('NativeScreenShare')
  ? registerPlugin<NativeScreenSharePlugin>('NativeScreenShare')
  : {
      start: () => Promise.reject(new Error('Демонстрация экрана доступна только в приложении Android')),
      stop: nothing,
      addListener: async () => ({ remove: nothing }),
    }
