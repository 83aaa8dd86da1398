// Making a story, from the camera or the gallery to the picture that others get.
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { Phone } from './phone'
import { Talker } from './talker'

/** Runs in the page: remembers each address that was made for a file, and how often it was released. */
function countAddresses() {
  const released: Record<string, number> = {}
  // The browser's own functions are kept, and called with URL as their `this`, so addresses work
  // as usual while they are counted.
  const { createObjectURL, revokeObjectURL } = URL
  URL.createObjectURL = (file) => {
    const address = createObjectURL.call(URL, file)
    released[address] = 0
    return address
  }
  URL.revokeObjectURL = (address) => {
    // An address from before the counting has no entry and would turn into NaN, which is not the 1
    // that the test expects. So the counting has to begin before the first file is chosen.
    released[address]! += 1
    revokeObjectURL.call(URL, address)
  }
  // Kept on the window for released() to read later. A reload would lose the counts together with
  // the two replacements.
  Object.assign(window, { released })
}

/** A picture of one colour */
async function picture(page: Page, color: string, width: number, height: number) {
  // The function runs in the page and cannot see the variables out here, so they are handed over
  // as arguments. The picture comes back as base64 text.
  const base64 = await page.evaluate(
    ([color, width, height]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      const surface = canvas.getContext('2d')!
      surface.fillStyle = color
      surface.fillRect(0, 0, width, height)
      return canvas.toDataURL('image/png').split(',')[1]!
    },
    [color, width, height] as const,
  )
  // Playwright takes such an object in place of a file on the disk.
  return { name: `${color}.png`, mimeType: 'image/png', buffer: Buffer.from(base64, 'base64') }
}

/** Half a second of black */
async function blackFilm(page: Page) {
  const base64 = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 90, height: 160 })
    const surface = canvas.getContext('2d')!
    const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' })
    // The recorder is started without an interval, so it gives its data once, after stop(), and
    // the first piece is the whole film.
    const film = new Promise<Blob>((done) => (recorder.ondataavailable = ({ data }) => done(data)))
    recorder.start()
    // A canvas stream gets a new frame when something is painted, so the same black is painted
    // again every 50 ms: about ten times until the recorder stops after 500 ms.
    const frames = setInterval(() => surface.fillRect(0, 0, 90, 160), 50)
    setTimeout(() => recorder.stop(), 500)
    const bytes = new Uint8Array(await (await film).arrayBuffer())
    clearInterval(frames)
    // Each byte becomes an argument of its own, which works for a film as short as this one but
    // not for a long one, as the number of arguments is limited.
    return btoa(String.fromCharCode(...bytes))
  })
  return { name: 'night.webm', mimeType: 'video/webm', buffer: Buffer.from(base64, 'base64') }
}

class Maker extends Talker {
  private readonly maker = () => this.page.getByRole('dialog', { name: 'New story' })
  /**
   * Looked for inside the maker alone, so a button of the same name on the page behind it is not
   * taken by mistake. does() relies on this, where presses() comes from Talker.
   */
  private readonly button = (name: string) => this.maker().getByRole('button', { name, exact: true })
  private readonly stage = () => this.maker().getByRole('group')

  async beginsStory() {
    await this.presses('Profile')
    await this.presses('Add story')
  }
  async deletesStory() {
    await this.presses('Profile')
    await this.presses('Story')
    await this.presses('Delete')
  }
  does = (name: string) => this.button(name).click()
  isDone = () => this.maker().waitFor({ state: 'detached' })
  seesCamera = () => this.button('Capture').waitFor()
  seesEditor = () => this.button('Publish').waitFor()
  isToldInMaker = (text: string) => this.maker().getByText(text).waitFor()

  private async chooses(opener: string, file: string | Awaited<ReturnType<typeof picture>>) {
    // The wait stands first in the list, so it is already listening when the click opens the
    // chooser.
    const [chooser] = await Promise.all([this.page.waitForEvent('filechooser'), this.does(opener)])
    await chooser.setFiles(file)
  }
  async choosesPhoto(color: string) {
    await this.chooses('Open gallery', await picture(this.page, color, 800, 400))
    await this.seesEditor()
  }
  async choosesFilm() {
    await this.chooses('Open gallery', 'service/pictures/river.webm')
    await this.seesEditor()
  }
  async choosesBlackFilm() {
    await this.chooses('Open gallery', await blackFilm(this.page))
    await this.seesEditor()
  }
  seesPicture = () => this.stage().locator('img').waitFor()
  /**
   * The width of a film is 0 until its data is there, and `0 && …` stays 0. Only a film that has a
   * size and is not paused gives the `true` that is asked for; its colours play no part, so a
   * black one passes too.
   */
  seesFilmPlay = () =>
    expect
      .poll(() =>
        this.stage()
          .locator('video')
          .evaluate((film: HTMLVideoElement) => film.videoWidth && !film.paused),
      )
      .toBe(true)
  /** It fills the circle of the own stories and stands in its middle, whatever its shape. */
  async hasInCircle(kind: 'img' | 'video') {
    const cover = this.page.getByRole('button', { name: 'Story', exact: true }).locator(kind)
    const shape = () =>
      cover.evaluate((element) => {
        // A picture knows naturalWidth and a film videoWidth, and the other one is undefined. As
        // long as nothing is loaded the answer is 0 or undefined, so an empty element is not taken
        // for a square one.
        const { naturalWidth, videoWidth } = element as HTMLImageElement & HTMLVideoElement
        return (naturalWidth || videoWidth) && element.clientWidth / element.clientHeight
      })
    await expect.poll(shape).toBe(1)
  }
  async laysOver(color: string) {
    await this.chooses('Overlay', await picture(this.page, color, 100, 100))
    // The tools of the overlay have to be there before a test drags it.
    await this.button('Rotate left').waitFor()
  }
  /** As an iPhone takes it; this browser draws none. */
  async isRefusedHeic(opener: string) {
    await this.chooses(opener, { name: 'a.heic', mimeType: 'image/heic', buffer: Buffer.from('heic') })
    await this.sees('Could not open photo')
  }
  /** Its place and size */
  seesStage = () => this.stage().boundingBox()
  /** Places are shares of the stage. */
  async drags(from: [x: number, y: number], to: [x: number, y: number]) {
    // On a stage of 360 by 640 at the corner of the page, the drag from [0.5, 0.5] to [0.3, 0.2]
    // goes from (180, 320) to (108, 128). The box is measured each time, so the shares hold for
    // any size of screen.
    const { x, y, width, height } = (await this.stage().boundingBox())!
    await this.page.mouse.move(x + from[0] * width, y + from[1] * height)
    await this.page.mouse.down()
    await this.page.mouse.move(x + to[0] * width, y + to[1] * height, { steps: 5 })
    await this.page.mouse.up()
  }
  /** Without a tap on a field */
  async writesOnStage(text: string) {
    // The keys go to whatever has the focus, so the tool has to focus its field by itself.
    // Afterwards the text is a button on the stage.
    await this.page.keyboard.type(text)
    await this.stage().getByRole('button', { name: text }).waitFor()
  }
  captions = (text: string) => this.maker().getByPlaceholder('Caption…').fill(text)
  hasCaptioned = (text: string) =>
    expect.poll(() => this.maker().getByPlaceholder('Caption…').inputValue()).toBe(text)
  async edits(photo: 'Photo') {
    await this.does(photo)
    const editor = this.page.getByRole('dialog', { name: 'Photo editor' })
    await editor.getByRole('button', { name: 'Done' }).click()
    // Waits until the editor is gone, so it cannot cover what is clicked next.
    await editor.waitFor({ state: 'detached' })
  }

  /** The newest story of somebody who has two: its picture's size, and its colours at these places. */
  async looksAtNewStory(author: string, places: [x: number, y: number][]) {
    await this.reloads() // nothing announces a story
    await this.page.getByRole('listitem').filter({ hasText: author }).locator('.storied').click()
    const viewer = this.page.getByRole('dialog', { name: author })
    await viewer.waitFor()
    // The first of the two stories is passed over. The new one is then found by its caption, which
    // is the name of its picture.
    await this.page.keyboard.press('ArrowRight')
    const picture = viewer.getByRole('img', { name: 'At the lake' })
    return picture.evaluate(async (element, places) => {
      const picture = element as HTMLImageElement
      await picture.decode()
      const { naturalWidth: width, naturalHeight: height } = picture
      // The canvas has the picture's full size, so a share leads straight to a pixel: [0.3, 0.2]
      // of 1080 by 1920 is (324, 384).
      const surface = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
      surface.drawImage(picture, 0, 0)
      const colors = places.map(([x, y]) => {
        const rgb = [...surface.getImageData(x * width, y * height, 1, 1).data].slice(0, 3)
        // Each share becomes 1 above 127 and 0 otherwise, so lime reads '010', blue '001' and red
        // '100'. Small losses from compression and reds that are not quite pure make no
        // difference.
        return rgb.map((share) => (share > 127 ? 1 : 0)).join('')
      })
      return { width, height, colors }
    }, places)
  }

  countsAddresses = () => this.page.evaluate(countAddresses)
  /** How often each address was released. */
  released = () =>
    this.page.evaluate(() => Object.values((window as unknown as { released: object }).released))

  async holds(name: string) {
    const { x, y } = (await this.button(name).boundingBox())!
    // The pointer goes 20 pixels in from the corner and stays down until letsGo(), so other steps
    // can happen meanwhile.
    await this.page.mouse.move(x + 20, y + 20)
    await this.page.mouse.down()
  }
  letsGo = () => this.page.mouse.up()
  goesBack = () => this.page.goBack()
}

it('shows others the photo with everything that was laid over it and drawn on it', async () => {
  const world = crypto.randomUUID()
  const [anna, grace] = await Promise.all([Maker.signsIn('anna', world), Maker.signsIn('grace', world)])
  await anna.beginsStory()
  await anna.choosesPhoto('lime')
  await anna.captions('At the lake')
  // Remembered before any tool is open, to compare with the stage while drawing.
  const stage = await anna.seesStage()
  await anna.laysOver('blue')
  // The overlay begins in the middle of the stage and is dragged away from there.
  await anna.drags([0.5, 0.5], [0.3, 0.2])
  await anna.does('Done')
  await anna.does('Draw')
  await anna.does('Red')
  await anna.drags([0.1, 0.7], [0.9, 0.7])
  expect(await anna.seesStage()).toEqual(stage) // whatever the tools need
  await anna.does('Done')
  await anna.does('Publish')
  await anna.isDone()

  // In order: where the overlay was dragged to, on the red line, in the middle that the overlay
  // has left, and near a corner that nothing was laid over. The last two must show the lime photo.
  const places: [number, number][] = [
    [0.3, 0.2],
    [0.5, 0.7],
    [0.5, 0.5],
    [0.9, 0.9],
  ]
  expect(await grace.looksAtNewStory('Анна Соколова', places)).toEqual({
    width: 1080,
    height: 1920,
    colors: ['001', '100', '010', '010'],
  })
})

it("keeps everything when the service refuses somebody's first story, and sends the picture only once", async () => {
  const yanka = await Maker.signsIn('yanka', crypto.randomUUID())
  // With the old story gone, the next one is the first of this account.
  await yanka.deletesStory()
  await yanka.beginsStory()
  await yanka.choosesPhoto('lime')
  await yanka.captions('At the lake')
  await yanka.does('Text')
  await yanka.writesOnStage('So quiet')
  await yanka.does('Done')
  // The refusal comes after a second, which leaves time to check canLeave(false) while the story
  // is still being sent.
  await yanka.meets('fault', { method: 'POST', path: '/v1/stories$', delay: 1000, status: 500 })
  await yanka.does('Publish')
  await yanka.canLeave(false)
  await yanka.isToldInMaker('Failed to publish, try again')
  await yanka.hasCaptioned('At the lake')
  // From now on an upload would fail. The second attempt can succeed only if it uses the picture
  // that the first one has already uploaded.
  await yanka.meets('fault', { method: 'POST', path: '/v1/media/upload$', status: 500 })
  await yanka.does('Publish')
  await yanka.isDone()
  await yanka.canLeave()
})

it('shows a story by the middle of its photo, or by the beginning of a film that has no picture', async () => {
  const grace = await Maker.signsIn('grace', crypto.randomUUID())
  await grace.presses('Profile')
  await grace.hasInCircle('img')
  await grace.presses('Add story')
  await grace.choosesFilm()
  await grace.does('Publish')
  await grace.isDone()
  // The same circle now has to hold a video element, since no picture came with the film.
  await grace.hasInCircle('video')
})

it('shows a film on the stage though it begins black', async () => {
  const anna = await Maker.signsIn('anna', crypto.randomUUID())
  await anna.beginsStory()
  await anna.choosesBlackFilm()
  await anna.seesFilmPlay()
})

it('refuses a photo that the browser cannot draw, and publishes the story without it', async () => {
  const anna = await Maker.signsIn('anna', crypto.randomUUID())
  await anna.beginsStory()
  await anna.choosesPhoto('lime')
  await anna.isRefusedHeic('Overlay')
  // The refused overlay must leave the photo and the draft as they were, or there would be nothing
  // to publish.
  await anna.does('Publish')
  await anna.isDone()
  await anna.presses('Add story')
  await anna.isRefusedHeic('Open gallery')
  // Refused as the main picture, the file leaves the maker where it was, still asking for one.
  await anna.isToldInMaker('Pick a photo or video')
})

it('releases every address once: of what is replaced, published and left', async () => {
  const anna = await Maker.signsIn('anna', crypto.randomUUID())
  await anna.beginsStory()
  await anna.countsAddresses()
  await anna.choosesPhoto('lime')
  // Editing puts a new picture in the place of the chosen one, so the address of the first has to
  // be released here.
  await anna.edits('Photo')
  await anna.laysOver('blue')
  await anna.does('Done')
  await anna.does('Publish')
  await anna.isDone()
  await anna.presses('Add story')
  await anna.choosesPhoto('red')
  await anna.laysOver('blue')
  // This draft is left instead of published, and its two addresses have to be released all the
  // same.
  await anna.does('Close')
  await anna.isDone()
  const released = await anna.released()
  // Five at least: the photo, its edited version and the overlay of the first story, then the
  // photo and the overlay of the second. Without this line an empty count could slip through.
  expect(released.length).toBeGreaterThanOrEqual(5)
  // An address that was kept would add a 0 to the set, and one released twice a 2.
  expect(new Set(released)).toEqual(new Set([1]))
})

it('takes photos and videos with the phone, and goes back step by step', async () => {
  const phone = new Phone('android')
  const photo = readFileSync('service/pictures/lake.jpg').toString('base64')
  const filePath = phone.keeps('story.mp4', readFileSync('service/pictures/hello.webm'))
  // A photo comes from the camera as base64 and a recording as the path of a file, which the phone
  // has to keep beforehand.
  const answers = { capturePhoto: { base64: photo }, stopRecording: { filePath } }
  // These calls are answered with an empty object, as nothing is read from them here.
  const calls = ['startPreview', 'stopPreview', 'startRecording', 'discardRecording'] as const
  phone.answers('CameraRecorder', {
    ...Object.fromEntries(calls.map((name) => [name, () => ({})])),
    ...Object.fromEntries(Object.entries(answers).map(([name, answer]) => [name, () => answer])),
  })
  const anna = await Maker.signsIn('anna', crypto.randomUUID(), { phone })
  await anna.beginsStory()
  await anna.does('Capture')
  await anna.seesEditor()
  await phone.pressesBack()
  await anna.seesCamera()

  // From here on the camera gives no photo, so whatever follows the recording has to manage
  // without one.
  phone.answers('CameraRecorder', {
    capturePhoto() {
      throw new Error('busy with the film')
    },
  })
  // The button is still held while the way back ends the recording. It is let go only in the
  // editor, where the late release must not disturb anything.
  await anna.holds('Capture')
  await anna.isToldInMaker('REC')
  await phone.pressesBack() // ends the recording, not the screen
  await anna.isToldInMaker('Video is published without editing')
  await anna.seesPicture()
  await anna.letsGo()
  // One step leads from the editor to the camera and the next one out of the maker.
  await phone.pressesBack()
  await anna.seesCamera()
  await phone.pressesBack()
  await anna.isDone()
})
