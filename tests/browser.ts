// One Chromium for all people of a test file; each person has a profile of their own.
import { chromium, type Browser } from 'playwright-core'
import { afterAll } from 'vitest'

let browser: Promise<Browser> | null = null

/**
 * Each person has a window, and the address bar of each window would load two pages of its own: more work than the
 * client is. There can be only one list of features, so this one repeats what playwright would turn off.
 */
const unusedFeatures = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'MediaRouter',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
]

/**
 * People's browsers keep a page for the way back, slow down a flood of history entries, refuse windows and show scroll
 * bars. Playwright would spare the client all of it.
 */
const sparingSwitches = [
  '--disable-back-forward-cache',
  '--disable-ipc-flooding-protection',
  '--disable-popup-blocking',
  '--hide-scrollbars',
]

/** A browser for one person alone. Two who film at the same time need one each: the made-up camera serves one page. */
export const launchBrowser = (...more: string[]): Promise<Browser> =>
  chromium.launch({
    executablePath: process.env.CHROMIUM_PATH,
    ignoreDefaultArgs: sparingSwitches,
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--disable-quic',
      `--disable-features=${unusedFeatures}`,
      '--js-flags=--liftoff-only', // the database's engine is not worth optimizing for so short a life
      // A microphone that beeps and a slow camera, for the pages that are allowed to use them
      '--use-fake-device-for-media-stream=fps=5',
      ...more,
    ],
  })

export function openBrowser(): Promise<Browser> {
  browser ??= launchBrowser()
  return browser
}

afterAll(async () => {
  await (await browser)?.close()
  browser = null
})
