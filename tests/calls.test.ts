/*
 * Lets people call each other from separate browsers and checks ringing, sound, picture and how a
 * call ends. Caller signs a person in on a browser of their own and wraps the page's getUserMedia,
 * so that a test can later ask which tracks are live and whether anything was ever recorded. Sound
 * is measured on the audio element of the page and movement by the clock of the video. The same
 * person may pick up twice, which gives two devices, or open a second window beside the first.
 */
import type { Browser } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { launchBrowser } from './browser'
import { Talker, type Nickname } from './talker'

/**
 * Filled by picksUp; these browsers are not the shared one, so they are closed here.
 */
const browsers: Browser[] = []
afterAll(() => Promise.all(browsers.map((browser) => browser.close())))

interface ListeningPage {
  /** Everything that the page was given to record with */
  devices: MediaStreamTrack[]
}

class Caller extends Talker {
  /** On a device of its own, which notes what records. */
  static async picksUp(nickname: Nickname, world: string): Promise<Caller> {
    // The switch makes Chromium grant the microphone and camera without asking, as nobody is there
    // to answer a prompt.
    const browser = await launchBrowser('--use-fake-ui-for-media-stream')
    browsers.push(browser)
    const caller = await Caller.signsIn(nickname, world, { browser })
    // The wrapper lives only as long as the loaded page. After a reload window.devices is gone, so
    // devices() must not be asked after missesNewVersion().
    await caller.page.evaluate(() => {
      const { mediaDevices } = navigator
      // Called without its owner, getUserMedia would throw; bind keeps it attached.
      const ask = mediaDevices.getUserMedia.bind(mediaDevices)
      const devices: MediaStreamTrack[] = []
      Object.assign(window, { devices })
      mediaDevices.getUserMedia = async (wanted) => {
        const stream = await ask(wanted)
        // Ended tracks stay in the list, which is how devices() can tell what records now from
        // what has ever recorded.
        devices.push(...stream.getTracks())
        return stream
      }
    })
    return caller
  }

  /** Only a page that is loaded from now on gets files. This window has loaded none ahead, to save data. */
  async missesNewVersion() {
    await this.page.addInitScript(() =>
      Object.defineProperty(navigator, 'connection', { value: { saveData: true } }),
    )
    // The order matters: the wait is set up before the reload, and the body must have arrived
    // before the route below answers 404 for every asset. Otherwise the page could lose the very
    // file it needs for the call.
    const roomClient = this.page.waitForResponse(/livekit/)
    await this.page.reload()
    await (await roomClient).finished()
    await this.page.route('**/assets/**', (route) => route.fulfill({ status: 404 }))
  }

  private readonly call = () => this.page.getByRole('dialog')
  private readonly button = (name: string) => this.page.getByRole('button', { name, exact: true })

  rings = (name: string) => this.page.getByRole('dialog', { name }).getByText('Incoming call…').waitFor()
  isQuiet = () => this.call().waitFor({ state: 'detached' })
  /** Without being told for seconds how the call ended, which its user knows */
  ringsNoMore = () => this.call().waitFor({ state: 'detached', timeout: 4000 })
  /**
   * Counts at once and does not wait, so it proves something only after another step has shown
   * that the call got through.
   */
  isUndisturbed = async () => expect(await this.call().count()).toBe(0)
  /** How the call ended; then its screen is closed. */
  async isTold(reason: string) {
    await this.call().getByText(reason).waitFor()
    await this.presses('Close')
    await this.isQuiet()
  }

  /** As a film does, under which nothing else is seen */
  async fillsTheScreen() {
    await this.page.mouse.click(1, 1) // browsers let only a user do it
    await this.page.locator('#app').evaluate((app) => app.requestFullscreen())
  }

  /** The loudest moment of what comes out of the phone */
  private readonly loudness = () =>
    this.page.evaluate(async () => {
      const voice = document.querySelector<HTMLAudioElement>('[data-livekit-audio]')
      // -1 keeps a missing voice apart from a silent one: hearsNothing() wants exactly 0 and would
      // otherwise pass before any sound was connected.
      if (!voice) return -1
      const context = new AudioContext()
      const meter = context.createAnalyser()
      context.createMediaStreamSource(voice.srcObject as MediaStream).connect(meter)
      const samples = new Float32Array(meter.fftSize)
      let loudest = 0
      // The made-up microphone beeps with pauses, so one look could fall into a gap. 40 looks 30
      // ms apart cover at least 1.2 seconds.
      for (let look = 0; look < 40; look += 1) {
        await new Promise((resolve) => setTimeout(resolve, 30))
        meter.getFloatTimeDomainData(samples)
        loudest = Math.max(loudest, ...samples)
      }
      // Every poll opens a new context; left open, they would pile up.
      await context.close()
      return loudest
    })
  hears = () => expect.poll(this.loudness).toBeGreaterThan(0.1)
  hearsNothing = () => expect.poll(this.loudness).toBe(0)
  async seesMovement() {
    const time = () =>
      this.page.getByLabel("Contact's video").evaluate((video: HTMLVideoElement) => video.currentTime)
    // Any growth over this first reading will do, as the clock of a standing picture does not
    // advance.
    const first = await time()
    await expect.poll(time).toBeGreaterThan(first)
  }
  /** What records, and what has ever recorded */
  devices = () =>
    this.page.evaluate(() => {
      const { devices } = window as unknown as ListeningPage
      return [devices.filter(({ readyState }) => readyState === 'live').length, devices.length]
    })

  async callsBackFromHistory() {
    await this.presses('Back')
    await this.presses('Menu')
    await this.page.getByRole('menuitem', { name: 'Calls' }).click()
    await this.button('Call back').first().click()
  }
  /**
   * Hidden entries count as well, because an open call dialog may cover the list.
   */
  pastCalls = () => this.page.getByRole('button', { name: 'Call back', includeHidden: true }).count()
}

it('talks to somebody: heard and seen, muted, undisturbed by others, until one hangs up', async () => {
  const world = crypto.randomUUID()
  // Ben is signed in twice, on a phone and a tablet, and both must ring.
  const [anna, ben, tablet, grace] = await Promise.all([
    Caller.picksUp('anna', world),
    Caller.picksUp('ben', world),
    Caller.picksUp('ben', world),
    Caller.picksUp('grace', world),
  ])
  await Promise.all([anna.opens('Ben Carter'), grace.opens('Анна Соколова')])
  const besideAnna = await anna.opensWindow()
  await anna.presses('Call')
  await Promise.all([ben.rings('Анна Соколова'), tablet.rings('Анна Соколова')])
  await ben.presses('Answer')
  await tablet.isQuiet()
  await Promise.all([anna.hears(), ben.hears()])
  // The tablet rang but did not answer, so it must never have opened a microphone: none live, none
  // ever.
  expect(await tablet.devices()).toEqual([0, 0])

  await grace.presses('Call')
  await grace.isTold('Contact is busy')
  // Grace has already been told that Anna is busy, so her call was dealt with and a dialog would
  // have had its chance to appear.
  await Promise.all([besideAnna.isUndisturbed(), tablet.isUndisturbed()])
  await besideAnna.presses('Call')
  await besideAnna.sees('You are on a call in another window')

  await anna.presses('Mute')
  await ben.hearsNothing()
  await anna.presses('Turn camera on')
  await ben.seesMovement()

  await ben.presses('End call')
  // The text is matched in part, which leaves the seconds open.
  await anna.isTold('Duration: 0:')
  // Only the live tracks are compared; how many were opened during the call does not matter here.
  for (const one of [anna, ben]) expect((await one.devices())[0]).toBe(0)
})

it('calls back, is declined, and gives up', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Caller.picksUp('anna', world), Caller.picksUp('ben', world)])
  const besideBen = await ben.opensWindow()
  await anna.opens('Ben Carter')
  // Left unsent on purpose: typing goes on after the call, and the whole text shows that the call
  // did not clear it.
  await anna.types('Now')
  await anna.presses('Call')
  await ben.rings('Анна Соколова')
  await anna.presses('End call')
  await anna.isQuiet()
  await ben.isTold('Call cancelled')
  await anna.typesOn(' or later')
  await anna.hasTyped('Now or later')

  await anna.callsBackFromHistory()
  await Promise.all([ben.rings('Анна Соколова'), besideBen.rings('Анна Соколова')])
  // Taken while the call still rings, so that its end must add exactly one entry.
  const before = await anna.pastCalls()
  await ben.presses('Decline')
  await anna.isTold('Contact declined the call')
  await besideBen.ringsNoMore()
  await expect.poll(anna.pastCalls).toBe(before + 1)
  // Neither call was answered, so not even the caller may have recorded.
  for (const one of [anna, ben]) expect(await one.devices()).toEqual([0, 0])
})

it('is seen wherever it is heard, also in a window that a new version has caught', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Caller.picksUp('anna', world), Caller.picksUp('ben', world)])
  await anna.opens('Ben Carter')
  await ben.missesNewVersion()
  // Comes after the reload, which would end full screen again. The call then has to show above it,
  // using only what the page had loaded before its files disappeared.
  await ben.fillsTheScreen()
  await anna.presses('Call')
  await ben.rings('Анна Соколова')
  await ben.presses('Answer')
  await ben.hears()
  await ben.presses('End call')
  await anna.isTold('Duration: 0:')
})
