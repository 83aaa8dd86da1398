// The app on a phone: it remembers its user and their chats, and obeys Back and the notifications.
import { readFileSync } from 'node:fs'
import type { Locator } from 'playwright-core'
import { expect, it } from 'vitest'
import { Phone } from './phone'
import { Talker } from './talker'

/**
 * The shape Playwright takes for a file given from memory, so a test can hand over a picture that
 * lies nowhere on the disk.
 */
interface Photo {
  name: string
  mimeType: string
  buffer: Buffer
}

class Owner extends Talker {
  /**
   * Only the path is matched, so a query or another host makes no difference. It waits for the
   * address instead of checking it once.
   */
  isAt = (path: RegExp) => this.page.waitForURL((url) => path.test(url.pathname))
  /** The number of the open chat */
  chat = () => this.page.url().split('/').at(-1)!
  /** How much of the screen is below it */
  private readonly isAbove = (keyboardHeight: number, element: Locator) =>
    expect
      .poll(async () => {
        // The room below the element is what remains of the screen under its lower edge. On a
        // screen 640 high, a button at y 290 with height 40 leaves 640 - 290 - 40 = 310, enough
        // for a keyboard of 300.
        const { y, height } = (await element.boundingBox())!
        return this.page.viewportSize()!.height - y - height
      })
      .toBeGreaterThanOrEqual(keyboardHeight)
  writesAbove = (keyboardHeight: number) => this.isAbove(keyboardHeight, this.field())
  publishesAbove = (keyboardHeight: number) =>
    this.isAbove(keyboardHeight, this.page.locator('form').getByRole('button', { name: 'Publish' }))
  findsAbove = (keyboardHeight: number, name: string) =>
    this.isAbove(keyboardHeight, this.page.getByRole('listitem').filter({ hasText: name }).last())
  /**
   * The wheel turns whatever lies under the pointer, so the pointer goes over the list first.
   */
  async scrollsToEnd() {
    await this.page.mouse.move(180, 200)
    await this.page.mouse.wheel(0, 2000)
  }
  async beginsGroup() {
    await this.presses('New chat')
    await this.page.getByRole('button', { name: 'Create a group' }).click()
  }
  async beginsPost(group: string) {
    await this.page.getByRole('button', { name: group }).first().click()
    await this.presses("What's new?")
  }
  goesTo = (label: string) => this.page.getByLabel(label, { exact: true }).last().focus()
  /** All of the field that has the focus: neither the keyboard nor a button lies over it. */
  async seesField(keyboardHeight: number) {
    await this.page.locator('html:not(.kb-shifted)').waitFor() // the keyboard has arrived
    const isSeen = () =>
      this.page.evaluate((covered) => {
        // This runs in the page, which is why the keyboard's height comes in as an argument. On a
        // screen 375 high with a keyboard of 200, the field must end at 175 or higher. The topmost
        // element one pixel inside its upper and lower edges must be the field itself, so a button
        // over either edge fails the check.
        const field = document.activeElement!
        const { left, top, bottom } = field.getBoundingClientRect()
        const isAt = (y: number) => document.elementFromPoint(left + 20, y) === field
        return bottom <= innerHeight - covered && isAt(top + 1) && isAt(bottom - 1)
      }, keyboardHeight)
    await expect.poll(isSeen).toBe(true)
  }
  /**
   * Call this before the step that makes the client connect, and await it afterwards: a socket
   * opened earlier is not reported.
   */
  connects = () => this.page.waitForEvent('websocket')
  /** Answers how to learn of the connections made since. */
  countsConnections() {
    // The count starts at the call, so sockets that are already open stay out of it. The function
    // returned reads the current number each time.
    let count = 0
    this.page.on('websocket', () => (count += 1))
    return () => count
  }
  async sendsVideo(caption: string) {
    // The bytes come from a WebM file, while the page is told the name and type of an MP4.
    const video = {
      name: 'hello.mp4',
      mimeType: 'video/mp4',
      buffer: readFileSync('service/pictures/hello.webm'),
    }
    await this.page.locator('input[type=file]').setInputFiles(video)
    await this.writes(caption)
    await this.row(caption).waitFor()
  }

  async editsPhoto(file: Photo) {
    await this.page.locator('input[type=file]').setInputFiles(file)
    await this.presses('Edit photo')
    await this.presses('Rotate right')
    await this.presses('Done')
    // The next step must not begin under the editor, so this waits until its dialog has left the
    // page.
    await this.page.getByRole('dialog', { name: 'Photo editor' }).waitFor({ state: 'detached' })
  }
  async choosesPicture(button: string, file: Photo) {
    // The wait begins before the press because the chooser may open at once, and an event that
    // nobody awaits yet would be missed.
    const chooser = this.page.waitForEvent('filechooser')
    await this.presses(button)
    await (await chooser).setFiles(file)
  }
  /**
   * Ends with the press on Done and does not wait for the picture to be saved, so that a test can
   * expect either success or a refusal.
   */
  async changesOwnPicture(file: Photo) {
    await this.choosesPicture('Tap to choose a photo', file)
    await this.presses('Rotate right')
    await this.presses('Done')
  }
  isShownInWhite = () =>
    expect
      .poll(() =>
        this.page
          .getByRole('button', { name: 'Tap to choose a photo' })
          .locator('img')
          .evaluate((picture: HTMLImageElement) => {
            // The whole picture is squeezed into one pixel, whose red, green, blue and opacity are
            // then read. A picture that is not loaded or came out empty leaves 0, 0, 0, 0, so only
            // an opaque white one gives four times 255.
            const surface = document.createElement('canvas').getContext('2d')!
            surface.drawImage(picture, 0, 0, 1, 1)
            return [...surface.getImageData(0, 0, 1, 1).data]
          }),
      )
      .toEqual([255, 255, 255, 255])
  async changesGroupPicture(group: string, file: Photo) {
    await this.page.getByRole('button', { name: group }).first().click()
    await this.page.locator('header .who').first().click()
    await this.presses('Group settings')
    await this.choosesPicture('Change group photo', file)
    await this.sees('Photo updated')
  }
  /** As on an iPhone whose canvases have filled their memory */
  drawsNothing = () => this.page.evaluate(() => void (HTMLCanvasElement.prototype.getContext = () => null))
  /** As iPhones up to iOS 17 do */
  drawsNothingLarge = () =>
    this.page.evaluate(() => {
      // The limit is 4096 * 4096 = 16,777,216 pixels, counted over the whole canvas and not by its
      // sides.
      const isLarge = ({ width, height }: HTMLCanvasElement) => width * height > 4096 * 4096
      // The originals are taken before they are replaced, since the replacements call them for
      // smaller canvases. All this lasts only as long as the document: after a reload the browser
      // draws normally again.
      const { drawImage, fillRect } = CanvasRenderingContext2D.prototype
      // A plain function and not an arrow, because `this` has to be the context that is drawn on.
      // Skipped drawing raises no error; the canvas just stays empty.
      CanvasRenderingContext2D.prototype.drawImage = function (...how: unknown[]) {
        if (!isLarge(this.canvas)) Reflect.apply(drawImage, this, how)
      }
      CanvasRenderingContext2D.prototype.fillRect = function (...how) {
        if (!isLarge(this.canvas)) fillRect.apply(this, how)
      }
      const { toBlob } = HTMLCanvasElement.prototype
      HTMLCanvasElement.prototype.toBlob = function (take, ...how) {
        // A null instead of a blob is how a browser reports that it could not make the image.
        if (isLarge(this)) take(null)
        else toBlob.call(this, take, ...how)
      }
    })
}

it.each(['android', 'ios'] as const)(
  'starts on %s without a network from what the phone keeps',
  async (platform) => {
    const world = crypto.randomUUID()
    const phone = new Phone(platform)
    const anna = await Owner.signsIn('anna', world, { phone })
    await anna.opensAndReads('Ben Carter')
    await anna.writes('Kept on my phone')

    await anna.meets('silent', {})
    // On Android the phone reports `connected: false` for each network, so there the client can
    // tell "none" from "cellular" only by the connection type.
    await phone.joins('none')
    await anna.sendsVideo('From the tunnel')
    await anna.canLeave()
    await anna.leaves()
    // The reload happens while the network is still away, so what is seen next must come from the
    // preferences, files and databases that the phone keeps over a reload.
    await anna.reloads()
    await anna.opens('Ben Carter')
    await anna.sees('Kept on my phone')

    // What waited leaves by itself.
    const ben = await Owner.signsIn('ben', world)
    // The service answers again before the phone tells of its new network, so a client that tries
    // at that moment gets through.
    await anna.meets('silent', { on: false })
    await phone.joins('cellular')
    await ben.opens('Анна Соколова')
    await ben.sees('From the tunnel')
  },
)

it('closes a chat with Back before it closes the app, and opens one from its notification', async () => {
  const phone = new Phone('android')
  let closed = 0
  // This replaces `exitApp` alone; the other answers of the App plugin stay, as `answers` merges
  // into them.
  phone.answers('App', { exitApp: () => void (closed += 1) })
  const anna = await Owner.signsIn('anna', crypto.randomUUID(), { phone })
  await anna.opens('Ben Carter')
  // Taken from the address while the chat is open, because the notification below names the chat
  // by this number.
  const chat = anna.chat()
  await phone.tells('Keyboard.keyboardWillShow', { keyboardHeight: 300 })
  await anna.writesAbove(300)
  await phone.tells('Keyboard.keyboardWillHide')
  // The keyboard is gone by now, so this press concerns the chat: it leads to the list, and the
  // app must not have been asked to exit.
  await phone.pressesBack()
  await anna.isAt(/messenger$/)
  expect(closed).toBe(0)

  await anna.presses('New chat') // makes way
  await phone.tells('NotificationState.openConversation', { conversationId: chat })
  await anna.isWith('Ben Carter')
  await phone.pressesBack()
  await anna.isAt(/messenger$/)
  // Each try presses Back once more and then reads the count, so the press that closes the app
  // need not be the first.
  await expect.poll(() => phone.pressesBack().then(() => closed)).toBe(1)

  // The tap that starts the app is asked for, not told.
  phone.answers('NotificationState', { consumePendingOpenConversation: () => ({ conversationId: chat }) })
  // The phone looks up its answers when it is asked, so the reloaded page gets the chat's number
  // from the new one.
  await anna.reloads()
  await anna.isWith('Ben Carter')
})

// What stays visible is little: 375 - 200 = 175 on its side, and 568 - 260 = 308 upright.
it.each([
  { held: 'on its side', viewport: { width: 667, height: 375 }, keyboardHeight: 200 },
  { held: 'upright', viewport: { width: 320, height: 568 }, keyboardHeight: 260 },
])('shows the whole field above the keyboard of a small phone held $held', async (held) => {
  const { viewport, keyboardHeight } = held
  const phone = new Phone('ios')
  const anna = await Owner.signsIn('anna', crypto.randomUUID(), { phone, viewport })
  await anna.beginsGroup()
  await anna.goesTo('Search')
  await phone.tells('Keyboard.keyboardWillShow', { keyboardHeight })
  await anna.seesField(keyboardHeight)
  // The focus moves while the keyboard stays open. No new keyboard event comes, so the client has
  // to bring the second field into view on the focus alone.
  await anna.goesTo('Name')
  await anna.seesField(keyboardHeight)
  await phone.tells('Keyboard.keyboardWillHide')
  await anna.presses('Back')
  await anna.beginsPost('Board games')
  await phone.tells('Keyboard.keyboardWillShow', { keyboardHeight })
  // No `goesTo` is needed here: the check looks at whatever has the focus, and opening the post
  // form has to give it to the text field.
  await anna.seesField(keyboardHeight)
})

it('keeps what is found, and the button of a long post, above the keyboard of a small phone', async () => {
  const keyboardHeight = 300
  const phone = new Phone('android')
  const viewport = { width: 360, height: 640 }
  const anna = await Owner.signsIn('anna', crypto.randomUUID(), { phone, viewport })
  await anna.beginsGroup()
  await phone.tells('Keyboard.keyboardWillShow', { keyboardHeight })
  await anna.goesTo('Search')
  await anna.composes('a')
  await anna.findsAbove(keyboardHeight, 'Ben Carter')
  await anna.presses('Back')

  await anna.goesToContacts()
  await anna.goesTo('Поиск по имени или номеру')
  // At the end of the list there is nothing left to scroll, so a last row under the keyboard could
  // not be reached at all.
  await anna.scrollsToEnd()
  await anna.findsAbove(keyboardHeight, 'Янка')

  await anna.presses('Profile')
  await anna.presses("What's new?")
  // Fifteen lines make the text tall enough to push the button down, with only 640 - 300 = 340 of
  // the screen left above the keyboard.
  await anna.composes('There is pie\n'.repeat(15))
  await anna.publishesAbove(keyboardHeight)
})

it('keeps its connection for as long as the phone stays in one network', async () => {
  const phone = new Phone('android')
  const anna = await Owner.signsIn('anna', crypto.randomUUID(), { phone })
  await anna.opensAndReads('Ben Carter')
  // Counting begins after the chat has been opened and read, so the connection that served this is
  // not counted.
  const connections = anna.countsConnections()
  // The connection type stays "wifi", the one the phone began with; only `connected` flips. That
  // must not be taken for a change of network.
  for (const connected of [false, true, false, true])
    await phone.tells('Network.networkStatusChange', { connected, connectionType: 'wifi' })
  await anna.writesOften('ben', 'From my other phone', 1)
  // The message is awaited before the count is read, which shows that the old connection still
  // delivers and gives a hasty new one time to appear.
  await anna.sees('From my other phone')
  expect(connections()).toBe(0)
  const connected = anna.connects()
  await phone.joins('cellular')
  await connected
})

it('reads the code of somebody else with an iPhone', async () => {
  // As an iPhone, this phone refuses a scan that lacks one of five options, so the test also fails
  // if the client leaves one out.
  const phone = new Phone('ios')
  const anna = await Owner.signsIn('anna', crypto.randomUUID(), { phone })
  await anna.goesToContacts()
  phone.sees('WIFI:T:WPA;S:Home;P:a secret;;')
  await anna.presses('Сканировать QR-код')
  await anna.sees('Код недействителен.') // nobody was asked whose password it is
  phone.sees('parlivo://invite?user_id=u-103')
  await anna.presses('Сканировать QR-код')
  await anna.isAt(/profile\/u-103$/)
})

/**
 * 4200 * 4000 = 16,800,000 pixels, just above the 16,777,216 that `drawsNothingLarge` allows, and
 * still so when turned. As an SVG it takes few bytes, and its white ground is what
 * `isShownInWhite` looks for.
 */
const largePhoto = {
  name: 'lake.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from(
    '<svg xmlns="http://www.w3.org/2000/svg" width="4200" height="4000" style="background:#fff"/>',
  ),
}

it('says that an iPhone has no room left to draw the own picture', async () => {
  const anna = await Owner.signsIn('anna', crypto.randomUUID(), { phone: new Phone('ios') })
  await anna.presses('Settings')
  await anna.drawsNothing()
  await anna.choosesPicture('Tap to choose a photo', largePhoto)
  await anna.sees('Не удалось загрузить фото')
  // A photo of ordinary size gets as far as the editor, so here the missing canvas shows at
  // saving, while the large one already failed at loading.
  const photo = { name: 'cat.jpg', mimeType: 'image/jpeg', buffer: readFileSync('service/pictures/cat.jpg') }
  await anna.changesOwnPicture(photo)
  await anna.sees("Couldn't save")
})

it('turns photos that are larger than what an iPhone draws', async () => {
  const anna = await Owner.signsIn('anna', crypto.randomUUID(), { phone: new Phone('ios') })
  // Set before the first photo is chosen, and no reload follows, as that would undo it. A client
  // that drew the photo at full size would get an empty canvas or no blob.
  await anna.drawsNothingLarge()
  await anna.opens('Ben Carter')
  await anna.editsPhoto(largePhoto)
  await anna.leaves()
  await anna.presses('Settings')
  await anna.changesOwnPicture(largePhoto)
  await anna.isShownInWhite()
})

it('takes the photos of an Android phone as pictures of people and groups', async () => {
  const phone = new Phone('android')
  // This plugin is not among the phone's usual ones, so it has to be named before the sign-in: the
  // page learns which plugins exist when it starts.
  phone.answers('HeicConverter', {
    toJpeg: () => ({ base64: readFileSync('service/pictures/city.jpg', 'base64') }),
  })
  // These bytes are no picture, so whatever is shown afterwards can only come from the converter's
  // answer.
  const photo = { name: 'city.heic', mimeType: 'image/heic', buffer: Buffer.from('…') }
  const grace = await Owner.signsIn('grace', crypto.randomUUID(), { phone })
  await grace.presses('Settings')
  await grace.changesOwnPicture(photo)
  await grace.presses('Chats')
  await grace.changesGroupPicture('Board games', photo)
})
