// The home screen: what happens elsewhere shows in the list, and the list stays as its user left it.
import { expect, inject, it } from 'vitest'
import { Talker } from './talker'

const phone = { hasTouch: true, isMobile: true }
const tablet = { wide: { width: 1180, height: 820 }, upright: { width: 820, height: 1180 } }
const newWorld = () => crypto.randomUUID()

class Person extends Talker {
  private readonly list = () => this.page.getByRole('list', { name: 'Chats' })
  private readonly chat = (name: string) => this.list().getByRole('button', { name })

  /** The chats near the screen, from the top */
  chats = () => this.list().getByRole('listitem').allInnerTexts()
  reads = (name: string) => this.chat(name).innerText()
  isMuted = async (name: string) => (await this.chat(name).locator('.lucide-bell-off').count()) > 0

  goesBack = () => this.page.goBack()
  isAt = (path: string) => this.page.waitForURL((url) => url.pathname === path)
  searches = (text: string) => this.page.getByRole('searchbox').fill(text)
  searchesFor = () => this.page.getByRole('searchbox').inputValue()
  isSearching = () => this.page.getByRole('searchbox').evaluate((field) => field.matches(':focus'))
  /** By an Enter that the input method takes for itself */
  async choosesSign() {
    const keyboard = await this.page.context().newCDPSession(this.page)
    const enter = { key: 'Enter', windowsVirtualKeyCode: 229 }
    await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter })
  }

  /** Moves a finger over the chat, and lifts it. */
  async drags(name: string, x: number) {
    const box = await this.chat(name).boundingBox()
    const devtools = await this.page.context().newCDPSession(this.page)
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...at: number[]) =>
      devtools.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: at.map((moved) => ({ x: box!.x + 200 + moved, y: box!.y + 20 })),
      })
    await touch('touchStart', 0)
    await touch('touchMove', x / 2)
    await touch('touchMove', x)
    await touch('touchEnd')
  }

  /** From now on no request gets an answer, and the local database does not open. */
  async losesEverything() {
    await this.page.route(/\/api\/|worker/, () => {})
  }
  hasSnapshot = () =>
    this.page.evaluate(
      () => 'parlivo-chat-list-v1' in localStorage && 'parlivo-community-list-v1' in localStorage,
    )

  async goesToLast() {
    await this.list().evaluate((list) => list.parentElement?.scrollTo(0, list.scrollHeight))
    await this.list().locator('[aria-posinset="500"]').getByRole('button').focus()
  }
  hasInView = (place: number) => this.list().locator(`[aria-posinset="${place}"]`).waitFor()
  taps = (name: string) => this.chat(name).click()
  async deletes(name: string) {
    await this.chat(name).click({ button: 'right' })
    await this.page.getByRole('menuitem', { name: 'Delete' }).click()
    await this.presses('Delete')
  }
  async forwards(text: string) {
    await this.row(text).click()
    await this.page.getByRole('menuitem', { name: 'Forward', exact: true }).click()
    await this.forwarding().waitFor()
  }
  private readonly forwarding = () => this.page.getByRole('region', { name: 'Forward' })
  sendsThemOn = () => this.forwarding().getByRole('button', { name: 'Send' }).click()
  sendsThemOnByKey = () => this.forwarding().getByRole('button', { name: 'Send' }).press('Enter')
  hasForwarded = () => this.forwarding().waitFor({ state: 'detached' })
  /** Takes its time, as a hand does: Back at once would still belong to what was open before. */
  async turnsTablet(way: keyof typeof tablet) {
    await this.page.setViewportSize(tablet[way])
    await this.page.waitForTimeout(500)
  }
  isWithNobody = () => this.field().waitFor({ state: 'detached' })
  hasFocusIn = (name: string) =>
    this.page.evaluate((start) => document.activeElement?.textContent.startsWith(start), name)
  hasKeysIn = (chat: string) =>
    this.page.getByRole('region', { name: chat }).and(this.page.locator(':focus')).waitFor()
  pressesKey = (key: string) => this.page.keyboard.press(key)
  /** Of the chat that has the focus */
  place = async () => Number(await this.page.locator('li:focus-within').getAttribute('aria-posinset'))
}

it('shows who types, brings their chat to the top, and counts what is unread until it is opened', async () => {
  const world = newWorld()
  const [anna, ben] = await Promise.all([Person.signsIn('anna', world), Person.signsIn('ben', world)])
  await ben.opens('Анна Соколова')
  await ben.types('Are you')
  await expect.poll(() => anna.reads('Ben Carter')).toContain('Typing…')
  await ben.writes('Are you coming?')
  await expect
    .poll(async () => (await anna.chats())[1])
    .toMatch(/Ben Carter[^]+Are you coming\?\s+Message:\s+2$/)
  expect((await anna.chats())[0]).toContain('Максим') // pinned
  await anna.opensAndReads('Ben Carter')
  await anna.leaves()
  await expect.poll(() => anna.reads('Ben Carter')).toMatch(/coming\?$/)
})

it('mutes a chat by a swipe that goes far enough, and opens it by a tap only', async () => {
  const anna = await Person.signsIn('anna', newWorld(), phone)
  await anna.drags('Ben Carter', -95)
  await anna.drags('Тамара', -96)
  await expect.poll(() => anna.isMuted('Тамара')).toBe(true)
  expect(await anna.isMuted('Ben Carter')).toBe(false)
  await anna.isAt('/messenger')
  await anna.reloads()
  await expect.poll(() => anna.isMuted('Тамара')).toBe(true)
  await anna.drags('Тамара', -200)
  await expect.poll(() => anna.isMuted('Тамара')).toBe(false)
  await anna.opens('Тамара')
})

it('keeps search and filter under an open chat, after which Back closes the search, then leaves', async () => {
  const anna = await Person.signsIn('anna', newWorld())
  await anna.goesToContacts()
  await anna.isAt('/contacts')
  await anna.presses('Chats')
  await anna.presses('Direct')
  await anna.presses('Search')
  await anna.searches('ca')
  await expect.poll(async () => (await anna.chats()).length).toBe(1)
  await anna.opens('Ben Carter')
  await anna.leaves()
  expect([await anna.searchesFor(), (await anna.chats()).length]).toEqual(['ca', 1])
  await anna.searches('nobody')
  await anna.sees('Nothing found')
  await anna.goesBack()
  await anna.sees('Ben Carter')
  await anna.goesBack()
  await anna.isAt('/contacts')
})

it('opens the first chat that was found by Enter, but not by the one that chooses a sign', async () => {
  const anna = await Person.signsIn('anna', newWorld())
  await anna.presses('Search')
  await anna.searches('carter')
  await expect.poll(async () => (await anna.chats()).length).toBe(1)
  await anna.choosesSign()
  expect(await anna.isSearching()).toBe(true)
  await anna.pressesKey('Enter')
  await anna.isWith('Ben Carter')
})

it('shows the chats of last time before anything answers', async () => {
  const anna = await Person.signsIn('anna', newWorld())
  await expect.poll(anna.hasSnapshot).toBe(true)
  await anna.losesEverything()
  await anna.reloads()
  await expect.poll(async () => (await anna.chats()).length).toBe(11)
})

it('reaches the last of 500 chats, goes through them by key, and comes back to them', async () => {
  const world = newWorld()
  await fetch(`${inject('address')}/api/test/heavy`, {
    method: 'POST',
    headers: { Cookie: `world=${world}`, 'Content-Type': 'application/json' },
    body: '{}',
  })
  const heavy = await Person.signsIn('heavy', world)
  await heavy.sees('Olivia Parker')
  await heavy.goesToLast()
  await expect.poll(heavy.place).toBe(500)
  for (let step = 0; step < 30; step += 1) await heavy.pressesKey('ArrowUp')
  expect(await heavy.place()).toBe(470)
  await heavy.presses('Settings')
  await heavy.isAt('/settings')
  await heavy.goesBack()
  await heavy.hasInView(470)
})

it('leaves the keys with the open chat beside the list, and shows no chat once that is deleted', async () => {
  const anna = await Person.signsIn('anna', newWorld(), { viewport: { width: 1400, height: 900 } })
  await anna.presses('Search')
  await anna.searches('carter')
  await anna.taps('Ben Carter')
  await anna.canWrite()
  await anna.pressesKey('Escape')
  await expect.poll(async () => (await anna.chats()).length).toBeGreaterThan(1)
  await anna.canWrite()
  await anna.taps('Board games')
  await anna.hasKeysIn('Board games')
  await anna.taps('Ben Carter')
  await anna.canWrite()
  await anna.deletes('Ben Carter')
  await anna.isWithNobody()
  await expect.poll(() => anna.hasFocusIn('Максим')).toBe(true)
})

it('is in reach of whoever turns a tablet, after a search and while they choose for whom to forward', async () => {
  const anna = await Person.signsIn('anna', newWorld(), { viewport: tablet.wide })
  await anna.presses('Search')
  await anna.searches('carter')
  await anna.taps('Ben Carter')
  await anna.canWrite()
  await anna.turnsTablet('upright')
  await anna.goesBack()
  await anna.isAt('/messenger')

  await anna.turnsTablet('wide')
  await anna.opens('Ben Carter')
  await anna.forwards('Beautiful. Go home')
  await anna.turnsTablet('upright')
  await anna.isAt('/messenger')
  await anna.taps('Ben Carter')
  await anna.turnsTablet('wide')
  await anna.presses('Send')
  await anna.isWith('Ben Carter')
})

it('leaves the keys to the search that its user has begun while something is still being forwarded', async () => {
  const anna = await Person.signsIn('anna', newWorld(), { viewport: tablet.wide })
  await anna.opens('Ben Carter')
  await anna.forwards('Beautiful. Go home')
  for (const name of ['Максим', 'Тамара']) await anna.taps(name)
  await anna.meets('fault', { path: '/forward$', delay: 3000, times: 2 })
  await anna.sendsThemOn()
  await anna.presses('Search')
  await anna.hasForwarded()
  expect(await anna.isSearching()).toBe(true)
})

it('gives the keys to the open chat once somebody has found by key for whom to forward', async () => {
  const anna = await Person.signsIn('anna', newWorld(), { viewport: tablet.wide })
  await anna.opens('Ben Carter')
  await anna.forwards('Beautiful. Go home')
  await anna.presses('Search')
  await anna.searches('carter')
  await expect.poll(async () => (await anna.chats()).length).toBe(1)
  await anna.pressesKey('Enter')
  await anna.sendsThemOnByKey()
  await anna.hasForwarded()
  await anna.canWrite()
})
