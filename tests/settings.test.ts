// What people set for this device, and how they leave it.
import { expect, it } from 'vitest'
import { Talker } from './talker'

/**
 * Adds the steps of the settings screens to Talker: rows, dialogs, keyboard focus, raw touches and
 * pictures. Most of them are arrow fields that hand back the promise of a Playwright call, so a
 * test has to await them. The has… and is… steps are waits, not assertions: what they look for may
 * come late, and if it does not come, they fail by timeout.
 */
class Owner extends Talker {
  /**
   * The name is a pattern for the beginning of the button's name, so a row may show its present
   * value after its title: 'Тэма' finds "Тэма Цёмная" as well. Characters that mean something in a
   * regular expression would have to be escaped by the caller.
   */
  opensRow = (name: string) => this.page.getByRole('button', { name: new RegExp(`^${name}`) }).click()
  chooses = (name: string) => this.page.getByRole('dialog').getByText(name, { exact: true }).click()
  hasChosen = (name: string) => this.page.getByRole('radio', { name, exact: true, checked: true }).waitFor()
  hasPanel = (title: string) => this.page.getByRole('dialog', { name: title, exact: true }).waitFor()
  hasNoPanel = () => this.page.getByRole('dialog').waitFor({ state: 'detached' })
  /**
   * The title may be a part of the dialog's name here, unlike in hasPanel(), and other dialogs may
   * stay open, unlike in hasNoPanel().
   */
  hasClosed = (title: string) => this.page.getByRole('dialog', { name: title }).waitFor({ state: 'detached' })
  goesBack = () => this.page.goBack()
  async looksAtMembers() {
    await this.page.getByRole('button', { name: 'Night Sky Club' }).first().click()
    await this.page.getByRole('button', { name: /We look up together/ }).click()
  }
  fills = (label: string, text: string) => this.page.getByRole('textbox', { name: label }).fill(text)
  async typesAtOnce(text: string) {
    // Keys go to whatever has the focus, so typing before the page has focused a field would lose
    // the text. Nothing is clicked here on purpose: a page that leaves the focus elsewhere makes
    // this wait time out.
    await this.page.locator('input:focus').waitFor()
    await this.page.keyboard.type(text)
  }
  entersIt = () => this.page.keyboard.press('Enter')
  /**
   * Copies of the text that are in the page but not shown do not count. With no visible copy at
   * all this resolves at once, so a test should have seen the text before.
   */
  hasNo = (text: string) => this.page.getByText(text).filter({ visible: true }).waitFor({ state: 'detached' })
  async tapsTwice(name: string) {
    const button = this.page.getByRole('button', { name, exact: true })
    // A trial goes through the checks of a tap without tapping, so the box is measured afterwards
    // at the button's resting place.
    await button.tap({ trial: true }) // it no longer moves
    const { x, y, width, height } = (await button.boundingBox())!
    // Raw touch events with times of their own need the DevTools protocol, which Chromium speaks.
    const finger = await this.page.context().newCDPSession(this.page)
    const touchPoints = [{ x: x + width / 2, y: y + height / 2 }]
    const now = Date.now() / 1000
    // The times are those of a finger, however long a busy machine takes.
    for (const timestamp of [now, now + 0.15]) {
      // Times are in seconds, so the second touch counts as 150 ms after the first. Both land on
      // the same point, whatever the first one has opened there.
      await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints, timestamp })
      // An empty list of points means that no finger is left on the screen.
      await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp })
    }
  }
  /** With a black upper left quarter */
  async picksPicture() {
    // Only text crosses from the page to the test without trouble, hence base64. Nothing but the
    // square from 0 to 100 is painted, in the canvas's default black, so the other three quarters
    // stay transparent.
    const base64 = await this.page.evaluate(() => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 200, height: 200 })
      canvas.getContext('2d')!.fillRect(0, 0, 100, 100)
      return canvas.toDataURL().split(',')[1]!
    })
    const file = { name: 'quarter.png', mimeType: 'image/png', buffer: Buffer.from(base64, 'base64') }
    // The wait starts before the press; begun afterwards, it could miss the event.
    const chooser = this.page.waitForEvent('filechooser')
    await this.presses('Tap to choose a photo')
    await (await chooser).setFiles(file)
  }
  /** Once the picture has turned */
  flips = () => this.tapsAgain(this.page.getByRole('button', { name: 'Flip' }))
  /** How light the upper left quarter of the own picture is, and the one below it */
  leftQuarters = () =>
    this.page
      .getByRole('button', { name: 'Tap to choose a photo' })
      .locator('img')
      .evaluate((picture: HTMLImageElement) => {
        const surface = document.createElement('canvas').getContext('2d')!
        // The picture is scaled to 100 by 100 whatever its own size, so (25, 25) and (25, 75) are
        // the middles of its two left quarters. The red share is enough to tell black from white.
        // A transparent pixel would read 0 as well, so 255 also shows that the pixel is filled.
        surface.drawImage(picture, 0, 0, 100, 100)
        return [25, 75].map((y) => surface.getImageData(25, y, 1, 1).data[0])
      })
  /** Keys go on from there. */
  isOn = (button: string) =>
    this.page.getByRole('button', { name: button }).and(this.page.locator(':focus')).waitFor()
  isAt = (path: string) => this.page.waitForURL(`**${path}`)
  /** How light the page is drawn, from 0 to 255. */
  brightness = () =>
    this.page.evaluate(() => Number(/\d+/.exec(getComputedStyle(document.body).backgroundColor)))
}

it('changes language and theme at once and for good, and signs out', async () => {
  const anna = await Owner.signsIn('anna', crypto.randomUUID())
  await anna.presses('Settings')
  await anna.sees('@anna')

  await anna.opensRow('Language')
  await anna.chooses('Belarusian')
  // The panel is not opened again: the one that is open has to take its new title in place.
  await anna.hasPanel('Мова')
  await anna.hasChosen('Беларуская')
  // The first step back closes the panel and must not leave the settings.
  await anna.goesBack()
  await anna.hasNoPanel()
  await anna.isAt('/settings')

  expect(await anna.brightness()).toBeGreaterThan(200)
  await anna.opensRow('Тэма')
  await anna.chooses('Цёмная')
  // The brightness is read once, without polling, so the theme has to be there by the time the
  // click returns.
  expect(await anna.brightness()).toBeLessThan(50)

  await anna.reloads()
  // The longer name also checks that the row shows the choice after the reload.
  await anna.opensRow('Тэма Цёмная')
  await anna.hasChosen('Цёмная')
  expect(await anna.brightness()).toBeLessThan(50)
  await anna.presses('Назад')

  await anna.opensRow('Уліковы запіс')
  await anna.presses('Выйти из аккаунта')
  await anna.isAt('/login')
  await anna.reloads()
  await anna.isAt('/login')
})

it('asks before an account is deleted, also when a finger taps twice', async () => {
  // Playwright's tap() refuses to work in a context without touch.
  const anna = await Owner.signsIn('anna', crypto.randomUUID(), { hasTouch: true, isMobile: true })
  await anna.presses('Settings')
  await anna.opensRow('Account')
  // The second touch comes down where the question may already be. It must neither confirm nor
  // dismiss it, so the question has to be there still and Cancel has to lead back to the settings.
  await anna.tapsTwice('Delete account')
  await anna.sees('Your account will be permanently deleted. Continue?')
  await anna.presses('Cancel')
  await anna.hasNo('Continue?')
  await anna.isAt('/settings')
})

it('keeps a new nickname when the name is changed after it, on every device', async () => {
  const world = crypto.randomUUID()
  const [phone, laptop] = await Promise.all([Owner.signsIn('anna', world), Owner.signsIn('anna', world)])
  await laptop.presses('Settings')
  // The laptop shows the old nickname now and is not touched again, so what it shows at the end
  // has reached it by itself.
  await laptop.sees('@anna')

  await phone.presses('Settings')
  await phone.opensRow('Account')
  await phone.presses('Change')
  await phone.fills('Nickname', 'ben')
  await phone.sees('This nickname is already taken.')
  // The own nickname in other letters counts as free, while that of somebody else does not.
  await phone.fills('Nickname', 'ANNA')
  await phone.sees('Available')
  await phone.fills('Nickname', 'annushka')
  await phone.sees('Available')
  await phone.presses('Save')
  await phone.hasClosed('Change nickname')
  await phone.goesBack()
  await phone.hasNoPanel()
  await phone.isAt('/settings')

  await phone.presses('Редактировать профиль')
  await phone.hasPanel('Редактировать профиль')
  await phone.goesBack()
  await phone.hasNoPanel()
  await phone.isAt('/settings')
  await phone.presses('Редактировать профиль')
  await phone.fills('First name', 'Анюта')
  await phone.presses('Save')
  await phone.sees('Changes saved.')
  await phone.hasNoPanel()
  for (const device of [phone, laptop]) {
    await device.sees('Анюта')
    await device.sees('@annushka')
  }
})

it('has the own new name at once among the members of a community', async () => {
  const anna = await Owner.signsIn('anna', crypto.randomUUID())
  // The list is shown once with the old name, so the second visit would reveal a list that was
  // merely remembered. The two steps back undo the two clicks of looksAtMembers().
  await anna.looksAtMembers()
  await anna.sees('Анна Соколова')
  await anna.goesBack()
  await anna.goesBack()
  await anna.presses('Settings')
  await anna.presses('Редактировать профиль')
  await anna.fills('First name', 'Анюта')
  await anna.presses('Save')
  await anna.hasNoPanel()
  await anna.presses('Chats')
  await anna.looksAtMembers()
  await anna.sees('Анюта Соколова')
})

it('goes on from the own picture each time that its editor closes', async () => {
  const anna = await Owner.signsIn('anna', crypto.randomUUID())
  await anna.presses('Settings')
  // Giving up comes twice, so that the focus is also checked after an editor that was opened
  // again.
  for (const end of ['Close', 'Close', 'Done']) {
    await anna.picksPicture()
    await anna.presses(end)
    await anna.isOn('Tap to choose a photo')
  }
})

it('asks for the call to a new number with the keyboard alone', async () => {
  const anna = await Owner.signsIn('anna', crypto.randomUUID())
  await anna.presses('Settings')
  await anna.opensRow('Phone')
  await anna.presses('Change number')
  await anna.typesAtOnce('9991112233')
  await anna.entersIt()
  await anna.sees('Verify by call')
  // Nothing has been clicked since 'Change number', so the second Enter works only if the new step
  // answers to the keyboard by itself.
  await anna.entersIt()
  await anna.sees('Call this number')
})

it('closes no other sheet when a nickname is saved late', async () => {
  const anna = await Owner.signsIn('anna', crypto.randomUUID())
  await anna.presses('Settings')
  await anna.opensRow('Account')
  await anna.presses('Change')
  await anna.fills('Nickname', 'annushka')
  await anna.sees('Available')
  await anna.meets('fault', { method: 'PATCH', path: '/users/me', delay: 3000 })
  await anna.presses('Save')
  await anna.presses('Close')
  await anna.presses('Change password')
  await anna.sees('@annushka')
  await anna.presses('Close') // as only a sheet that is still open can be
})

it('hides a name from others as soon as its owner wants it', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Owner.signsIn('anna', world), Owner.signsIn('ben', world)])
  // Without having seen the name first, Ben would pass the later check even if it had never been
  // shown.
  await ben.sees('Анна Соколова')
  await anna.presses('Settings')
  await anna.opensRow('Privacy and access')
  await anna.opensRow('Who can see my name')
  await anna.opensRow('Nobody')
  await ben.hasNo('Анна Соколова')
  await anna.sees('Others cannot find you in search by name.')
})

it('mirrors the own picture from left to right, also when it was turned', async () => {
  const anna = await Owner.signsIn('anna', crypto.randomUUID())
  await anna.presses('Settings')
  await anna.picksPicture()
  // The black quarter goes from upper left to upper right, and the mirror brings it back to upper
  // left, hence [0, 255]. Mirroring before the turn would leave it at the lower right, and both
  // left quarters would be light: [255, 255].
  await anna.presses('Rotate right')
  await anna.flips()
  await anna.presses('Done')
  // Polled, because the new picture may take a moment after the editor closes. leftQuarters can be
  // passed on without a call since an arrow field keeps its `this`.
  await expect.poll(anna.leftQuarters).toEqual([0, 255])
})
