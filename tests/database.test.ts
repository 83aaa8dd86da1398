// The local database on a real browser's files: what survives a reload, who holds it, what a sign-out leaves.
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BrowserContext, Page } from 'playwright-core'
import { build, preview, type InlineConfig, type PreviewServer } from 'vite'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { openBrowser } from './browser'

/**
 * The built page goes into a directory of its own outside the project, removed at the end.
 */
const outDir = mkdtempSync(join(tmpdir(), 'database-'))
/**
 * The project's own Vite configuration is not read, so the alias "@", which the page imports
 * through, is set here again. Port 0 lets the system choose a free one, and openTab() asks the
 * server which it was. emptyOutDir is explicit because the directory lies outside the root.
 */
const config: InlineConfig = {
  configFile: false,
  logLevel: 'warn',
  root: fileURLToPath(new URL('./databasePage', import.meta.url)),
  resolve: { alias: { '@': fileURLToPath(new URL('../src', import.meta.url)) } },
  worker: { format: 'es' },
  build: { outDir, emptyOutDir: true },
  preview: { host: 'localhost', port: 0 },
}
let server: PreviewServer
let context: BrowserContext

beforeAll(async () => {
  await build(config)
  server = await preview(config)
})
afterAll(async () => {
  // If the build failed there is no server to close, but the directory still has to go.
  await server?.close()
  rmSync(outDir, { recursive: true })
})
beforeEach(async () => {
  const browser = await openBrowser()
  // A new context has storage of its own, so a test begins without files, while the tabs within
  // one test share theirs. Vitest runs the returned function after the test.
  context = await browser.newContext()
  return () => context.close()
})

async function openTab(userId = 'anna'): Promise<Page> {
  const page = await context.newPage()
  await page.goto(`http://localhost:${(server.httpServer.address() as AddressInfo).port}`)
  await signIn(page, userId)
  return page
}

async function signIn(page: Page, userId = 'anna') {
  // The page's module sets the global when it has run. A reload takes it away again, so signing in
  // after one has to wait as well.
  await page.waitForFunction(() => 'database' in globalThis)
  await page.evaluate((id) => database.initDatabase(id), userId)
}

const note = (page: Page, word: string) =>
  page.evaluate(async (nickname) => {
    const statement = "INSERT INTO user_profiles (user_id, nickname, updated_at) VALUES (?1, ?1, 'now')"
    // The database is asked for at every call, as a sign-out in between may have replaced it. The
    // word fills both user_id and nickname.
    await (await database.getDatabase()).run(statement, [nickname])
  }, word)

const notes = (page: Page) =>
  page.evaluate(async () => {
    const found = await (await database.getDatabase()).query('SELECT nickname FROM user_profiles')
    return found.values.map(({ nickname }) => nickname)
  })

const files = (page: Page) =>
  page.evaluate(async () => {
    const names: string[] = []
    // Lists the top level of the origin's private file system, where the database keeps its files.
    for await (const name of (await navigator.storage.getDirectory()).keys()) names.push(name)
    return names
  })

it('keeps what was written over a reload, and nothing after a sign-out', async () => {
  const page = await openTab()
  await note(page, 'first')
  for (const word of ['second', 'third']) {
    await page.reload()
    // Signs in as the same user again; under another name the earlier notes would be gone.
    await signIn(page)
    await note(page, word)
  }
  expect(await notes(page)).toEqual(['first', 'second', 'third'])

  await page.evaluate(() => database.deleteDatabase())
  expect(await files(page)).toEqual([])
  // Another user on the same device must find nothing of the first.
  await signIn(page, 'ben')
  expect(await notes(page)).toEqual([])
})

it('takes the place of what a sign-out could not delete', async () => {
  const page = await openTab()
  await note(page, 'of anna')
  // Leaves without deleting, so the files of anna are still there when ben signs in.
  await page.reload()
  await signIn(page, 'ben')
  await expect.poll(() => files(page)).toEqual(['parlivo_messenger_ben'])
})

it('belongs to the first tab, which lets go of it when the second signs out', async () => {
  const first = await openTab()
  await note(first, 'first')
  const second = await openTab()
  expect(await second.evaluate(() => database.hasCache())).toBe(false)
  // The second tab gets an empty answer and no error, so its callers can go on without stored
  // data.
  expect(await notes(second)).toEqual([])
  expect(await notes(first)).toEqual(['first'])

  await second.evaluate(() => database.deleteDatabase('anna'))
  // The files are gone although the first tab had them open: it has to let go when the other asks.
  expect(await files(second)).toEqual([])
  expect(await notes(first)).toEqual([])
  expect(await files(second)).toEqual([]) // the first tab has not made it anew

  await first.evaluate(() => database.deleteDatabase('anna'))
  // Having lost its database does not spoil the first tab for the next user.
  await signIn(first, 'ben')
  await note(first, 'of ben')
  expect(await notes(first)).toEqual(['of ben'])
})

it('is not waited for when the tab that has it was put to sleep by the browser', async () => {
  const first = await openTab()
  await first.evaluate(() => {
    // Its reader went to another website and came back.
    for (const step of ['pagehide', 'pageshow'])
      dispatchEvent(new PageTransitionEvent(step, { persisted: true }))
  })
  const devtools = await context.newCDPSession(first)
  // The debugger has to be enabled before it can pause. From then on the first tab runs no script
  // and cannot answer the second.
  await devtools.send('Debugger.enable')
  await devtools.send('Debugger.pause')
  // Taken before the tab opens, so loading the page counts towards the limit too.
  const since = performance.now()
  const second = await openTab()
  expect(await second.evaluate(() => database.hasCache())).toBe(false)
  expect(performance.now() - since).toBeLessThan(9000) // it is patient for ten seconds
})

it('goes without at once where the browser cannot open files that way', async () => {
  await context.route('**/*.js', async (route) => {
    const answer = await route.fetch()
    // As in browsers whose handles close later than they say. Whoever waits there waits for ever.
    const old = `globalThis.setTimeout = () => 0
    if (globalThis.FileSystemSyncAccessHandle) {
      const { close } = FileSystemSyncAccessHandle.prototype
      FileSystemSyncAccessHandle.prototype.close = async function () { close.call(this) }
    }`
    // Put in front of every script, so the changes are in place before any of the page's own code
    // runs. The handles exist in workers only, hence the condition in the text. With timers that
    // never fire, a way out that relies on a timeout would hang.
    await route.fulfill({ response: answer, body: `${old};${await answer.text()}` })
  })
  const page = await openTab()
  expect(await page.evaluate(() => database.hasCache())).toBe(false)
})
