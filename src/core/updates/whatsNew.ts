// Shows once, after an update of the Android app, what has changed in it.
import { ref, shallowRef } from 'vue'
import { readLocal, readLocalJson, writeLocal } from '../localStore'
import { canUpdateItself } from '../platform/appUpdater'
import { installedVersion } from '../platform/lifecycle'
import { appUpdateInfo, pendingNotesKey, type ReleaseNoteEntry } from './updater'

const seenVersionKey = 'app_whats_new_seen_version_v1'

export const whatsNewVisible = ref(false)
export const whatsNewVersion = ref('')
export const whatsNewItems = shallowRef<readonly ReleaseNoteEntry[]>([])

/** The notes that the updater saved before it installed this version. */
function readPendingNotes(version: string): ReleaseNoteEntry[] | undefined {
  const saved = readLocalJson(pendingNotesKey) as { versionName: string; notes: ReleaseNoteEntry[] } | null
  return saved?.versionName === version ? saved.notes : undefined
}

/** Call it when the updates have been checked: the history of versions comes with them. */
export async function resolveWhatsNew(): Promise<void> {
  if (!canUpdateItself()) return
  try {
    const { version } = await installedVersion()
    const seen = readLocal(seenVersionKey)
    if (seen === version) return
    const history = appUpdateInfo.value?.history ?? []
    const items =
      readPendingNotes(version) ??
      // Fresh from an installation, older versions are no news.
      (seen === null ? history.filter(({ versionName }) => versionName === version) : history)
    if (!items.length) return
    whatsNewVersion.value = version
    whatsNewItems.value = items
    whatsNewVisible.value = true
  } catch (error) {
    console.warn('[WhatsNew] failed to resolve version:', error)
  }
}

export function dismissWhatsNew(): void {
  if (whatsNewVersion.value) writeLocal(seenVersionKey, whatsNewVersion.value)
  whatsNewVisible.value = false
}
