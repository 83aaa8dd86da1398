// Finds the Chromium that the browser tests and the benchmark drive.
import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from 'playwright-core'
import { root } from './packages.mjs'

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome']

function onPath() {
  for (const folder of (process.env.PATH ?? '').split(delimiter))
    for (const name of names) {
      const file = join(folder, name)
      try {
        accessSync(file, constants.X_OK)
        return file
      } catch {
        // not here
      }
    }
  return null
}

/** The browser's path. Where there is none it is installed: by apt if this runs as root on Debian, else by Playwright. */
export function findBrowser() {
  const given = process.env.CHROMIUM_PATH
  if (given && existsSync(given)) return given
  const found = onPath()
  if (found) return found
  const isDebianRoot = process.getuid?.() === 0 && existsSync('/etc/debian_version')
  if (isDebianRoot) {
    console.log('Installing Chromium ...')
    const apt = (...args) =>
      spawnSync('apt-get', ['-qq', ...args], {
        stdio: ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      })
    apt('update')
    apt('install', '-y', '--no-install-recommends', 'chromium')
    const installed = onPath()
    if (installed) return installed
  }
  const installer = join(root, 'node_modules/playwright-core/cli.js')
  const wanted = ['install', 'chromium', '--no-shell', ...(isDebianRoot ? ['--with-deps'] : [])]
  const { status } = spawnSync(process.execPath, [installer, ...wanted], { stdio: 'inherit' })
  if (status === 0) return chromium.executablePath()
  console.error('The browser tests need Chromium: install it, or set CHROMIUM_PATH to its program file.')
  process.exit(1)
}
