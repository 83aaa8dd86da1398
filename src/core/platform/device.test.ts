/*
 * Counts the calls that the system bar and keyboard modules make to mocked plugins, for different
 * Android versions and for a device that reports none.
 */
import { beforeEach, expect, it, vi } from 'vitest'

const phone = vi.hoisted(() => ({ androidSDKVersion: 0 as number | undefined, asked: [] as string[] }))
vi.mock('@capacitor/device', () => ({ Device: { getInfo: async () => phone } }))
vi.mock('@capacitor/keyboard', () => ({
  Keyboard: { addListener: async (event: string) => phone.asked.push(event) },
}))
vi.mock('@capacitor/core', () => ({
  Capacitor: { isNativePlatform: () => true, isPluginAvailable: () => false },
  registerPlugin: () => {},
  SystemBars: { setStyle: async ({ style }: { style: string }) => phone.asked.push(style) },
  SystemBarsStyle: { Dark: 'dark', Light: 'light' },
}))

// isFramedBySystem remembers its first answer for the module's lifetime; without fresh modules the
// first row's version would decide the others too.
beforeEach(() => {
  vi.resetModules()
  phone.asked = []
})

it.each([
  ['Android 10', 29, 0],
  ['Android 11', 30, 5],
  ['iOS', undefined, 5],
])(
  'leaves bars and keyboard to the system where the page lies between them: %s',
  async (_, version, asked) => {
    phone.androidSDKVersion = version
    const [{ setSystemBarsDark }, { listenToKeyboard }] = [
      await import('./systemBars'),
      await import('./keyboard'),
    ]
    setSystemBarsDark(true)
    listenToKeyboard({} as never)
    // Neither call above is awaited, so pending promises and dynamic imports must settle before
    // counting.
    await new Promise((resolve) => setTimeout(resolve))
    await vi.dynamicImportSettled()
    expect(phone.asked).toHaveLength(asked)
  },
)
