// The pages for developers, which need nobody to be signed in.
import type { Page } from 'playwright-core'
import { expect, inject, it } from 'vitest'
import { openBrowser } from './browser'

/**
 * Somebody looking at the developers' pages. visits() is the one way to get an instance, and it
 * gathers errors from the first load on; hasNoProblem() therefore speaks for the whole visit and
 * belongs at the end of a test.
 */
class Developer {
  private constructor(
    private readonly page: Page,
    private readonly problems: string[],
  ) {}

  static async visits(path: string): Promise<Developer> {
    const context = await (
      await openBrowser()
    ).newContext({
      locale: 'en-GB',
      viewport: { width: 390, height: 844 },
      reducedMotion: 'reduce',
      permissions: ['camera', 'microphone'],
    })
    context.setDefaultTimeout(15_000)
    const page = await context.newPage()
    const problems: string[] = []
    // Both listeners are set before the page is loaded, or errors during the start would be
    // missed.
    page.on('pageerror', ({ message }) => problems.push(message))
    page.on('console', (line) => {
      // The service tells nobody who its people are, and the browser notes each refusal.
      const isRefusal = line.text().includes('status of 401')
      if (line.type() === 'error' && !isRefusal) problems.push(line.text())
    })
    await page.goto(`${inject('address')}${path}`)
    return new Developer(page, problems)
  }

  private readonly button = (name: string) => this.page.getByRole('button', { name, exact: true })
  presses = (name: string) => this.button(name).click()
  follows = (name: string) => this.page.getByRole('link', { name }).click()
  sees = (text: string) => this.page.getByText(text).first().waitFor()
  /**
   * Answers at once without waiting, so the tests poll it.
   */
  has = (name: string) => this.button(name).isVisible()
  hasNoProblem = () => expect(this.problems).toEqual([])

  /** Every message has loaded what it shows. */
  async countsMessages() {
    // Counting does not wait, so the first message has to be there and the network quiet
    // beforehand.
    await this.page.getByRole('listitem').first().waitFor()
    await this.page.waitForLoadState('networkidle')
    return this.page.getByRole('listitem').count()
  }

  /** Looks at a picture on the whole screen, and back. */
  async enlarges(caption: string) {
    await this.page.getByRole('listitem').filter({ hasText: caption }).getByRole('button').click()
    await this.page.getByRole('dialog').waitFor()
    // An enlarged picture has to close by going back, and the caption afterwards shows that the
    // page beneath was not left.
    await this.page.goBack()
    await this.page.getByRole('dialog').waitFor({ state: 'detached' })
    await this.sees(caption)
  }

  /** From now on the devices answer only when the developer says so. */
  holdsDevicesBack = () =>
    this.page.evaluate(() => {
      const { mediaDevices } = navigator
      // Keeps the real function before it is replaced below, bound because it refuses to work
      // without its object.
      const ask = mediaDevices.getUserMedia.bind(mediaDevices)
      const devices = { asked: 0, tracks: [] as MediaStreamTrack[], grant: () => {} }
      // The function given to a promise runs at once, so grant is the real one before anybody can
      // call it.
      const granted = new Promise<void>((resolve) => (devices.grant = resolve))
      // On the window, later calls into the page can reach it. A full load would lose it, so the
      // tests move on by links and buttons.
      Object.assign(window, { devices })
      mediaDevices.getUserMedia = async (wanted) => {
        devices.asked += 1
        const stream = await ask(wanted)
        // The tracks are noted before the wait, so a test can see the devices running while the
        // page has not received them yet.
        devices.tracks.push(...stream.getTracks())
        // One grant opens this for good; requests after it pass without a stop.
        await granted
        return stream
      }
    })
  grantsDevices = () => this.page.evaluate(() => (window as unknown as HeldPage).devices.grant())
  /** How often the devices were asked for, how many there were, and how many still record */
  devices = () =>
    this.page.evaluate(() => {
      const { asked, tracks } = (window as unknown as HeldPage).devices
      // A track stays "live" until it is stopped or its source ends.
      const live = tracks.filter(({ readyState }) => readyState === 'live').length
      return { asked, opened: tracks.length, live }
    })

  /** The picture that has come back through the connection moves. */
  async seesLoopback() {
    const time = () =>
      this.page
        .getByLabel('Loopback', { exact: true })
        .evaluate((video: HTMLVideoElement) => video.currentTime)
    // The time of the video moves on only when pictures are really played, which a mere element on
    // the page would not prove.
    await expect.poll(time).toBeGreaterThan(0)
  }
}

/**
 * The shape of what holdsDevicesBack() leaves on the window; the two have to be changed together.
 */
interface HeldPage {
  devices: { asked: number; tracks: MediaStreamTrack[]; grant: () => void }
}

it('all kinds of messages are drawn for somebody who is not signed in', async () => {
  const dev = await Developer.visits('/messenger-lab')
  // The exact number of messages on that page, to be changed along with them.
  expect(await dev.countsMessages()).toBe(46)
  await dev.sees('Comments · 12')
  await dev.enlarges('Фото с подписью')
  await dev.hasNoProblem()
})

it('a call that nobody makes reacts to its buttons', async () => {
  const dev = await Developer.visits('/calls-lab')
  await dev.follows('Исходящий')
  await dev.presses('Выключить камеру')
  // With the camera off there is nothing to switch over, so that button has to go.
  await expect.poll(() => dev.has('Переключить камеру')).toBe(false)
  await dev.presses('Включить камеру')
  await expect.poll(() => dev.has('Переключить камеру')).toBe(true)

  const group = await Developer.visits('/calls-lab/group')
  await group.sees('0:43 · 4 участника')
  // A name that no call has leads to the incoming audio call instead of an empty page.
  const unknown = await Developer.visits('/calls-lab/nonsense')
  await unknown.sees('Входящий аудиозвонок…')
})

it('the device calls itself, and records no longer than the page is open', async () => {
  const dev = await Developer.visits('/calls-lab')
  await dev.holdsDevicesBack()
  // Granted in advance, so nothing is held back here; the wrapper serves for counting alone.
  await dev.grantsDevices()
  await dev.follows('WebRTC-проба')
  await dev.presses('Loopback')
  await dev.sees('loopback соединён — WebRTC-пайплайн работает')
  await dev.seesLoopback()
  // One request brought camera and microphone, two tracks, and both record while the page is open.
  expect(await dev.devices()).toEqual({ asked: 1, opened: 2, live: 2 })
  await dev.presses('Назад')
  // Stopping may take a moment after leaving, hence the poll.
  await expect.poll(dev.devices).toMatchObject({ live: 0 })
  await dev.hasNoProblem()
})

// The same course for each button that asks for devices: the request is under way, the page is
// left, and only then does the answer come.
it.each(['Запросить доступ', 'Loopback', 'Задняя', 'Тест обеих камер (передняя → задняя)'])(
  'whoever leaves after "%s", before the devices are there, leaves them off',
  async (button) => {
    const dev = await Developer.visits('/calls-lab')
    await dev.holdsDevicesBack()
    await dev.follows('WebRTC-проба')
    await dev.presses(button)
    // The devices are already on, though the page still waits for them.
    await expect.poll(dev.devices).toMatchObject({ opened: 2, live: 2 })
    await dev.presses('Назад')
    // The grant may follow only when the page has really been left, or the late case would not be
    // tested.
    await dev.sees('Calls Lab')
    await dev.grantsDevices()
    // The stream arrives with nobody to use it and has to be stopped at once. asked stays at 1, so
    // a test that would go on to the other camera must not do so either.
    await expect.poll(dev.devices).toEqual({ asked: 1, opened: 2, live: 0 })
    await dev.hasNoProblem()
  },
)
