// What the build and the device decide: flags, language, theme.
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { useAppStore } from './appStore'
import { translator } from './i18n'
import { isMessengerKillSwitchOn, isVideoUploadUiV2Enabled } from './settings'

// The two flags differ only when unset or empty: the kill switch is then off, the new upload on.
// "1" and "yes" turn both on; the other values here, "Yes" with its capital included, turn both
// off.
it.each([
  [undefined, false, true],
  ['', false, true],
  ['1', true, true],
  ['yes', true, true],
  ['Yes', false, false],
  ['on', false, false],
  ['0', false, false],
])('a flag set to %s', (value, killSwitch, newUpload) => {
  vi.stubEnv('VITE_MESSENGER_KILL_SWITCH', value)
  vi.stubEnv('VITE_VIDEO_UPLOAD_UI_V2', value)
  expect([isMessengerKillSwitchOn(), isVideoUploadUiV2Enabled()]).toEqual([killSwitch, newUpload])
  vi.unstubAllEnvs()
})

describe('the preferences of the device', () => {
  let systemIsDark: boolean
  let changeSystem: () => void

  beforeEach(() => {
    localStorage.clear()
    setActivePinia(createPinia())
    systemIsDark = true
    // The getter reads the variable at each question, so a case can change the system's theme
    // after the store has been created. The listener is kept to announce that change by hand.
    vi.stubGlobal('matchMedia', () => ({
      get matches() {
        return systemIsDark
      },
      addEventListener: (_: string, listener: () => void) => (changeSystem = listener),
    }))
  })

  const root = document.documentElement

  it('follow the system until the user chooses, and store only what was chosen', () => {
    // With its capital this is no known mode, so the store falls back to the system.
    localStorage.setItem('theme_mode', 'Dark')
    const store = useAppStore()
    expect([store.themeMode, root.className]).toEqual(['system', 'dark'])
    systemIsDark = false
    changeSystem()
    expect(root.className).toBe('')
    // Following the system has written nothing; even the unusable value is left as it was.
    expect({ ...localStorage }).toEqual({ theme_mode: 'Dark' })

    // The page is light now, so this chooses dark, and the second toggle goes back to light. That
    // choice holds although the system has turned dark meanwhile.
    store.toggleTheme()
    systemIsDark = true
    changeSystem()
    store.toggleTheme()
    expect([root.className, localStorage.getItem('theme_mode')]).toEqual(['', 'light'])
  })

  it('keep the language on the page and for the next start', () => {
    const store = useAppStore()
    store.setLocale('be')
    expect([root.lang, localStorage.getItem('locale')]).toEqual(['be', 'be'])
  })

  it('are the same in every window', () => {
    const store = useAppStore()
    const chosen = { locale: 'be', theme_mode: 'light' }
    Object.assign(localStorage, chosen)
    // A browser sends this event only to the other windows, so it is dispatched here by hand. It
    // carries just the key, and the new value has to be read from localStorage.
    for (const key of Object.keys(chosen)) dispatchEvent(new StorageEvent('storage', { key }))
    expect([store.locale, translator.locale.value, store.themeMode]).toEqual(['be', 'be', 'light'])
  })
})
