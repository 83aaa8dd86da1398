// The media rooms of the local service, with the room client in real browsers.
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Browser, Page } from 'playwright-core'
import { build, preview, type InlineConfig, type PreviewServer } from 'vite'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { localService } from '../service/plugin'
import { demoAccounts } from '../service/people'
import { launchBrowser } from './browser'

/**
 * A folder of its own for each run, removed at the end, so that runs side by side don't overwrite
 * each other's build.
 */
const outDir = mkdtempSync(join(tmpdir(), 'rooms-'))
/**
 * The project's own Vite config is left out. Port 0 takes any free port, so the address is known
 * only once the server listens. Vite does not empty a folder outside the root unless told to.
 */
const config: InlineConfig = {
  configFile: false,
  logLevel: 'error',
  root: fileURLToPath(new URL('./roomsPage', import.meta.url)),
  plugins: [localService()],
  build: { outDir, emptyOutDir: true },
  preview: { host: 'localhost', port: 0 },
}
let server: PreviewServer
let address: string
const browsers: Browser[] = []

// The preview serves what the build has written, so the build comes first.
beforeAll(async () => {
  await build(config)
  server = await preview(config)
  address = `http://localhost:${(server.httpServer.address() as AddressInfo).port}`
})
afterAll(async () => {
  for (const browser of browsers) await browser.close()
  // Not assigned if the build failed, whatever its type says.
  await server?.close()
  rmSync(outDir, { recursive: true, force: true })
})

/**
 * One person in a browser of their own, steered through the global `rooms` of the page. The
 * constructor is private, so a Guest exists only once they are in the room and their identity is
 * known, by which the others find their tracks.
 */
class Guest {
  private constructor(
    private readonly id: string,
    private readonly page: Page,
  ) {}

  /** Comes into a voice channel with camera and microphone on. */
  static async enters(nickname: string): Promise<Guest> {
    // The first switch grants camera and microphone without a prompt, the second lets sound play
    // though nobody has clicked.
    const browser = await launchBrowser(
      '--use-fake-ui-for-media-stream',
      '--autoplay-policy=no-user-gesture-required',
    )
    // Noted before signing in, so that it is closed even if a later step throws.
    browsers.push(browser)
    const page = await browser.newPage()
    const asks = async (path: string, data: object, token = '') => {
      const headers = { Authorization: `Bearer ${token}` }
      return (await page.request.post(`${address}/api/v1${path}`, { data, headers })).json()
    }
    const { password } = demoAccounts.find((account) => account.nickname === nickname)!
    const { access_token } = await asks('/auth/login', { login: nickname, password })
    const { url, token } = await asks(
      '/chat/media-rooms/token',
      { room_name: 'c-night-sky-roof' },
      access_token,
    )
    await page.goto(address)
    // Waits until the room is connected and both devices are on; the identity read next comes from
    // that connection.
    await page.evaluate(([to, by]) => rooms.enters(to!, by!), [url, token])
    return new Guest(await page.evaluate(() => rooms.room.localParticipant.identity), page)
  }

  /**
   * Gives 64 × 36 pixels of four numbers each, 9216 in all, as one string, so two pictures can be
   * compared as text.
   */
  private readonly look = ({ id }: Guest, source: string) =>
    this.page.evaluate(([whom, what]) => rooms.look(whom!, what!), [id, source])
  private readonly listen = ({ id }: Guest) => this.page.evaluate((whom) => rooms.listen(whom), id)

  /** There is a picture, and it moves. */
  async sees(other: Guest, source = 'camera') {
    // Without this wait the first picture to arrive would differ from '' and pass for movement.
    await expect.poll(() => this.look(other, source)).not.toBe('')
    const before = await this.look(other, source)
    await expect.poll(() => this.look(other, source)).not.toBe(before)
  }
  /** The made-up microphone beeps once a second. */
  hears = (other: Guest) => expect.poll(() => this.listen(other)).toBeGreaterThan(0.02)
  /**
   * One sample could fall between two beeps, so a round takes the loudest of 15 over about 1.5
   * seconds. Rounds repeat until one is quiet, as muting takes a moment to arrive. Somebody
   * without a microphone track counts as silent too.
   */
  async hearsNothingOf(other: Guest) {
    const loudest = async () => {
      const heard = []
      for (let times = 0; times < 15; times += 1) {
        heard.push(await this.listen(other))
        await this.page.waitForTimeout(100)
      }
      return Math.max(...heard)
    }
    await expect.poll(loudest).toBeLessThan(0.001)
  }
  /**
   * Exactly these and nobody else, oneself not counted. Both lists are sorted because the order of
   * arrival does not matter.
   */
  isWith = (...others: Guest[]) =>
    expect
      .poll(async () => (await this.page.evaluate(() => rooms.people())).sort())
      .toEqual(others.map(({ id }) => id).sort())

  /** Differs each time that the other comes in; empty while they are away. */
  entryOf = ({ id }: Guest) =>
    this.page.evaluate((whom) => rooms.room.remoteParticipants.get(whom)?.sid ?? '', id)

  /**
   * The page is told whether the microphone is on, hence the negation: mutes() sends false.
   */
  mutes = (muted = true) =>
    this.page.evaluate((on) => rooms.room.localParticipant.setMicrophoneEnabled(on), !muted)
  sharesScreen = () => this.page.evaluate(() => rooms.sharesScreen())
  /**
   * Goes without leaving the room first, so the others have to be told by the service.
   */
  closesBrowser = () => this.page.context().browser()!.close()
  losesLine = (nickname: string) =>
    this.page.request.post(`${address}/api/test/close-sockets`, { data: { user: nickname } })
}

it('carries pictures and voices between people who come, go and lose their lines', async () => {
  const [anna, ben] = await Promise.all([Guest.enters('anna'), Guest.enters('ben')])
  await Promise.all([anna.sees(ben), ben.sees(anna), anna.hears(ben), ben.hears(anna)])

  await anna.mutes()
  await ben.hearsNothingOf(anna)
  await anna.mutes(false)
  await ben.hears(anna)

  await anna.sharesScreen()
  // Comes in after the sharing has begun, so the screen must reach latecomers as well as Ben.
  const maxim = await Guest.enters('maxim')
  for (const viewer of [ben, maxim]) {
    await viewer.sees(anna, 'screen_share')
    await viewer.sees(anna)
  }
  await maxim.closesBrowser()
  await anna.isWith(ben)

  const before = await anna.entryOf(ben)
  await ben.losesLine('ben')
  // Until the entry changes, the checks below could pass on the old connection. An empty one,
  // while Ben is away, will do: they keep looking until he is back.
  await expect.poll(() => anna.entryOf(ben)).not.toBe(before)
  await Promise.all([anna.sees(ben), ben.sees(anna), ben.hears(anna)])
})
