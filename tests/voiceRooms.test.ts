// Voice rooms of a community, with people in browsers of their own.
import { fileURLToPath } from 'node:url'
import type { Browser, Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { afterAll, expect, inject, it } from 'vitest'
import { launchBrowser } from './browser'
import { Phone } from './phone'
import { Talker, type Nickname } from './talker'

/**
 * Filled by Member.comes and emptied of life in afterAll, so browsers are closed even when a test
 * fails halfway.
 */
const browsers: Browser[] = []
afterAll(() => Promise.all(browsers.map((browser) => browser.close())))

/**
 * How tests see the window after putMeters has run: loudness reads the meters, recording reads the
 * devices.
 */
interface MeteredPage {
  /** On everything that goes to the speaker */
  meters: AnalyserNode[]
  /** Everything that the page was given to record with */
  devices: MediaStreamTrack[]
}

/** Runs in the page, before the client. */
function putMeters() {
  // Playwright hands the source of this function to the page, so it can use nothing from this
  // module except types, which are gone by then.
  const page = Object.assign(window as unknown as MeteredPage, { meters: [], devices: [] })
  // The original is kept because the replacement calls it. Going through the prototype again would
  // recurse.
  const connect = AudioNode.prototype.connect as (this: AudioNode, target: AudioNode) => AudioNode
  AudioNode.prototype.connect = function (this: AudioNode, target: AudioNode) {
    // Only the last step to the speaker is metered, so volume and muting applied earlier in the
    // graph show in the measurement. The analyser sits beside the connection and leads nowhere
    // itself, so the sound is unchanged.
    if (target instanceof AudioDestinationNode) {
      const meter = this.context.createAnalyser()
      connect.call(this, meter)
      page.meters.push(meter)
    }
    return connect.call(this, target)
  } as typeof AudioNode.prototype.connect
  const { mediaDevices } = navigator
  const ask = mediaDevices.getUserMedia.bind(mediaDevices)
  mediaDevices.getUserMedia = async (wanted) => {
    const stream = await ask(wanted)
    // Tracks stay in the list after they are stopped. Their readyState then tells that they have
    // ended.
    page.devices.push(...stream.getTracks())
    return stream
  }
}

/** The native side of a phone that shows its screen: a participant of its own, in a page without anything else. */
async function showsScreen(phone: Phone, browser: Browser, world: string) {
  const root = fileURLToPath(new URL('./roomsPage', import.meta.url))
  // With write set to false the bundle stays in memory, and its code is put into the page as a
  // script below.
  const built = (await build({ configFile: false, logLevel: 'error', root, build: { write: false } })) as {
    output: Rolldown.OutputChunk[]
  }
  const { code } = built.output.find(({ type }) => type === 'chunk')!
  // Shared by start and stop. A stop without a start before it finds no page and does nothing.
  let page: Page | undefined
  phone.answers('NativeScreenShare', {
    async start({ url, token }: { url: string; token: string }) {
      page = await browser.newPage()
      // The cookie has to be there before the first request, or the page would not belong to the
      // same world as the phone's owner.
      await page.context().addCookies([{ name: 'world', value: world, url: inject('address') }])
      await page.goto(`${inject('address')}/api/health`)
      await page.addScriptTag({ content: code, type: 'module' })
      // A module script runs some time after it was added, so its global is waited for before it
      // is used.
      await page.waitForFunction('globalThis.rooms')
      await page.evaluate((way) => rooms.room.connect(way.url, way.token), { url, token })
      await page.evaluate(() => rooms.sharesScreen())
    },
    stop: () => page?.close(),
  })
}

/**
 * Each member has a browser of their own, where the other tests share one. The methods cover the
 * room, its sound, its shared screens and calls made beside it.
 */
class Member extends Talker {
  static async comes(nickname: Nickname, world: string, phone?: Phone): Promise<Member> {
    // The first flag answers the microphone prompt without a click, the second lets sound play
    // before anybody has touched the page.
    const browser = await launchBrowser(
      '--use-fake-ui-for-media-stream',
      '--autoplay-policy=no-user-gesture-required',
    )
    browsers.push(browser)
    // Comes before signsIn, which runs the phone in the new context and loads the app.
    if (phone) await showsScreen(phone, browser, world)
    const member = await Member.signsIn(nickname, world, { browser, phone })
    // An init script works only on pages loaded after it was added. signsIn has already loaded
    // one, so the goto below is what brings in the meters. As it belongs to the context, windows
    // from opensWindow have it too.
    await member.page.context().addInitScript(putMeters)
    await member.page.goto(`${inject('address')}/messenger/community/c-night-sky`)
    return member
  }

  private readonly button = (name: string | RegExp) =>
    this.page.getByRole('button', { name, exact: true }).last()
  private readonly room = () => this.page.getByRole('dialog', { name: 'Live from the hill' })

  async joins() {
    // The button reads "join" or, with people inside, for example "1 in voice". The pattern takes
    // a single digit.
    await this.button(/^(join|\d in voice)$/).click()
    await this.presses('Join voice channel')
    await this.room().getByText('Connected to voice').waitFor()
  }
  talksWith = (name: string) => this.room().getByText(name, { exact: true }).waitFor()
  /**
   * The one list item left is the person who looks.
   */
  isAlone = () => expect.poll(() => this.room().getByRole('listitem').count()).toBe(1)
  seesFromOutside = (text: string | RegExp) => this.button(text).waitFor()
  /**
   * Has a meaning only after "Show participants" was pressed. Without that the button is absent
   * from the start and this completes at once.
   */
  seesNobody = () => this.button('Hide participants').waitFor({ state: 'detached' })
  seesSomebodyMuted = () => this.room().getByRole('img', { name: 'Microphone off' }).waitFor()

  /** The loudest moment of what comes out of the speaker; the made-up microphones beep once a second. */
  private readonly loudness = () =>
    this.page.evaluate(async () => {
      const { meters } = window as unknown as MeteredPage
      let loudest = 0
      // 40 looks 30 ms apart make at least 1.2 seconds, longer than the second between two beeps,
      // so one of them falls into the measurement. Without meters the result is 0.
      for (let look = 0; look < 40; look += 1) {
        await new Promise((resolve) => setTimeout(resolve, 30))
        for (const meter of meters) {
          const wave = new Float32Array(meter.fftSize)
          meter.getFloatTimeDomainData(wave)
          loudest = Math.max(loudest, ...wave)
        }
      }
      return loudest
    })
  /**
   * Gives back the measurement that passed, so a later one can be compared with it.
   */
  async hears(atLeast = 0.02): Promise<number> {
    let heard = 0
    await expect.poll(async () => (heard = await this.loudness())).toBeGreaterThan(atLeast)
    return heard
  }
  /**
   * Each try listens through a whole beep interval, so the pause between beeps is not taken for
   * silence.
   */
  hearsNothing = () => expect.poll(this.loudness).toBeLessThan(0.0001)
  async setsVolumeOf(name: string, volume: number) {
    await this.presses(`Volume: ${name}`)
    await this.page.getByRole('slider').fill(String(volume))
    await this.page.keyboard.press('Escape')
  }

  private readonly stream = () => this.page.getByRole('dialog', { name: /^LIVE/ })
  async watches() {
    const time = () =>
      this.stream()
        .locator('video')
        .evaluate((video: HTMLVideoElement) => video.currentTime)
    // A picture that stands still keeps its currentTime, so only a later time shows that the
    // stream plays.
    const first = await time()
    await expect.poll(time).toBeGreaterThan(first)
  }
  closesStream = () => this.page.keyboard.press('Escape')
  seesNoStream = () => this.stream().waitFor({ state: 'detached' })

  /**
   * Loads the app afresh, unlike calls, which goes back within the page and waits for the bar that
   * shows the room is still joined.
   */
  async dials(name: string) {
    await this.page.goto(`${inject('address')}/messenger`)
    await this.opens(name)
    await this.presses('Call')
  }
  /** The room's bar is on every page. */
  async calls(name: string) {
    await this.page.goBack()
    await this.page.getByRole('button', { name: 'Back', exact: true }).click()
    await this.page.getByRole('button', { name: 'Return to voice channel “Live from the hill”' }).waitFor()
    await this.opens(name)
    // Four lines make the field taller, which is when it could push into the bar. It is emptied
    // again before the call.
    await this.types('A draft\nof\nmany\nlines')
    await this.seesPastTheBar()
    await this.types('')
    await this.presses('Call')
  }
  /** The room's bar covers neither the last message nor what is being written. */
  private readonly seesPastTheBar = () =>
    expect
      .poll(async () => {
        const parts = [
          this.page.locator('[data-message-id]').last(),
          this.button('Leave voice channel'),
          this.field(),
        ]
        const [message, bar, field] = await Promise.all(parts.map((part) => part.boundingBox()))
        // y grows downwards. A message at 500 with a height of 40 ends at 540, so the bar must
        // begin at 540 or lower, and the field where the bar ends or lower.
        return message!.y + message!.height <= bar!.y && bar!.y + bar!.height <= field!.y
      })
      .toBe(true)
  recording = () =>
    this.page.evaluate(
      () =>
        (window as unknown as MeteredPage).devices.filter(({ readyState }) => readyState === 'live').length,
    )
}

it('is heard in one window at a time', async () => {
  const anna = await Member.comes('anna', crypto.randomUUID())
  await anna.joins()
  const beside = await anna.opensWindow()
  await beside.joins()
  // Polled, because the first window lets go of its microphone only after it has learnt of the
  // second.
  await expect.poll(anna.recording).toBe(0)
  await anna.dials('Ben Carter')
  await expect.poll(beside.recording).toBe(0)
})

it('talks in a voice room: heard as loud as everybody likes, muted, with a screen to watch, until they leave', async () => {
  const world = crypto.randomUUID()
  const [anna, ben, yanka] = await Promise.all([
    Member.comes('anna', world),
    Member.comes('ben', world, new Phone('android')),
    Member.comes('yanka', world),
  ])
  await anna.joins()
  await ben.seesFromOutside('1 in voice')
  await ben.joins()
  await Promise.all([anna.talksWith('cloudy_ben'), ben.hears()])

  // Taken at the untouched volume as the measure for 200 below: if this gives 0.2, the louder
  // sound has to exceed 0.3.
  const loud = await anna.hears()
  await anna.setsVolumeOf('cloudy_ben', 0)
  await anna.hearsNothing()
  await anna.setsVolumeOf('cloudy_ben', 200)
  await anna.hears(1.5 * loud)
  await ben.presses('Mute')
  await Promise.all([anna.hearsNothing(), anna.seesSomebodyMuted()])

  await ben.presses('Share screen')
  await anna.presses('LIVE')
  await yanka.presses('Show participants')
  // The accessible name joins the person, the muted microphone and the stream, so it fits only
  // while ben is both muted and sharing.
  await yanka.presses('cloudy_ben Microphone off LIVE')
  await yanka.presses('watch stream')
  await Promise.all([anna.watches(), yanka.watches()])
  expect(await yanka.recording()).toBe(0) // she came to look, not to be heard
  await yanka.closesStream()
  await yanka.seesFromOutside(/join$/)
  // anna has not closed the stream herself, so its window has to vanish on its own.
  await ben.presses('Stop sharing screen')
  await anna.seesNoStream()

  // The call takes anna out of the room, which is why ben is then alone there.
  await anna.calls('Ben Carter')
  await ben.isAlone()
  await ben.presses('Decline')
  await ben.presses('Leave voice channel')
  await yanka.seesNobody()
  expect(await ben.recording()).toBe(0)
}, 120_000)
