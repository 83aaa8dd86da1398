// What a session leaves on the device, and what it needs to begin and to go on.
import type { Page } from 'playwright-core'
import { expect, inject, it } from 'vitest'
import { openBrowser } from './browser'

const address = inject('address')

/** A browser that several people use one after the other, or in two windows. */
class Device {
  constructor(private readonly page: Page) {}

  static async isNew(): Promise<Device> {
    const context = await (await openBrowser()).newContext({ locale: 'en-GB' })
    await context.addCookies([{ name: 'world', value: crypto.randomUUID(), url: address }])
    context.setDefaultTimeout(15_000)
    return new Device(await context.newPage())
  }
  opensWindow = async () => new Device(await this.page.context().newPage())

  async presses(name: string) {
    await this.page.bringToFront() // behind another window it is drawn so seldom that a press takes seconds
    await this.page.getByRole('button', { name, exact: true }).click()
  }
  visits = (path: string) => this.page.goto(address + path)
  isAt = (path: string) => this.page.waitForURL(address + path)
  sees = (text: string) => this.page.getByText(text).filter({ visible: true }).first().waitFor()
  seesNo = async (text: string) =>
    expect(await this.page.getByText(text).filter({ visible: true }).count()).toBe(0)

  async letsIn(nickname: string, password: string) {
    await this.visits('/login')
    await this.signsIn(nickname, password)
  }
  async signsIn(nickname: string, password: string) {
    await this.presses('Sign in with a password')
    await this.page.getByLabel('Nickname').fill(nickname)
    await this.page.getByLabel('Password', { exact: true }).fill(password)
    const connected = this.page.waitForEvent('websocket')
    await this.presses('Sign in')
    await connected
  }
  async signsOut() {
    await this.presses('Account')
    await this.presses('Выйти из аккаунта')
    await this.showsSignIn()
  }
  async registers(nickname: string, password: string) {
    await this.visits('/login')
    await this.presses('Sign in with a password')
    await this.presses('Sign up')
    const isFree = this.page.waitForResponse(/nickname-available/) // while it is asked, the button rests
    await this.page.getByLabel('Nickname', { exact: true }).last().fill(nickname)
    for (const label of ['Password', 'Confirm your password'])
      await this.page.getByLabel(label, { exact: true }).last().fill(password)
    await isFree
    await this.presses('Sign up')
    await this.sees('Pick a nickname')
  }

  async drafts(name: string, text: string) {
    await this.page.getByRole('button', { name }).first().click()
    await this.page.getByRole('textbox', { name: 'Message' }).fill(text)
    await expect.poll(() => this.keeps()).toContain(text)
  }
  /** All that the browser's storage holds */
  keeps = () => this.page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]))

  /** From now on the browser answers no question after files. */
  losesFiles = () =>
    this.page.addInitScript(() => {
      IDBFactory.prototype.open = () => new EventTarget() as IDBOpenDBRequest
      StorageManager.prototype.getDirectory = () => new Promise(() => {})
    })

  showsChats = () => this.page.getByRole('button', { name: 'Chats', exact: true }).waitFor()
  showsSignIn = () => this.page.waitForURL(`${address}/login`)

  /** From now on no request gets an answer; the app itself comes from the device. */
  losesService = () => this.page.route('**/api/**', () => {})
  startsAgain = () => this.page.reload()
  getsAnotherPage = () => this.page.waitForEvent('domcontentloaded')
  connects = () => this.page.waitForRequest('**/ws-ticket')

  /** Turns one of the local service's switches. */
  async switches(name: string, data: object) {
    expect((await this.page.request.post(`${address}/api/test/${name}`, { data })).ok()).toBe(true)
  }

  /** Whether this text stands anywhere in the files that the app keeps on the device. */
  holds = (text: string) =>
    this.page.evaluate(async (wanted) => {
      async function isIn(folder: FileSystemDirectoryHandle): Promise<boolean> {
        for await (const entry of folder.values()) {
          if (entry instanceof FileSystemDirectoryHandle) {
            if (await isIn(entry)) return true
          } else if ((await (await (entry as FileSystemFileHandle).getFile()).text()).includes(wanted))
            return true
        }
        return false
      }
      return isIn(await navigator.storage.getDirectory())
    }, text)
}

it('leaves the next person nothing, though its user signs out where no chat was opened', async () => {
  const device = await Device.isNew()
  await device.letsIn('anna', 'anna123')
  await device.drafts('Ben Carter', 'Nobody may read this yet')
  await device.visits('/settings')
  await device.signsOut()
  await expect.poll(() => device.keeps()).toBe('[{},{}]')

  await device.signsIn('maxim', 'maxim123')
  await device.sees('Анна Соколова')
  await device.seesNo('Draft')
})

it('lets the next person in where the files of the last one can not be deleted', async () => {
  const device = await Device.isNew()
  await device.letsIn('anna', 'anna123')
  await device.losesFiles()
  await device.visits('/settings')
  await device.signsOut()
  await device.startsAgain()
  // What the browser still does for Anna, should it wake up, must not touch what is Maxim's.
  await Promise.all([device.getsAnotherPage(), device.signsIn('maxim', 'maxim123')])
  await device.sees('Анна Соколова')
})

it('lets nobody write in the name of somebody who has signed in in another window', async () => {
  const signUp = await Device.isNew()
  const other = await signUp.opensWindow()
  await other.visits('/login')
  await signUp.registers('kasia', 'secret1')
  await other.presses('← Back to sign-in') // it has followed
  await signUp.showsSignIn()
  await other.signsIn('anna', 'anna123')
  await signUp.isAt('/messenger')
  await signUp.visits('/settings')
  await signUp.signsOut()
  await other.showsSignIn()
})

it('keeps what was written to one user, and nothing of it once they are signed out', async () => {
  const device = await Device.isNew()
  await device.letsIn('anna', 'anna123')
  await device.switches('write', { user: 'ben', to: 'anna', body: 'Only for Anna' })
  await expect.poll(() => device.holds('Only for Anna')).toBe(true)

  // The service ends the session, and the next request learns of it.
  await device.switches('tokens', { user: 'anna', refuse: true })
  await device.switches('fault', { path: 'auth/refresh', status: 500, times: 2 })
  await device.switches('close-sockets', { user: 'anna' })
  await device.showsSignIn()
  await expect.poll(() => device.holds('Only for Anna')).toBe(false)
  await device.letsIn('grace', 'grace123')
  await device.switches('write', { user: 'ben', to: 'grace', body: 'Only for Grace' })
  await expect.poll(() => device.holds('Only for Grace')).toBe(true)
  await expect.poll(() => device.holds('Only for Anna')).toBe(false) // what is being written can't be read
})

it('starts for a known user without waiting for any answer', async () => {
  const device = await Device.isNew()
  await device.letsIn('anna', 'anna123')
  await device.losesService()
  const connecting = device.connects()
  await device.startsAgain()
  await device.showsChats()
  await connecting
})

it('brings what was written while the connection was down', async () => {
  const device = await Device.isNew()
  await device.letsIn('anna', 'anna123')
  await device.switches('silent', { user: 'anna' })
  await device.switches('write', { user: 'ben', to: 'anna', body: 'Are you there?' })
  await expect.poll(() => device.holds('Are you there?')).toBe(false)
  await device.switches('silent', { user: 'anna', on: false })
  await expect.poll(() => device.holds('Are you there?')).toBe(true)
})
