// The Android app is no store's: it asks the update service itself which version its user should have.
import { computed, readonly, ref, shallowRef } from 'vue'
import { abortAfter } from '../async'
import { readLocal, writeLocal } from '../localStore'
import {
  cancelDownload,
  canInstallPackages,
  canUpdateItself,
  downloadAndInstall,
  onDownloadComplete,
  onDownloadError,
  onDownloadProgress,
  openInstallPermissionSettings,
} from '../platform/appUpdater'
import { installedVersion } from '../platform/lifecycle'
import { settings } from '../settings'

export type UpdateChannel = 'stable' | 'dev'

export interface ReleaseNoteEntry {
  versionName: string
  releaseNotes: string
}

export interface AppUpdateInfo {
  currentVersionCode: number
  currentVersionName: string
  latestVersionCode: number
  latestVersionName: string
  minVersionCode: number
  releaseNotes: string
  history: ReleaseNoteEntry[]
  downloadUrl: string
}

interface LatestVersionResponse {
  version_code: number
  version_name: string
  min_version_code: number
  release_notes: string
  history?: { version_name?: string | null; release_notes?: string | null }[] | null
  download_url: string
}

const channelKey = 'app_update_channel_v1'
export const pendingNotesKey = 'app_whats_new_pending_v1'
const answerTimeoutMs = 4000

/** Off, nothing asks for updates and the settings do not offer them. */
export const appUpdatesEnabled = true

export const appUpdateInfo = shallowRef<AppUpdateInfo | null>(null)
/** The installed build is too old to be used. */
export const appUpdateRequired = ref(false)
/** Set it to offer an update that is not required. */
export const appUpdatePromptVisible = ref(false)

export const appUpdateAvailable = computed(() => {
  const info = appUpdateInfo.value
  return !!info && info.latestVersionCode > info.currentVersionCode
})

const runningChecks = ref(0)
export const appUpdateChecking = computed(() => runningChecks.value > 0)

const channel = ref<UpdateChannel>(readLocal(channelKey) === 'dev' ? 'dev' : 'stable')
export const appUpdateChannel = readonly(channel)

export const isDevVersion = (versionName: string): boolean => /-dev/i.test(versionName)

async function askLatest(wanted: UpdateChannel): Promise<LatestVersionResponse | null> {
  try {
    const url = new URL(settings.updateLatestUrl)
    url.searchParams.set('channel', wanted)
    const answer = await fetch(url, { cache: 'no-store', signal: abortAfter(answerTimeoutMs) })
    return answer.ok ? ((await answer.json()) as LatestVersionResponse) : null
  } catch (error) {
    console.warn(`[AppUpdate] канал "${wanted}" не ответил:`, error)
    return null
  }
}

/** Who tries dev builds gets the stable one as soon as it is newer. */
async function findLatest(): Promise<LatestVersionResponse | null> {
  if (channel.value === 'stable') return askLatest('stable')
  const [dev, stable] = await Promise.all([askLatest('dev'), askLatest('stable')])
  return dev && stable ? (stable.version_code > dev.version_code ? stable : dev) : (dev ?? stable)
}

export async function checkForUpdates(): Promise<void> {
  if (!appUpdatesEnabled || !canUpdateItself()) return
  runningChecks.value += 1
  try {
    const { version, build } = await installedVersion()
    if (isDevVersion(version) && channel.value !== 'dev') return setAppUpdateChannel('dev')
    const latest = await findLatest()
    if (!latest) return
    appUpdateInfo.value = {
      currentVersionCode: Number(build),
      currentVersionName: version,
      latestVersionCode: latest.version_code,
      latestVersionName: latest.version_name,
      minVersionCode: latest.min_version_code,
      releaseNotes: latest.release_notes,
      history: (latest.history ?? [])
        .map((entry) => ({
          versionName: entry.version_name ?? '',
          releaseNotes: entry.release_notes ?? '',
        }))
        .filter(({ releaseNotes }) => releaseNotes.trim()),
      downloadUrl: latest.download_url,
    }
    appUpdateRequired.value =
      !isDevVersion(version) && channel.value !== 'dev' && Number(build) < latest.min_version_code
  } catch (error) {
    console.warn('[AppUpdate] check failed:', error)
  } finally {
    runningChecks.value -= 1
  }
}

export function setAppUpdateChannel(wanted: UpdateChannel, { recheck = true } = {}): void {
  if (wanted === channel.value) return
  channel.value = wanted
  writeLocal(channelKey, wanted)
  if (recheck) void checkForUpdates()
}

export const dismissAppUpdatePrompt = (): void => void (appUpdatePromptVisible.value = false)

/** Notes to show after the restart, when the version they belong to is installed. */
export const saveWhatsNewPending = (versionName: string, notes: readonly ReleaseNoteEntry[]): void =>
  writeLocal(pendingNotesKey, JSON.stringify({ versionName, notes }))

/** The package operations. Anywhere but in the Android app they do nothing. */
export const useAppUpdater = () => ({
  isSupported: canUpdateItself(),
  canInstallPackages,
  openInstallPermissionSettings,
  downloadAndInstall: (url: string, versionName: string): Promise<void> =>
    // The name comes from the service: a "/" in it would lead out of the folder for downloads.
    downloadAndInstall(url, `parlivo-${versionName.replace(/[^\p{L}\p{N}._-]/gu, '_')}.apk`),
  cancelDownload,
  onProgress: onDownloadProgress,
  onComplete: onDownloadComplete,
  onError: onDownloadError,
})
