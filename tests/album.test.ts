/*
 * Sends pictures through real browser pages and checks what the sender and the receiver get to
 * see. Photographer adds the picture steps to Talker: files go in through the page's file input,
 * the caption is written after them, and that caption then finds the message's row for every later
 * check. Pictures load and uploads finish in their own time, so sizes and colours are polled until
 * they fit. The tests cover an album with upload trouble, a photo stored lying, and ink on a
 * transparent picture.
 */
import { readFileSync } from 'node:fs'
import type { Locator } from 'playwright-core'
import { expect, it } from 'vitest'
import { Talker } from './talker'

class Photographer extends Talker {
  /** Completes when the service has the first of them. */
  async sendsPhotos(caption: string, ...names: string[]) {
    // Waiting starts before the files are chosen; an answer that came while the caption was being
    // written would otherwise be missed.
    const uploaded = this.page.waitForResponse((answer) => answer.url().endsWith('/upload'))
    await this.page
      .locator('input[type=file]')
      .setInputFiles(names.map((name) => `service/pictures/${name}.jpg`))
    await this.writes(caption)
    await uploaded
  }
  /** As phones store it: lying, with a note that it is to be turned */
  async sendsUprightPhoto(caption: string) {
    const photo = readFileSync('service/pictures/lake.jpg')
    const turn =
      'ffe1002245786966' + '0000' + '4d4d002a00000008' + '0001' + '011200030000000100060000' + '00000000'
    // A JPEG begins with a two-byte start marker, and the note has to follow it directly, ahead of
    // the rest of the file.
    const buffer = Buffer.concat([photo.subarray(0, 2), Buffer.from(turn, 'hex'), photo.subarray(2)])
    await this.page
      .locator('input[type=file]')
      .setInputFiles({ name: 'upright.jpg', mimeType: 'image/jpeg', buffer })
    await this.writes(caption)
  }
  /** The only one of a message, by the width of its place divided by the height */
  async seesWholePhoto(caption: string, shape: number) {
    const { width, height } = (await this.row(caption).getByRole('button', { name: 'Photo' }).boundingBox())!
    // This is the place on the page, not the picture in it, and toBeCloseTo allows for rounding to
    // whole pixels: the ratio may be off by less than 0.005.
    expect(width / height).toBeCloseTo(shape)
  }
  takesBack = (place: number, caption: string) =>
    this.row(caption)
      .getByRole('button', { name: 'Cancel upload' })
      .nth(place - 1)
      .click()
  couldNotSend = (caption: string) => this.row(caption).getByText('Could not send message').waitFor()
  sendsAgain = (caption: string) => this.row(caption).getByRole('button', { name: 'Send again' }).click()
  /** Each by its width divided by its height */
  async seesPhotos(caption: string, ...shapes: number[]) {
    // evaluateAll does not wait for anything and would return an empty list at once, hence the
    // wait for the first picture.
    const photos = this.row(caption).getByRole('button', { name: 'Photo' }).locator('img')
    await photos.first().waitFor()
    const shapesNow = () =>
      photos.evaluateAll((all) =>
        all.map((photo) => {
          const { naturalWidth, naturalHeight } = photo as HTMLImageElement
          return naturalWidth / naturalHeight
        }),
      )
    // A picture that has not loaded yet gives 0 / 0, which is NaN, so polling goes on. The
    // comparison is exact and covers order and number: a photo too many fails it.
    await expect.poll(shapesNow).toEqual(shapes)
  }
  /** Opens the last one, which is taller than the window. */
  async seesAllOfTheLast(caption: string, height: number) {
    await this.row(caption).getByRole('button', { name: 'Photo' }).last().click()
    // The picture is recognized by its natural height, and its height on the screen must equal the
    // window's: 960 is shown as 600 in a window 600 high. Until it has loaded there is no match,
    // and the poll repeats.
    const shownHeight = () =>
      this.page
        .getByRole('dialog')
        .locator('img')
        .evaluateAll(
          (all, height) =>
            all.find((photo) => (photo as HTMLImageElement).naturalHeight === height)?.clientHeight,
          height,
        )
    await expect.poll(shownHeight).toBe(this.page.viewportSize()!.height)
  }

  /** A transparent picture with ink on its left half */
  async picksInk(color: string) {
    // The page itself draws the PNG, as Node has no canvas. The right half is never painted and
    // stays transparent; what follows the comma of the data address is the file.
    const base64 = await this.page.evaluate((color) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 400, height: 300 })
      const surface = canvas.getContext('2d')!
      surface.fillStyle = color
      surface.fillRect(0, 0, 200, 300)
      return canvas.toDataURL().split(',')[1]!
    }, color)
    const file = { name: 'ink.png', mimeType: 'image/png', buffer: Buffer.from(base64, 'base64') }
    await this.page.locator('input[type=file]').setInputFiles(file)
  }
  async edits() {
    await this.presses('Edit photo')
    await this.presses('Done')
    // The caption is written next, so the editor must be gone first.
    await this.page.getByRole('dialog', { name: 'Photo editor' }).waitFor({ state: 'detached' })
  }
  private async seesInkOn(picture: Locator) {
    // A screenshot holds the ink together with whatever background shows through the transparent
    // half, which the file alone would not tell. It goes back into the page to be decoded there.
    const contrast = async () => {
      const shot = (await picture.screenshot()).toString('base64')
      return this.page.evaluate(async (shot) => {
        const image = new Image()
        image.src = `data:image/png;base64,${shot}`
        await image.decode()
        const { width, height } = image
        const surface = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
        surface.drawImage(image, 0, 0)
        // Red alone is enough, since black and white have equal parts of each colour. In the
        // middle row, 0.25 lies in the inked half and 0.75 in the transparent one.
        const shade = (x: number) => surface.getImageData(x * width, height / 2, 1, 1).data[0]!
        return Math.abs(shade(0.25) - shade(0.75))
      }, shot)
    }
    await expect.poll(contrast).toBeGreaterThan(50)
  }
  async seesInk(caption: string) {
    const tile = this.row(caption).getByRole('button', { name: 'Photo' })
    await this.seesInkOn(tile)
    await tile.click()
    await this.seesInkOn(this.page.getByRole('dialog').locator('img').last())
    // Closes the opened picture, so that the test can go on writing in the chat.
    await this.page.keyboard.press('Escape')
  }
}

it('sends the rest of an album when one photo is taken back and another one fails at first', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([
    Photographer.signsIn('anna', world),
    Photographer.signsIn('ben', world, { viewport: { width: 1280, height: 600 } }),
  ])
  await Promise.all([anna.opens('Ben Carter'), ben.opens('Анна Соколова')])
  // They go up one after another: the first arrives, the second gets stuck, the third is refused.
  for (const trouble of [{}, { delay: 10_000 }, { status: 413 }])
    await anna.meets('fault', { method: 'POST', path: '/upload$', ...trouble })
  await anna.sendsPhotos('Three places', 'lake', 'forest', 'cat')
  // The second upload is held up for 10 seconds, which leaves time to take it back.
  await anna.takesBack(2, 'Three places')
  await anna.couldNotSend('Three places')

  await anna.sendsAgain('Three places')
  const [lake, cat] = [1.5, 1]
  // The forest was taken back, so exactly two shapes remain, in the order they were chosen.
  await ben.seesPhotos('Three places', lake, cat)
  await ben.seesAllOfTheLast('Three places', 960)
  // What the page had in memory is gone after this, so the album has to come from what was kept.
  await anna.reloads()
  await anna.seesPhotos('Three places', lake, cat)
})

it('shows all of an upright photo that the phone has stored lying', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([
    Photographer.signsIn('anna', world),
    Photographer.signsIn('ben', world),
  ])
  await Promise.all([anna.opens('Ben Carter'), ben.opens('Анна Соколова')])
  await anna.sendsUprightPhoto('Morning')
  // The lake is 1.5 wide for 1 high; turned upright it is 1 / 1.5, or 2 / 3.
  await ben.seesPhotos('Morning', 2 / 3)
  await ben.seesWholePhoto('Morning', 2 / 3)
})

it('shows ink on a transparent picture, dark and white, and in the dark theme, too', async () => {
  const anna = await Photographer.signsIn('anna', crypto.randomUUID(), { colorScheme: 'dark' })
  await anna.opens('Ben Carter')
  // One background can hide only one of the two: black ink would vanish on a dark one, white ink
  // on a light one.
  for (const ink of ['black', 'white']) {
    await anna.picksInk(ink)
    await anna.writes(`In ${ink}`)
    await anna.seesInk(`In ${ink}`)
  }
  await anna.picksInk('black')
  // Editing makes a new picture. Were its empty half filled with black, both halves would look
  // alike and the contrast would drop to 0.
  await anna.edits()
  await anna.writes('Edited')
  await anna.seesInk('Edited')
})
