/*
 * Keeps the locale and the theme mode in refs that start from what was stored, and carries each
 * change outward through synchronous watchers: to the document's `lang`, the `dark` class, the
 * system bars and back to storage. `isDark` is derived from the mode and, while that is 'system',
 * from the media query. Storage events write to the same refs, so a choice made in another window
 * takes the same path.
 */
import { defineStore } from 'pinia'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { translator } from './i18n'
import { readLocal, writeLocal } from './localStore'
import { getInitialLocale, LOCALE_STORAGE_KEY, type Locale } from './locale'
import { setSystemBarsDark } from './platform/systemBars'

const themeModes = ['light', 'dark', 'system'] as const
export type ThemeMode = (typeof themeModes)[number]

const THEME_STORAGE_KEY = 'theme_mode' // index.html reads it too, before the first paint

function initialThemeMode(): ThemeMode {
  const stored = readLocal(THEME_STORAGE_KEY)
  // A missing or unknown value, such as 'blue', matches no mode and becomes 'system'.
  return themeModes.find((mode) => mode === stored) ?? 'system'
}

/** Language and theme of this device, whoever is signed in. */
export const useAppStore = defineStore('app', () => {
  const locale = ref<Locale>(getInitialLocale())
  const themeMode = ref<ThemeMode>(initialThemeMode())

  const system = matchMedia('(prefers-color-scheme: dark)')
  const systemIsDark = ref(system.matches)
  const follow = () => (systemIsDark.value = system.matches)
  system.addEventListener('change', follow)
  onScopeDispose(() => system.removeEventListener('change', follow))

  const followOtherWindow = ({ key }: StorageEvent) => {
    // No watcher here carries the locale over to `translator`, so both are set together. Browsers
    // send this event only to the other windows, not to the one that wrote.
    if (key === LOCALE_STORAGE_KEY) translator.locale.value = locale.value = getInitialLocale()
    if (key === THEME_STORAGE_KEY) themeMode.value = initialThemeMode()
  }
  addEventListener('storage', followOtherWindow)
  onScopeDispose(() => removeEventListener('storage', followOtherWindow))

  const isDark = computed(() =>
    themeMode.value === 'system' ? systemIsDark.value : themeMode.value === 'dark',
  )

  watch(locale, (value) => (document.documentElement.lang = value), { immediate: true, flush: 'sync' })
  // Not immediate: a locale that was merely detected is not stored until it changes.
  watch(locale, (value) => writeLocal(LOCALE_STORAGE_KEY, value), { flush: 'sync' })
  watch(themeMode, (value) => writeLocal(THEME_STORAGE_KEY, value), { flush: 'sync' })
  watch(
    isDark,
    (dark) => {
      document.documentElement.classList.toggle('dark', dark)
      setSystemBarsDark(dark)
    },
    { immediate: true, flush: 'sync' },
  )

  return {
    locale,
    themeMode,
    isDark,
    /** Remembers the choice. Set `translator.locale` beside it: that is what changes the texts on screen. */
    setLocale: (value: Locale) => void (locale.value = value),
    setThemeMode: (value: ThemeMode) => void (themeMode.value = value),
    // Goes by what is seen: 'system' on a dark device becomes 'light', and the device is no longer
    // followed.
    toggleTheme: () => void (themeMode.value = isDark.value ? 'light' : 'dark'),
  }
})
