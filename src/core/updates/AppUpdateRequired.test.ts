/*
 * Mounts the update dialog against a mocked package plugin, while the state in the updater module
 * is real. The tests set that state themselves instead of running a check, press buttons by their
 * label, and play the download's progress and errors through the callbacks caught in events. The
 * app is mounted on a detached element, but text and buttons are read from document.body, so the
 * dialog has to render itself there.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, nextTick, type App } from 'vue'
import AppUpdateRequired from './AppUpdateRequired.vue'
import * as plugin from '../platform/appUpdater'
import { appUpdateInfo, appUpdatePromptVisible, appUpdateRequired, setAppUpdateChannel } from './updater'

vi.mock('../platform/appUpdater')
vi.mock('../platform/device', () => ({ isPhone: () => false, platform: () => 'android' }))

let app: App
let events: {
  progress: Parameters<typeof plugin.onDownloadProgress>[0]
  error: Parameters<typeof plugin.onDownloadError>[0]
}
const text = () => document.body.textContent
const press = async (name: string) => {
  const button = [...document.querySelectorAll('button')].find((element) =>
    element.textContent?.includes(name),
  )
  expect(button, name).toBeDefined()
  button!.click()
  await vi.waitFor(nextTick)
}

beforeEach(() => {
  // Clearing forgets the calls but keeps the implementations, so the answers are set anew below:
  // otherwise the refused permission of one test would last into the next. This comes before the
  // mount, so that whatever the component asks during its setup meets them.
  vi.clearAllMocks()
  vi.mocked(plugin.canUpdateItself).mockReturnValue(true)
  vi.mocked(plugin.canInstallPackages).mockResolvedValue(true)
  vi.mocked(plugin.downloadAndInstall).mockResolvedValue()
  vi.mocked(plugin.cancelDownload).mockResolvedValue()
  vi.mocked(plugin.onDownloadComplete).mockReturnValue(() => {})
  events = { progress: () => {}, error: () => {} }
  vi.mocked(plugin.onDownloadProgress).mockImplementation(
    (callback) => ((events.progress = callback), () => {}),
  )
  vi.mocked(plugin.onDownloadError).mockImplementation((callback) => ((events.error = callback), () => {}))
  appUpdateInfo.value = {
    currentVersionCode: 99,
    currentVersionName: '1.4.0',
    latestVersionCode: 120,
    latestVersionName: '1.5.0',
    minVersionCode: 100,
    releaseNotes: 'Faster',
    history: [],
    downloadUrl: 'https://updates.test/app.apk',
  }
  appUpdateRequired.value = false
  appUpdatePromptVisible.value = false
  app = createApp(AppUpdateRequired)
  app.mount(document.createElement('div'))
})
afterEach(() => app.unmount())

it('installs a required update, with the notes for afterwards, and offers no way round it', async () => {
  appUpdateRequired.value = true
  await nextTick()
  expect(text()).toContain('Требуется обновление')
  expect(text()).not.toContain('Позже')
  await press('Установить обновление')
  await vi.waitFor(() =>
    expect(plugin.downloadAndInstall).toHaveBeenCalledWith(
      'https://updates.test/app.apk',
      'parlivo-1.5.0.apk',
    ),
  )
  // The history is empty, so the one note is made of the latest version's name and its
  // releaseNotes.
  expect(JSON.parse(localStorage.getItem('app_whats_new_pending_v1')!)).toEqual({
    versionName: '1.5.0',
    notes: [{ versionName: '1.5.0', releaseNotes: 'Faster' }],
  })
  // 1536 / 1024 gives 1.5 KB, and 3 * 1024 ** 2 bytes are 3.0 MB.
  events.progress({ percent: 50, downloaded: 1536, total: 3 * 1024 ** 2 })
  await nextTick()
  expect(text()).toContain('1.5 KB / 3.0 MB')
  events.error({ message: 'install_launch_failed' })
  await nextTick()
  expect(text()).toContain('Не удалось открыть установщик')
  // press fails when the button is missing, so this also proves that the dialog offers it again
  // after a failed installation.
  await press('Установить обновление')
})

it('asks for the permission first', async () => {
  vi.mocked(plugin.canInstallPackages).mockResolvedValue(false)
  appUpdateRequired.value = true
  await nextTick()
  await press('Установить обновление')
  await vi.waitFor(() => expect(text()).toContain('Открыть настройки'))
  expect(plugin.downloadAndInstall).not.toHaveBeenCalled()
})

it('leaves the dev channel when asked to, and can be put off while it loads', async () => {
  // Without recheck: false the change of channel would start a real check, which could replace the
  // appUpdateInfo set above.
  setAppUpdateChannel('dev', { recheck: false })
  appUpdatePromptVisible.value = true
  await nextTick()
  document.querySelector<HTMLElement>('[role=switch]')!.click()
  await press('Установить обновление')
  await vi.waitFor(() => expect(localStorage.getItem('app_update_channel_v1')).toBe('stable'))
  await press('Позже')
  expect(plugin.cancelDownload).toHaveBeenCalled()
  expect(appUpdatePromptVisible.value).toBe(false)
})
