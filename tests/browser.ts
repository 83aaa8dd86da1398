// One Chromium for all people of a test file; each person has a profile of their own.
import { existsSync } from 'node:fs'
import { chromium, type Browser } from 'playwright-core'
import { afterAll } from 'vitest'

let browser: Promise<Browser> | null = null

/** A browser for one person alone. Two who film at the same time need one each: the made-up camera serves one page. */
export const launchBrowser = (...more: string[]): Promise<Browser> =>
  chromium.launch({
    executablePath: process.env.CHROMIUM_PATH ?? ['/usr/bin/chromium'].find((file) => existsSync(file)),
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--disable-quic',
      // A microphone that beeps, for the pages that are allowed to listen
      '--use-fake-device-for-media-stream',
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
