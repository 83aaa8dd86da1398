// What all measurements share: the built client beside the local service, a browser, and the account that has a lot.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { build, preview } from 'vite'
import { findBrowser } from '../scripts/browser.mjs'
import { root } from '../scripts/packages.mjs'

export const median = (values) => values.toSorted((a, b) => a - b)[values.length >> 1]

/** Builds the client, and beside it the bench's own pages with the same settings. */
async function buildAll(folder) {
  const configFile = join(root, 'vite.config.ts')
  const buildTo = (outDir, options) =>
    build({ root, configFile, logLevel: 'warn', build: { outDir, emptyOutDir: true }, ...options })
  await buildTo(folder)
  for (const page of ['floor', 'cache']) {
    const alias = page === 'floor' ? { '@/catalogue/start': join(root, 'bench/pages/floor/texts.ts') } : {}
    await buildTo(join(folder, page), {
      root: join(root, 'bench/pages', page),
      base: `/${page}/`,
      resolve: { alias },
    })
  }
}

/** In the page: notes the next tap, and when what it opens is painted. */
export function watchTap(selector) {
  globalThis.tapped = new Promise((resolve) =>
    addEventListener('pointerup', ({ timeStamp }) => resolve(timeStamp), { capture: true, once: true }),
  )
  globalThis.opened = firstSeen(selector)
}
/** In the page: the ms between the two */
export const sinceTap = async () => (await opened) - (await tapped)

/** Runs in every page before anything else, and notes when each page's content was first painted. */
function watchPage() {
  globalThis.firstSeen = (selector) =>
    new Promise((resolve) => {
      const look = () => {
        if (!document.querySelector(selector)) return requestAnimationFrame(look)
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => resolve(performance.now()) // the frame is painted now
        port2.postMessage(null)
      }
      requestAnimationFrame(look)
    })
  const contents = {
    '/floor/': ['#floor'],
    '/': ['input[type=tel]'],
    '/messenger': ['[aria-setsize]', '[aria-setsize="500"]'],
  }
  globalThis.shown = contents[location.pathname]?.map(firstSeen)
}

export async function openStage(runs) {
  const folder = mkdtempSync(join(tmpdir(), 'parlivo-bench-'))
  const site = join(folder, 'site')
  console.log('Building ...')
  await buildAll(site)
  const server = await preview({
    root,
    logLevel: 'warn',
    build: { outDir: site },
    preview: { port: 0, strictPort: false, host: 'localhost' },
  })
  const address = `http://localhost:${server.httpServer.address().port}`
  // A profile on disk, as people have: without one the browser keeps the database's files elsewhere, and is slower.
  const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findBrowser(),
    args: ['--disable-background-networking', '--disable-component-update', '--disable-sync'],
    locale: 'en-GB',
    viewport: { width: 390, height: 844 },
    reducedMotion: 'reduce', // the work is measured, not the length of a movement
  })
  await context.addInitScript(watchPage)
  const page = context.pages()[0] ?? (await context.newPage())
  const devtools = await context.newCDPSession(page)

  const stage = {
    runs,
    site,
    page,
    devtools,

    open: (path) => page.goto(address + path),

    /** Opens a page; answers after how many ms its content was there. */
    async visit(path) {
      await stage.open(path)
      return page.evaluate(() => shown[0])
    },

    async forgetEverything() {
      await page.goto('about:blank')
      await devtools.send('Network.clearBrowserCache')
      await devtools.send('Storage.clearDataForOrigin', { origin: address, storageTypes: 'all' })
    },

    /** The processor is so many times slower while the job runs. */
    async slowed(rate, job) {
      await devtools.send('Emulation.setCPUThrottlingRate', { rate })
      try {
        return await job()
      } finally {
        await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 })
      }
    },

    async ask(method, path, data) {
      const token = await page.evaluate(() => localStorage.getItem('auth_token'))
      const headers = { Authorization: `Bearer ${token}` }
      const answer = await context.request.fetch(`${address}/api${path}`, { method, headers, data })
      if (!answer.ok()) throw new Error(`${method} ${path}: ${answer.status()}`)
      return answer.json().catch(() => null)
    },

    /** Signs in, with everything there is in the cache. Answers the chat of 20,000 messages. */
    signIn() {
      return (signedIn ??= enter())
    },

    async close() {
      await context.close()
      await server.close()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }

  let signedIn
  async function enter() {
    await stage.forgetEverything()
    await stage.visit('/')
    await stage.ask('POST', '/test/heavy', {})
    const press = (name) => page.getByRole('button', { name, exact: true }).click()
    await press('Sign in with a password')
    await page.getByLabel('Nickname').fill('heavy')
    await page.getByLabel('Password', { exact: true }).fill('heavy123')
    await press('Sign in')
    await page.locator('[aria-setsize="500"]').first().waitFor()
    await page.waitForTimeout(2000) // until the list is in the cache
    console.log('Filling the cache ...')
    await stage.open('/cache/')
    const { count, longest } = await page.evaluate(async () => {
      await cache.open()
      return cache.fill()
    })
    if (count < 60_000) throw new Error(`Only ${count} messages are in the cache`)
    return longest
  }
  return stage
}
