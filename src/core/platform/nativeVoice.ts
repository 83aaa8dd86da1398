// Plays voice notes on phones: through the earpiece when the phone is held to the ear, and with the screen off. The native
// side is the app's own plugin. Without it the page plays them itself.
import { Capacitor, registerPlugin, type PluginListenerHandle } from '@capacitor/core'

export interface NativeVoiceEvents {
  progress: { positionMs: number; durationMs: number }
  stateChanged: { state: 'loading' | 'playing' | 'paused' | 'stopped' | 'error' }
  ended: unknown
}

interface StartOptions {
  mimeType: string
  rate: number
  /** Shown by the phone's own player controls */
  senderName?: string
}

interface NativeVoicePlugin {
  playFile(options: StartOptions & { filePath: string }): Promise<void>
  play(options: StartOptions & { base64: string }): Promise<void>
  pause(): Promise<void>
  resume(): Promise<void>
  stop(): Promise<void>
  seek(options: { positionMs: number; playAfter: boolean }): Promise<void>
  setRate(options: { rate: number }): Promise<void>
  addListener<Name extends keyof NativeVoiceEvents>(
    event: Name,
    handler: (event: NativeVoiceEvents[Name]) => void,
  ): Promise<PluginListenerHandle>
}

export const hasNativeVoice = (): boolean => Capacitor.isPluginAvailable('NativeVoice')

export const NativeVoice = registerPlugin<NativeVoicePlugin>('NativeVoice')
