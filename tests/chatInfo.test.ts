import { expect, it } from 'vitest'
import { Talker } from './talker'

const file = (name: string, size: number) => ({
  name,
  mimeType: 'application/octet-stream',
  buffer: Buffer.alloc(size),
})

class Member extends Talker {
  private readonly panel = (name: string) => this.page.getByRole('dialog', { name }).last()

  async opensTheGroup(name: string) {
    await this.page.getByRole('button', { name }).first().click()
    await this.page.getByRole('region', { name }).waitFor()
  }

  async looksAtTheChat() {
    await this.page.locator('header .who').first().click()
    await this.page.getByRole('tab', { name: 'Photos' }).waitFor()
  }
  async sendsFile(name: string) {
    await this.page.locator('input[type=file]').setInputFiles(file(name, 3))
    await this.presses('Send')
  }
  /** The name as it is drawn, from left to right */
  async seesFile(name: string, place: '[data-message-id]' | '[role=tabpanel]') {
    const letters = () =>
      this.page
        .locator(place)
        .getByText(/report/)
        .last()
        .evaluate(({ firstChild: text }) => {
          const range = document.createRange()
          return [...text!.textContent!]
            .map((letter, at) => {
              range.setStart(text!, at)
              range.setEnd(text!, at + 1)
              const { left, width } = range.getBoundingClientRect()
              return { letter: width ? letter : '', left }
            })
            .sort((a, b) => a.left - b.left)
            .map(({ letter }) => letter)
            .join('')
        })
    await expect.poll(letters).toBe(name)
  }
  /** Completes when the service has it. */
  async sendsAlbum(...files: string[] | ReturnType<typeof file>[]) {
    const posted = this.page.waitForResponse(
      (answer) => answer.request().method() === 'POST' && answer.url().endsWith('/messages'),
    )
    await this.page.locator('input[type=file]').setInputFiles(files)
    await this.presses('Send')
    await posted
  }
  /** What stands there beside the day */
  async seesSizes(sizes: Record<string, string>) {
    for (const [name, size] of Object.entries(sizes)) {
      const row = this.page.getByRole('tabpanel').getByRole('listitem').filter({ hasText: name })
      await expect.poll(async () => (await row.innerText()).match(/[\d.]+ K?B/)?.[0] ?? '').toBe(size)
    }
  }
  private readonly photos = () => this.page.getByRole('tabpanel').getByRole('button', { name: 'Photo' })
  /** By their widths */
  seesPhotos = (...widths: number[]) =>
    expect
      .poll(() =>
        this.photos()
          .locator('img')
          .evaluateAll((all) => all.map((photo) => (photo as HTMLImageElement).naturalWidth)),
      )
      .toEqual(widths)
  async opensPhoto(place: number, width: number) {
    await this.photos()
      .nth(place - 1)
      .click()
    const photo = this.page.locator('.media:not([inert]) img').last()
    await expect.poll(() => photo.evaluate((shown) => (shown as HTMLImageElement).naturalWidth)).toBe(width)
  }
  looksAtTheOldestPhoto = () => this.photos().last().scrollIntoViewIfNeeded()
  /** Nothing of the list lies under the tabs. */
  async seesTheFirstFile() {
    const box = async (role: 'tablist' | 'tabpanel') => (await this.page.getByRole(role).boundingBox())!
    const hidden = async () => {
      const { y, height } = await box('tablist')
      return y + height - (await box('tabpanel')).y
    }
    await expect.poll(hidden).toBeLessThan(2)
  }
  seesFilm = () =>
    expect
      .poll(() =>
        this.page
          .getByRole('tabpanel')
          .getByRole('button', { name: 'Video' })
          .first()
          .locator('video')
          .evaluate((film: HTMLVideoElement) => film.videoWidth),
      )
      .toBeGreaterThan(0)
  chooses = (tab: string) => this.page.getByRole('tab', { name: tab }).click()
  picks = (item: string) => this.page.getByRole('menuitem', { name: item }).click()
  async answers(label: string) {
    const dialog = this.page.getByRole('alertdialog')
    await dialog.getByRole('button', { name: label, exact: true }).click()
    await dialog.waitFor({ state: 'detached' })
  }
  seesPins = (any: boolean) =>
    expect.poll(() => this.page.getByRole('button', { name: 'Pinned message:' }).count()).toBe(any ? 1 : 0)
  isAtTheList = () => this.page.waitForURL('**/messenger')
  goesBack = () => this.page.goBack()
  isBackInTheChat = () => this.page.getByRole('tab').first().waitFor({ state: 'detached' })
  async swipesAway(name: string) {
    const target = this.panel(name)
    const touch = (type: string, x: number) =>
      target.dispatchEvent(type, {
        touches: type === 'touchend' ? [] : [{ identifier: 0, clientX: x, clientY: 300 }],
      })
    await touch('touchstart', 20)
    for (const x of [60, 140, 260]) await touch('touchmove', x)
    await touch('touchend', 260)
  }
  /** In the list of members */
  changes = async (member: string, action: string) => {
    await this.panel('Board games on Thursday')
      .getByRole('button', { name: `More: ${member}` })
      .click()
    await this.page.getByRole('dialog', { name: member }).getByRole('button', { name: action }).click()
  }
  hasRow = (member: string, role = '') =>
    this.page
      .getByRole('listitem')
      .filter({ hasText: member })
      .filter({ hasText: role })
      .filter({ visible: true })
      .first()
      .waitFor()
  lacksRow = (member: string) =>
    expect
      .poll(() =>
        this.page.getByRole('listitem').filter({ hasText: member }).filter({ visible: true }).count(),
      )
      .toBe(0)
  async renamesTheGroup(name: string) {
    await this.presses('Rename group')
    await this.page.getByRole('alertdialog').getByRole('textbox').fill(name)
    await this.answers('Save')
  }

  async beginsPost(text: string) {
    await this.presses("What's new?")
    await this.page.getByRole('textbox', { name: "What's new?" }).fill(text)
  }
}

it('shows what two people have shared, and blocks somebody once that is confirmed', async () => {
  const anna = await Member.signsIn('anna', crypto.randomUUID())
  await anna.opens('Ben Carter')
  await anna.looksAtTheChat()
  await anna.chooses('Links')
  await anna.sees('Small type, big trouble')
  await anna.presses('More')
  await anna.picks('Block')
  await anna.answers('Block')
  await anna.presses('More')
  await anna.picks('Unblock')
  await anna.answers('Unblock')

  await anna.goesBack()
  await anna.isBackInTheChat()
  await anna.looksAtTheChat()
  await anna.swipesAway('Ben Carter')
  await anna.isBackInTheChat()
  await anna.isWith('Ben Carter')
})

it('shows each photo of an album that begins with a document, and opens the one that was tapped', async () => {
  const anna = await Member.signsIn('anna', crypto.randomUUID())
  await anna.opens('Ben Carter')
  await anna.sendsAlbum('README.md', 'service/pictures/lake.jpg', 'service/pictures/cat.jpg')
  await anna.looksAtTheChat()
  const [lake, cat, city] = [1200, 960, 1200]
  await anna.seesPhotos(lake, cat, city)
  await anna.opensPhoto(2, cat)
})

it('begins each kind with the newest, also for whoever was far down in another', async () => {
  const viewport = { width: 390, height: 400 }
  const anna = await Member.signsIn('anna', crypto.randomUUID(), { viewport })
  await anna.opens('Ben Carter')
  await anna.sendsAlbum(...Array<string>(10).fill('service/pictures/cat.jpg'))
  await anna.sendsAlbum(...Array.from({ length: 10 }, (_, index) => file(`list ${index}`, 3)))
  await anna.looksAtTheChat()
  await anna.chooses('Files')
  await anna.sees('list 9')
  await anna.chooses('Photos')
  await anna.looksAtTheOldestPhoto()
  await anna.chooses('Files')
  await anna.seesTheFirstFile()
})

it('shows a film without a picture of its own by its beginning', async () => {
  const anna = await Member.signsIn('anna', crypto.randomUUID())
  await anna.opens('Ben Carter')
  await anna.sendsAlbum('service/pictures/river.webm')
  await anna.looksAtTheChat()
  await anna.chooses('Videos')
  await anna.seesFilm()
})

it('tells the size of each file of an album, and none of an empty one', async () => {
  const anna = await Member.signsIn('anna', crypto.randomUUID())
  await anna.opens('Ben Carter')
  await anna.sendsAlbum(file('budget', 1536), file('notes', 0))
  await anna.looksAtTheChat()
  await anna.chooses('Files')
  await anna.seesSizes({ budget: '1.5 KB', notes: '' })
})

it('shows the end of a file name at its end, whatever invisible signs the name has', async () => {
  const anna = await Member.signsIn('anna', crypto.randomUUID())
  await anna.opens('Ben Carter')
  await anna.sendsFile('\u200freport.pdf\u200f.com')
  await anna.seesFile('report.pdf.com', '[data-message-id]')
  await anna.looksAtTheChat()
  await anna.chooses('Files')
  await anna.seesFile('report.pdf.com', '[role=tabpanel]')
})

it('clears a history once that is confirmed, leaves the chat, and forgets what was pinned there', async () => {
  const anna = await Member.signsIn('anna', crypto.randomUUID())
  await anna.opens('Ben Carter')
  await anna.seesPins(true)
  await anna.looksAtTheChat()
  await anna.presses('More')
  await anna.picks('Clear history')
  await anna.sees('only for you')
  await anna.answers('Clear history')
  await anna.isAtTheList()
  await anna.opens('Ben Carter')
  await anna.seesPins(false)
})

it('closes the page of a group for somebody who is taken out of it, and keeps what they were writing', async () => {
  const world = crypto.randomUUID()
  const [grace, ben] = await Promise.all([Member.signsIn('grace', world), Member.signsIn('ben', world)])
  for (const member of [grace, ben]) {
    await member.opensTheGroup('Board games')
    await member.beginsPost('I bring the dice')
    await member.looksAtTheChat()
    await member.chooses('Members')
  }
  await grace.changes('Ben Carter', 'Remove from group')
  await grace.answers('Remove from group')
  await ben.sees('Conversation not found')
  await ben.sees('I bring the dice')
  await ben.isBackInTheChat()
})

it('lets the owner of a group decide who is in it, and what it is called', async () => {
  const world = crypto.randomUUID()
  const [grace, ben] = await Promise.all([Member.signsIn('grace', world), Member.signsIn('ben', world)])
  await grace.opensTheGroup('Board games')
  await grace.looksAtTheChat()
  await grace.chooses('Members')
  await grace.changes('Ben Carter', 'Make admin')
  await grace.hasRow('Ben Carter', 'Admin')
  await grace.changes('Янка Дубовік', 'Remove from group')
  await grace.answers('Remove from group')
  await grace.lacksRow('Янка Дубовік')
  await grace.presses('Group settings')
  await grace.sees('/g/') // its link
  await grace.renamesTheGroup('Chess on Friday')
  await ben.sees('Chess on Friday')
})
