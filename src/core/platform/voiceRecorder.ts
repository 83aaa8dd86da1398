// Records voice notes on Android. The native side is the app's own plugin; elsewhere the web view records.
import { Capacitor, registerPlugin, type PluginListenerHandle } from '@capacitor/core'

interface NativeVoiceRecorderPlugin {
  /** "granted" or something else */
  requestPermissions(): Promise<{ microphone: string }>
  startRecording(): Promise<void>
  stopRecording(): Promise<{ filePath: string; mimeType?: string; durationMs: number }>
  cancelRecording(): Promise<void>
  addListener(
    event: 'amplitudeTick',
    handler: (event: { level: number }) => void,
  ): Promise<PluginListenerHandle>
}

const refuse = () => Promise.reject(new Error('NativeVoiceRecorder is Android-only'))

export const hasNativeVoiceRecorder = (): boolean => Capacitor.isPluginAvailable('NativeVoiceRecorder')

export const NativeVoiceRecorder = hasNativeVoiceRecorder()
  ? registerPlugin<NativeVoiceRecorderPlugin>('NativeVoiceRecorder')
  : new Proxy({} as NativeVoiceRecorderPlugin, { get: () => refuse })
