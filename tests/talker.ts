// Somebody who writes to others: a phone of their own, signed in, with what people do in every chat.
import type { Browser, BrowserContextOptions, Locator, Page } from 'playwright-core'
import { expect, inject } from 'vitest'
import { openBrowser } from './browser'
import type { Phone } from './phone'

const passwords = { anna: 'anna123', ben: 'ben1234', grace: 'grace123', yanka: 'yanka123', heavy: 'heavy123' }
export type Nickname = keyof typeof passwords

/** What the app keeps on the device of somebody who has signed in. */
async function keptSession(nickname: Nickname, world: string): Promise<Record<string, string>> {
  const answer = await fetch(`${inject('address')}/api/v1/auth/login`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Cookie: `world=${world}` },
    body: JSON.stringify({ login: nickname, password: passwords[nickname] }),
  })
  const { access_token, refresh_token } = await answer.json()
  const claims = JSON.parse(Buffer.from(access_token.split('.')[1], 'base64url').toString())
  return { auth_token: access_token, auth_refresh_token: refresh_token, auth_user_id: claims.sub }
}

export class Talker {
  constructor(
    private readonly nickname: Nickname,
    protected readonly page: Page,
  ) {}

  /**
   * Begins with the chats, as on every day but the first. People who are to meet share a world. With a phone they use the
   * app, without one a browser, which all share unless somebody has one of their own.
   */
  static async signsIn<T extends Talker>(
    this: new (nickname: Nickname, page: Page) => T,
    nickname: Nickname,
    world: string,
    { phone, browser, ...options }: BrowserContextOptions & { phone?: Phone; browser?: Browser } = {},
  ): Promise<T> {
    const origin = inject('address')
    const session = await keptSession(nickname, world)
    const localStorage = Object.entries(session).map(([name, value]) => ({ name, value }))
    const context = await (browser ?? (await openBrowser())).newContext({
      locale: 'en-GB',
      viewport: { width: 390, height: 844 },
      reducedMotion: 'reduce',
      storageState: { cookies: [], origins: [{ origin, localStorage }] },
      ...options,
    })
    await context.addCookies([{ name: 'world', value: world, url: origin }])
    context.setDefaultTimeout(15_000)
    phone?.remembers(session)
    await phone?.runs(context)
    const talker = new this(nickname, await context.newPage())
    await talker.page.goto(`${origin}/messenger`)
    return talker
  }

  protected readonly field = () => this.page.getByRole('textbox', { name: 'Message' })
  protected readonly row = (text: string) =>
    this.page.locator('[data-message-id]').filter({ hasText: text }).last()

  presses = (name: string) => this.page.getByRole('button', { name, exact: true }).click()
  /** Until they are there: the chat list names the same people. */
  async goesToContacts() {
    await this.page.getByRole('button', { name: /Contacts/ }).click() // it also tells how many people ask to be one
    await this.page.getByRole('heading', { name: 'Contacts', exact: true }).waitFor()
  }
  /** The chat list under an open chat has the same texts, out of sight. */
  sees = (text: string) => this.page.getByText(text).filter({ visible: true }).first().waitFor()

  async opens(name: string) {
    await this.page.getByRole('button', { name }).first().click()
    await this.isWith(name)
  }
  /** Completes when the service knows it. By then everything that came before is in the cache. */
  async opensAndReads(name: string) {
    const marked = this.page.waitForResponse((answer) => answer.url().endsWith('/read'))
    await this.opens(name)
    await marked
  }
  /** The chat is open, though the one before may still be sliding away. */
  isWith = (name: string) =>
    this.page.getByRole('region', { name }).getByRole('textbox', { name: 'Message' }).waitFor()
  async leaves() {
    await this.presses('Back')
    await this.field().waitFor({ state: 'detached' })
  }
  reloads = () => this.page.reload()
  /** The browser would not ask whether to leave: what was sent outlives the page. */
  canLeave = (can = true) =>
    expect
      .poll(() => this.page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true }))))
      .toBe(can)
  /** Beside this one, in the same browser */
  async opensWindow(): Promise<this> {
    const page = await this.page.context().newPage()
    await page.goto(this.page.url())
    return new (this.constructor as new (nickname: Nickname, page: Page) => this)(this.nickname, page)
  }

  types = (text: string) => this.field().fill(text)
  /** Whatever has the focus */
  typesOn = (text: string) => this.page.keyboard.type(text)
  /** As with a phone's keyboard, which hands over each word when it has ended. */
  async composes(text: string) {
    const keyboard = await this.page.context().newCDPSession(this.page)
    await keyboard.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  }
  hasTyped = (text: string) => expect.poll(() => this.field().inputValue()).toBe(text)
  /** The field has the focus, or gets it soon. */
  canWrite = () => expect.poll(() => this.field().evaluate((field) => field.matches(':focus'))).toBe(true)
  async writes(text: string) {
    await this.types(text)
    await this.presses('Send')
  }

  /** Taps once more, and means it: two quick taps are one. */
  protected async tapsAgain(target: Locator) {
    await this.page.waitForTimeout(500)
    await target.click()
  }

  /** Turns one of the local service's switches, for this person. */
  private async turns(name: string, how: object) {
    const data = { user: this.nickname, ...how }
    const answer = await this.page.request.post(`${inject('address')}/api/test/${name}`, { data })
    expect(answer.ok()).toBe(true)
  }
  meets = (trouble: 'fault' | 'silent' | 'close-sockets', how: object) => this.turns(trouble, how)
  writesOften = (to: Nickname, body: string, times: number) => this.turns('write', { to, body, times })
}
