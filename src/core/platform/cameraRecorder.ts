// The camera of video circles and stories: a live preview behind a part of the page, photos, videos, zoom. The native
// side is the app's own plugin for Android.
import { registerPlugin, type PluginListenerHandle } from '@capacitor/core'
import { platform } from './device'

export type CameraFacing = 'user' | 'environment'

/** A square, in whole pixels of the page */
export interface CameraArea {
  x: number
  y: number
  size: number
}

export interface CameraEvents {
  previewStarted: unknown
  /** Once a second while recording */
  timerTick: { seconds: number }
  maxDurationReached: unknown
  zoomChanged: { zoom: number; max: number }
  error: { message: string }
}

export interface CameraRecorderPlugin {
  /** "granted" or something else */
  requestPermissions(): Promise<{ camera: string; microphone: string }>
  startPreview(options: CameraArea & { facing: CameraFacing; fullscreen?: boolean }): Promise<void>
  updatePreviewPosition(area: CameraArea): Promise<void>
  stopPreview(): Promise<void>
  /** A JPEG; also right after a recording, as its poster */
  capturePhoto(): Promise<{ base64: string }>
  startRecording(): Promise<void>
  /** An MP4 file */
  stopRecording(): Promise<{ filePath: string; durationMs: number; fileSize: number }>
  discardRecording(): Promise<void>
  /** For a file that the web view cannot read by its address */
  readFile(options: { path: string }): Promise<{ base64: string }>
  switchCamera(): Promise<{ facing: CameraFacing }>
  setZoom(options: { zoom: number }): Promise<void>
  resetZoom(): Promise<void>
  addListener<Name extends keyof CameraEvents>(
    event: Name,
    handler: (event: CameraEvents[Name]) => void,
  ): Promise<PluginListenerHandle>
}

const refuse = () => Promise.reject(new Error('CameraRecorder is Android-only'))

export const CameraRecorder =
  platform() === 'android'
    ? registerPlugin<CameraRecorderPlugin>('CameraRecorder')
    : new Proxy({} as CameraRecorderPlugin, { get: () => refuse })
