// Reading a long chat: whatever comes in above or below, what is being read stays where it is.
import { expect, inject, it } from 'vitest'
import { Talker } from './talker'

const api = `${inject('address')}/api`
const peer = 'peer_0'

/**
 * Checks places on the screen and not just whether a text exists, since a list can hold the right
 * messages and still jump.
 */
class Reader extends Talker {
  /** Somebody with a chat of 20,000 messages, which is open. */
  static async inLongChat(): Promise<Reader> {
    const world = crypto.randomUUID()
    // The long chat has to be there before anybody signs in. The cookie names the world that it is
    // made in.
    await fetch(`${api}/test/heavy`, { method: 'POST', headers: { Cookie: `world=${world}` } })
    const reader = await Reader.signsIn('heavy', world)
    await reader.opens('Olivia Parker')
    await reader.row('').waitFor()
    return reader
  }

  /**
   * Goes straight to the service, past the client, but shares the page's cookies and so its world.
   */
  private async asks(method: 'GET' | 'POST', path: string, data?: object, token = '') {
    const headers = { Authorization: `Bearer ${token}` }
    const answer = await this.page.request.fetch(api + path, { method, headers, data })
    expect(answer.ok()).toBe(true)
    return answer
  }
  /**
   * The number of the open chat is the last part of the address, so a chat must be open.
   */
  private readonly chat = () => Number(this.page.url().split('/').at(-1))

  isOffered = (name: string) => this.page.getByRole('button', { name, exact: true }).waitFor()
  private readonly seesRow = (selector: string) =>
    expect
      .poll(async () => {
        const box = await this.page.locator(selector).last().boundingBox({ timeout: 1000 })
        // The whole row has to be inside the window, which is 844 high: one at 800 with a height
        // of 60 ends at 860 and does not count.
        return box !== null && box.y > 0 && box.y + box.height < 844
      })
      .toBe(true)
  reads = (text: string) => this.seesRow(`[data-message-id]:has-text("${text}")`)
  readsMessage = (id: number) => this.seesRow(`[data-message-id="${id}"]`)

  /** Does something, and answers by how much the message in the middle of the screen has moved since. */
  private async watches(something: () => Promise<unknown>) {
    // The wheel turns whatever is under the pointer, so the pointer has to be over the list.
    await this.page.mouse.move(100, 400)
    // Between two frames there may be none: when a page has come in, the list is put right as it is painted.
    const row = await this.page.waitForFunction(() => {
      const rows = [...document.querySelectorAll('[data-message-id]')]
      // The first row that ends below 400 is the one across the middle. The handle keeps to this
      // very element, which must stay in the document while it is measured.
      return rows.find((one) => one.getBoundingClientRect().bottom > 400)!
    })
    const place = () =>
      row.evaluate(
        (one) =>
          new Promise<number>((resolve) =>
            requestAnimationFrame(() => resolve(one.getBoundingClientRect().top)),
          ),
      )
    const before = await place()
    await something()
    // Answers a function, so that the caller can measure once or again and again. A positive
    // number means that the row has moved down.
    return async () => (await place()) - before
  }
  async scrolls(px: number) {
    // Turning the wheel up by 400 moves the rows down by 400, so moved() - px comes to 0. A
    // negative px goes towards newer messages.
    const moved = await this.watches(() => this.page.mouse.wheel(0, -px))
    await expect.poll(async () => Math.abs((await moved()) - px)).toBeLessThan(2)
  }
  /**
   * Measures only once, so what is passed in must itself wait until the change can be seen.
   */
  async readsOnWhile(something: () => Promise<unknown>) {
    const moved = await this.watches(something)
    expect(Math.abs(await moved())).toBeLessThan(2)
  }
  /** Lines get longer, so that what is read moves a little. */
  async readsOnInWideWindow() {
    const moved = await this.watches(() => this.page.setViewportSize({ width: 1366, height: 844 }))
    expect(Math.abs(await moved())).toBeLessThan(300)
  }

  hears = (body: string, times = 1) =>
    this.asks('POST', '/test/write', { user: peer, conversation_id: this.chat(), body, times })

  /** Answers, on another device, a message that was written long ago. */
  async answersFromElsewhere(body: string): Promise<number> {
    const login = await this.asks('POST', '/v1/auth/login', { login: 'heavy', password: 'heavy123' })
    const { access_token: token } = (await login.json()) as { access_token: string }
    const path = `/v1/chat/conversations/${this.chat()}/messages`
    // Takes the last of up to 500 messages as the old one, which counts on the service listing the
    // newest first.
    const page = await this.asks('GET', `${path}?limit=500`, undefined, token)
    const { data } = (await page.json()) as { data: { id: number }[] }
    const { id } = data.at(-1)!
    await this.asks('POST', path, { body, reply_to_message_id: id }, token)
    return id
  }
  tapsQuoteIn = (text: string) => this.row(text).getByRole('button').first().click()

  /** Answers a way to learn which message stands in the row that has just appeared. */
  async watchesRowOf(text: string) {
    // A handle to the element and not a search by text: if the list put a new row in its place,
    // isConnected would turn false.
    const row = (await this.row(text).elementHandle())!
    return () => row.evaluate((one) => one.isConnected && Number(one.getAttribute('data-message-id')))
  }
}

it('keeps the reading place while older messages come in above and new ones below', async () => {
  const reader = await Reader.inLongChat()
  // Forty times 400 are 16,000 pixels, far enough up for older pages to have to come in on the
  // way.
  for (let step = 0; step < 40; step += 1) await reader.scrolls(400)
  await reader.readsOnWhile(async () => {
    await reader.hears('Are you there?', 5)
    // The offer to jump shows that the new messages have reached the page; without this wait the
    // place might be measured too early.
    await reader.isOffered('Jump to latest messages')
  })
  await reader.scrolls(-400)
  await reader.presses('Jump to latest messages')
  await reader.reads('Are you there?')
  await reader.hears('Ah, there you are')
  await reader.reads('Ah, there you are')
})

it('keeps the reading place when a narrow window is maximised', async () => {
  const reader = await Reader.inLongChat()
  for (let step = 0; step < 4; step += 1) await reader.scrolls(400)
  await reader.readsOnInWideWindow()
})

it('goes to a message of long ago, and on from there while newer ones come in', async () => {
  const reader = await Reader.inLongChat()
  const id = await reader.answersFromElsewhere('Do you remember this?')
  await reader.reads('Do you remember this?')
  await reader.tapsQuoteIn('Do you remember this?')
  await reader.readsMessage(id)
  for (let step = 0; step < 10; step += 1) await reader.scrolls(-400)
  await reader.presses('Jump to latest messages')
  await reader.reads('Do you remember this?')
})

it('leaves a message in its row when the service has accepted it', async () => {
  const reader = await Reader.inLongChat()
  // The delay leaves time to take hold of the row while the message is still being sent.
  await reader.meets('fault', { method: 'POST', path: '/messages', delay: 3000 })
  await reader.writes('Is this you?')
  const messageInRow = await reader.watchesRowOf('Is this you?')
  const sending = await messageInRow()
  await expect.poll(messageInRow).not.toBe(sending)
  // A replaced row gives false, which also differs from the first number and ends the wait above,
  // but fails here.
  expect(await messageInRow()).toBeGreaterThan(0)
})
