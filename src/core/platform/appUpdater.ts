// The app's own plugin that fetches a new package and hands it to Android's installer. Other platforms have a store.
import { registerPlugin, type PluginListenerHandle } from '@capacitor/core'
import { platform } from './device'
import { listenTo } from './listener'

/**
 * Every field may be missing, so a listener needs a fallback for each.
 */
export interface DownloadProgress {
  percent?: number
  downloaded?: number
  total?: number
  phase?: string
}

export interface DownloadError {
  message?: string
}

interface AppUpdaterPlugin {
  canInstallPackages: () => Promise<{ allowed: boolean }>
  openInstallPermissionSettings: () => Promise<void>
  downloadAndInstall: (options: { url: string; fileName: string }) => Promise<void>
  cancelDownload: () => Promise<void>
  /**
   * The overloads tie each event name to its callback's argument, so a progress handler cannot be
   * registered for an error.
   */
  addListener: ((
    event: 'downloadProgress',
    callback: (event: DownloadProgress) => void,
  ) => Promise<PluginListenerHandle>) &
    ((event: 'downloadComplete', callback: () => void) => Promise<PluginListenerHandle>) &
    ((event: 'downloadError', callback: (event: DownloadError) => void) => Promise<PluginListenerHandle>)
}

/**
 * Registering is harmless on every platform; calls are what need the native side, so each export
 * below asks canUpdateItself first.
 */
const AppUpdater = registerPlugin<AppUpdaterPlugin>('AppUpdater')

export const canUpdateItself = (): boolean => platform() === 'android'

/**
 * Stands in for the stop function where no listener was added, so callers can call it without
 * asking for the platform.
 */
const nothing = () => {}

/**
 * True outside Android, where there is no permission to wait for and the plugin is not asked.
 */
export const canInstallPackages = async (): Promise<boolean> =>
  !canUpdateItself() || (await AppUpdater.canInstallPackages()).allowed

export async function openInstallPermissionSettings(): Promise<void> {
  if (canUpdateItself()) await AppUpdater.openInstallPermissionSettings()
}

/** Fails with the code "install_permission_required" when the user has not allowed it. */
export async function downloadAndInstall(url: string, fileName: string): Promise<void> {
  // Elsewhere this resolves without downloading, so a resolved promise alone does not prove that
  // anything was fetched.
  if (canUpdateItself()) await AppUpdater.downloadAndInstall({ url, fileName })
}

export async function cancelDownload(): Promise<void> {
  if (canUpdateItself()) await AppUpdater.cancelDownload()
}

// Each answers how to stop listening.

export const onDownloadProgress = (callback: (event: DownloadProgress) => void): (() => void) =>
  canUpdateItself() ? listenTo(() => AppUpdater.addListener('downloadProgress', callback)) : nothing

/**
 * The plugin hands over its handle in a promise, but the caller gets the stop function at once,
 * through listenTo.
 */
export const onDownloadComplete = (callback: () => void): (() => void) =>
  canUpdateItself() ? listenTo(() => AppUpdater.addListener('downloadComplete', callback)) : nothing

export const onDownloadError = (callback: (event: DownloadError) => void): (() => void) =>
  canUpdateItself() ? listenTo(() => AppUpdater.addListener('downloadError', callback)) : nothing
