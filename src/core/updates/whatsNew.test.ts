/*
 * Replays starts of the app at version 1.5.0: the modules are loaded anew, while localStorage
 * lasts until the next test and carries the seen version and the saved notes over. start() fills
 * appUpdateInfo before resolveWhatsNew reads it.
 */
import { beforeEach, expect, it, vi } from 'vitest'

vi.mock('../platform/appUpdater', () => ({ canUpdateItself: () => true }))
vi.mock('../platform/lifecycle', () => ({
  installedVersion: async () => ({ version: '1.5.0', build: '120' }),
}))

const note = (versionName: string, releaseNotes = 'Notes') => ({ versionName, releaseNotes })
const history = [note('1.5.0'), note('1.4.0')]

/** A fresh start of the app with what the update service knows. */
async function start(known = history) {
  vi.resetModules()
  const updater = await import('./updater')
  updater.appUpdateInfo.value = {
    currentVersionCode: 120,
    currentVersionName: '1.5.0',
    latestVersionCode: 120,
    latestVersionName: '1.5.0',
    minVersionCode: 1,
    releaseNotes: '',
    history: known,
    downloadUrl: '',
  }
  const whatsNew = await import('./whatsNew')
  await whatsNew.resolveWhatsNew()
  return {
    ...updater,
    ...whatsNew,
    shown:
      whatsNew.whatsNewVisible.value && whatsNew.whatsNewItems.value.map(({ versionName }) => versionName),
  }
}

beforeEach(() => localStorage.clear())

it('shows a fresh installation its own version alone, or nothing', async () => {
  expect((await start()).shown).toEqual(['1.5.0'])
  expect((await start([note('1.4.0')])).shown).toBe(false)
})

it('shows everything known after an update from outside, until it is dismissed', async () => {
  localStorage.setItem('app_whats_new_seen_version_v1', '1.3.0')
  expect((await start()).shown).toEqual(['1.5.0', '1.4.0'])
  const { shown, dismissWhatsNew } = await start()
  expect(shown).toEqual(['1.5.0', '1.4.0'])
  // Dismissing stores 1.5.0 as seen, and the next start returns before it looks at any notes.
  dismissWhatsNew()
  expect((await start()).shown).toBe(false)
})

it('prefers the notes saved for exactly this version', async () => {
  const { saveWhatsNewPending } = await start()
  saveWhatsNewPending('1.5.0', [note('1.5.0'), note('1.4.9')])
  // Saved notes are taken unfiltered: 1.4.9 shows up although no version has been seen yet, which
  // would cut the history down to 1.5.0.
  expect((await start()).shown).toEqual(['1.5.0', '1.4.9'])
  saveWhatsNewPending('1.6.0', [note('1.6.0')])
  expect((await start()).shown).toEqual(['1.5.0'])
  // Broken JSON has to count as nothing saved. If reading it threw, resolveWhatsNew would catch
  // that and show nothing instead of the filtered history.
  localStorage.setItem('app_whats_new_pending_v1', '{broken')
  expect((await start()).shown).toEqual(['1.5.0'])
})
