// Hands over what other apps share. The native side is the app's own plugin.
import { registerPlugin, type PluginListenerHandle } from '@capacitor/core'

interface SharedFile {
  path: string
  name: string
  /** In bytes */
  size: number
  mimeType: string
}

interface SharePlugin {
  /** What arrived before anybody listened */
  getSharedText(): Promise<{ text?: string }>
  getSharedFiles(): Promise<{ files?: SharedFile[] }>
  addListener(
    event: 'shareReceived',
    handler: (event: { text: string }) => void,
  ): Promise<PluginListenerHandle>
  addListener(
    event: 'shareFilesReceived',
    handler: (event: { files: SharedFile[] }) => void,
  ): Promise<PluginListenerHandle>
}

export const Share = registerPlugin<SharePlugin>('Share')
