// Windows that are open when a new version takes the files of theirs off the server.
import type { Page } from 'playwright-core'
import { expect, inject, it } from 'vitest'
import { openBrowser } from './browser'

const address = inject('address')
/** For the whole client, on a slow machine */
const timeout = 40_000

class Visitor {
  constructor(private readonly page: Page) {}

  static async arrives({ savesData = false } = {}): Promise<Visitor> {
    const context = await (await openBrowser()).newContext({ locale: 'en-GB' })
    await context.addCookies([{ name: 'world', value: crypto.randomUUID(), url: address }])
    context.setDefaultTimeout(15_000)
    if (savesData)
      await context.addInitScript(() =>
        Object.defineProperty(navigator, 'connection', { value: { saveData: true } }),
      )
    const page = await context.newPage()
    await page.goto(`${address}/login`)
    return new Visitor(page)
  }

  /** The database's engine comes last. */
  hasWholeClient = () =>
    this.page.waitForResponse(/sqlite.*wasm$/, { timeout }).then((answer) => answer.finished())

  /** Data is saved: it loads nothing more until it is needed. */
  isReadyToSignIn = () => this.page.waitForLoadState('networkidle', { timeout })

  /** The new version came while the page was opening: it has no more than what draws it. */
  async opensTooLate() {
    let pages = 0
    this.page.on('request', (request) => (pages += Number(request.isNavigationRequest())))
    await this.page.route(/assets.(axios|catalogue)/, (route) =>
      pages === 1 ? route.fulfill({ status: 404 }) : route.continue(),
    )
    await this.page.reload()
  }

  /** Only a page that is loaded from now on gets its files. */
  async missesNewVersion() {
    let isOld = true
    this.page.on('request', (request) => (isOld &&= !request.isNavigationRequest()))
    await this.page.route('**/assets/**', (route) =>
      isOld ? route.fulfill({ status: 404 }) : route.continue(),
    )
  }

  /** For the first seconds of the page the server lacks some of its files, and somebody wants them. */
  async tapsTooEarly(name: RegExp, files: RegExp) {
    await this.page.route(files, (route) => route.fulfill({ status: 404 }))
    await this.page.reload()
    await this.presses(name)
    await this.sees('Reload the page')
    await this.page.unroute(files)
    await this.page.waitForFunction(() => !document.querySelector('template')?.content.firstElementChild)
  }

  /** Answers how long each page waited for a file that it did not get, before it was loaded anew. */
  async waitsFor(path: string, files: RegExp, times: number) {
    const pauses: number[] = []
    let missedAt: number | null = null
    this.page.on('request', (request) => {
      if (!request.isNavigationRequest() || missedAt === null) return
      pauses.push(performance.now() - missedAt)
      missedAt = null
    })
    await this.page.route(files, (route) => {
      missedAt ??= performance.now()
      return route.fulfill({ status: 404 })
    })
    await this.page.goto(address + path)
    await expect.poll(() => pauses.length, { timeout: 20_000 }).toBe(times)
    await this.page.unroute(files)
    return pauses
  }

  presses = (name: string | RegExp) => this.page.getByRole('button', { name }).click()
  sees = (text: string) => this.page.getByText(text).filter({ visible: true }).first().waitFor()
  async triesToSignIn() {
    await this.presses('Sign in with a password')
    await this.page.getByLabel('Nickname').fill('anna')
    await this.page.getByLabel('Password', { exact: true }).fill('anna123')
    await this.page.getByRole('button', { name: 'Sign in', exact: true }).click()
  }
  async signsIn() {
    await this.triesToSignIn()
    await this.page.locator('[aria-setsize]').first().waitFor()
  }

  /** Whether this is still the page that was opened first */
  marksPage = () => this.page.evaluate(() => void (document.title = 'old'))
  isOnOldPage = async () => (await this.page.title()) === 'old'
  hasDatabase = () =>
    this.page.evaluate(async () => {
      for await (const _ of (await navigator.storage.getDirectory()).keys()) return true
      return false
    })
}

it('a window that has the whole client goes on as before', async () => {
  const anna = await Visitor.arrives()
  await anna.hasWholeClient()
  await anna.missesNewVersion()
  await anna.marksPage()
  await anna.signsIn()
  await expect.poll(anna.hasDatabase).toBe(true)
  await anna.presses(/Contacts$/)
  await anna.sees('Add as friends')
  await anna.presses('Settings')
  await anna.sees('Privacy and access')
  expect(await anna.isOnOldPage()).toBe(true)
})

it('one that has not lets its user in all the same, and then leaves it to them when it is loaded anew', async () => {
  const anna = await Visitor.arrives({ savesData: true })
  await anna.isReadyToSignIn()
  await anna.missesNewVersion()
  await anna.marksPage()
  await anna.signsIn()
  expect(await anna.isOnOldPage()).toBe(false)

  await anna.missesNewVersion()
  await anna.marksPage()
  await anna.presses(/Contacts$/)
  await anna.sees('Reload the page')
  expect(await anna.isOnOldPage()).toBe(true)
})

it('one that could not even ask for a sign-in is loaded anew, and lets its user in then', async () => {
  const anna = await Visitor.arrives({ savesData: true })
  await anna.opensTooLate()
  await anna.marksPage()
  await anna.triesToSignIn()
  await expect.poll(anna.isOnOldPage).toBe(false)
  await anna.signsIn()
})

it('what somebody has tapped too early is there later', async () => {
  const anna = await Visitor.arrives()
  await anna.signsIn()
  await anna.tapsTooEarly(/Contacts$/, /assets.ContactsPage/)
  await anna.missesNewVersion()
  await anna.marksPage()
  await anna.presses(/Contacts$/)
  await anna.sees('Add as friends')
  expect(await anna.isOnOldPage()).toBe(true)
})

it.each([
  ['the first script', /assets.index.*js/],
  ['the first screen', /assets.RulesPage/],
])(
  'a page for which the server lacks %s is loaded anew ever less often, until it opens',
  async (_, files) => {
    const visitor = await Visitor.arrives()
    const [, second] = await visitor.waitsFor('/rules', files, 2)
    expect(second).toBeGreaterThan(3900) // twice the first one, which a busy machine only makes longer
    await visitor.sees('Rules')
  },
)
