// Reading a long chat: whatever comes in above or below, what is being read stays where it is.
import type { Page } from 'playwright-core'
import { expect, inject, it } from 'vitest'
import { openBrowser } from './browser'

const address = inject('address')

class Reader {
  private constructor(private readonly page: Page) {}

  /** The account with the longest chat, in a world of its own, with that chat open. */
  static async opens(): Promise<Reader> {
    const context = await (
      await openBrowser()
    ).newContext({ locale: 'en-GB', viewport: { width: 390, height: 844 }, reducedMotion: 'reduce' })
    await context.addCookies([{ name: 'world', value: crypto.randomUUID(), url: address }])
    context.setDefaultTimeout(10_000)
    const page = await context.newPage()
    const reader = new Reader(page)
    await reader.asks('POST', '/test/heavy')
    await page.goto(`${address}/login`)
    await reader.presses('Sign in with password')
    await page.getByLabel('Nickname').fill('heavy')
    await page.getByLabel('Password', { exact: true }).fill('heavy123')
    await reader.presses('Sign in')
    await page.getByRole('button', { name: 'Olivia Parker' }).first().click()
    await reader.row().waitFor()
    return reader
  }

  private readonly row = (text = '') =>
    this.page.locator('[data-message-id]').filter({ hasText: text }).last()

  private async asks(method: 'GET' | 'POST', path: string, data?: object, token = '') {
    const headers = { Authorization: `Bearer ${token}` }
    const answer = await this.page.request.fetch(`${address}/api${path}`, { method, headers, data })
    expect(answer.ok()).toBe(true)
    return answer
  }
  private readonly conversationId = () => Number(this.page.url().split('/').at(-1))

  presses = (name: string) => this.page.getByRole('button', { name, exact: true }).click()
  isOffered = (name: string) => this.page.getByRole('button', { name, exact: true }).waitFor()
  sees = (text: string) => this.seesRow(() => this.row(text).boundingBox())
  private seesRow = (find: () => Promise<{ y: number; height: number } | null>) =>
    expect
      .poll(async () => {
        const box = await find()
        return box !== null && box.y > 0 && box.y + box.height < 844
      })
      .toBe(true)

  /** Does something, and answers by how much the message in the middle of the screen moved meanwhile. */
  private async watches(something: () => Promise<unknown>) {
    await this.page.mouse.move(100, 400)
    const row = await this.page.evaluateHandle(() => {
      const rows = [...document.querySelectorAll('[data-message-id]')]
      return rows.find((one) => one.getBoundingClientRect().bottom > 400)!
    })
    const place = () => row.evaluate((one) => one.getBoundingClientRect().top)
    const before = await place()
    await something()
    return async () => Math.round((await place()) - before)
  }
  async scrolls(px: number) {
    const moved = await this.watches(() => this.page.mouse.wheel(0, -px))
    await expect.poll(async () => Math.abs((await moved()) - px)).toBeLessThan(2)
  }
  async readsOnWhile(something: () => Promise<unknown>) {
    const moved = await this.watches(something)
    expect(Math.abs(await moved())).toBeLessThan(2)
  }

  hears = (body: string, times = 1) =>
    this.asks('POST', '/test/write', {
      ...{ user: 'peer_0', conversation_id: this.conversationId(), body, times },
    })

  /** Answers, on another device, a message that was written long ago. */
  async answersFromElsewhere(body: string): Promise<number> {
    const login = await this.asks('POST', '/v1/auth/login', { login: 'heavy', password: 'heavy123' })
    const { access_token: token } = (await login.json()) as { access_token: string }
    const path = `/v1/chat/conversations/${this.conversationId()}/messages`
    const page = await this.asks('GET', `${path}?limit=500`, undefined, token)
    const { data } = (await page.json()) as { data: { id: number }[] }
    const { id } = data.at(-1)!
    await this.asks('POST', path, { body, reply_to_message_id: id }, token)
    return id
  }
  tapsQuoteIn = (text: string) => this.row(text).getByRole('button').first().click()
  seesMessage = (id: number) =>
    this.seesRow(() => this.page.locator(`[data-message-id="${id}"]`).boundingBox({ timeout: 1000 }))

  slowsDown = (path: string, delay: number) =>
    this.asks('POST', '/test/fault', { method: 'POST', path, delay })
  async writes(text: string) {
    await this.page.getByRole('textbox', { name: 'Message' }).fill(text)
    await this.presses('Send')
    const row = (await this.row(text).elementHandle())!
    return {
      id: () => row.evaluate((one) => (one.isConnected ? Number(one.getAttribute('data-message-id')) : 0)),
    }
  }
}

it('keeps the reading place while older messages come in above and new ones below', async () => {
  const reader = await Reader.opens()
  for (let step = 0; step < 40; step += 1) await reader.scrolls(400)
  await reader.readsOnWhile(async () => {
    await reader.hears('Are you there?\nHello?', 5)
    await reader.isOffered('Jump to latest messages')
  })
  await reader.scrolls(-400)
  await reader.presses('Jump to latest messages')
  await reader.sees('Are you there?')
  await reader.hears('Ah, there you are')
  await reader.sees('Ah, there you are')
})

it('goes to a message of long ago, and from there on to the newest', async () => {
  const reader = await Reader.opens()
  const id = await reader.answersFromElsewhere('Do you remember this?')
  await reader.sees('Do you remember this?')
  await reader.tapsQuoteIn('Do you remember this?')
  await reader.seesMessage(id)
  for (let step = 0; step < 10; step += 1) await reader.scrolls(-400)
  await reader.presses('Jump to latest messages')
  await reader.sees('Do you remember this?')
})

it('leaves a message in its place when the service has accepted it', async () => {
  const reader = await Reader.opens()
  await reader.slowsDown('/messages', 500)
  const message = await reader.writes('Is this you?')
  const id = await message.id()
  await expect.poll(message.id).not.toBe(id)
  expect(await message.id()).toBeGreaterThan(0)
})
