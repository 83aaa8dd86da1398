// What could not be sent is shown until it is sent, and outlives the page.
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, inject, it } from 'vitest'
import { Talker } from './talker'

/**
 * A Talker whose messages may fail. Its checks look in two places: the message's own row in the
 * open chat, and the chat's button in the list.
 */
class Traveller extends Talker {
  /** Waits for a connection, or could not be sent. */
  async sendsPhoto(caption: string) {
    // The input is filled directly, without a file chooser. The path is relative to the directory
    // the tests run in.
    await this.page.locator('input[type=file]').setInputFiles('service/pictures/lake.jpg')
    await this.writes(caption)
    // Waits for the row alone, not for delivery, so it also completes while the service is silent.
    await this.row(caption).waitFor()
  }
  /** The file is deleted between the two. */
  async picksAndSends(name: string, caption: string) {
    const folder = await mkdtemp(join(tmpdir(), 'unsent-'))
    const file = join(folder, name)
    await writeFile(file, 'content')
    await this.page.locator('input[type=file]').setInputFiles(file)
    // The page has been given the file but not yet told to send it, so reading the content at
    // sending comes too late.
    await rm(folder, { recursive: true })
    await this.writes(caption)
  }
  couldNotSend = (text: string) => this.row(text).getByText('Could not send message').waitFor()
  /**
   * naturalWidth stays 0 until a picture has loaded, and also when it fails, so anything above 0
   * means it is really shown.
   */
  seesPhotoAbove = (text: string) =>
    expect
      .poll(() =>
        this.row(text)
          .locator('img')
          .first()
          .evaluate((picture) => (picture as HTMLImageElement).naturalWidth),
      )
      .toBeGreaterThan(0)
  private readonly warning = (name: string) =>
    this.page.getByRole('button', { name }).getByRole('img', { name: 'Could not send message' })
  isWarnedOf = (name: string) => this.warning(name).waitFor()
  isNoLongerWarnedOf = (name: string) => this.warning(name).waitFor({ state: 'detached' })
  sendsAgain = (text: string) => this.row(text).getByRole('button', { name: 'Send again' }).click()

  /**
   * Shares cookies and storage with the first tab, but starts at the chat list, where opensWindow
   * would copy the current address.
   */
  async opensSecondTab() {
    const tab = new Traveller('anna', await this.page.context().newPage())
    await tab.page.goto(`${inject('address')}/messenger`)
    return tab
  }
  /** Answers whether the page asked before it was left. */
  async reloadsAfterQuestion() {
    // Listening starts before the reload, and the reload is not awaited until the question is
    // accepted: the open dialog holds it up, so awaiting it first would never get past it.
    const asked = this.page.waitForEvent('dialog')
    const reloaded = this.reloads()
    const question = await asked
    await question.accept()
    await reloaded
    return question.type()
  }
}

/**
 * Each call makes a new world, so tests never see each other's messages. Both people end up in
 * their chat with each other.
 */
async function meet(): Promise<[Traveller, Traveller]> {
  const world = crypto.randomUUID()
  const people = await Promise.all([Traveller.signsIn('anna', world), Traveller.signsIn('ben', world)])
  await Promise.all([people[0].opens('Ben Carter'), people[1].opens('Анна Соколова')])
  return people
}

it('tells in the chat list of a text that was not sent, and sends a photo by itself after a reload', async () => {
  const [anna, ben] = await meet()
  await anna.meets('silent', {})
  await anna.writes('From the tunnel')
  await anna.couldNotSend('From the tunnel')
  await anna.sendsPhoto('The lake')
  await anna.canLeave()
  await anna.reloads()
  await anna.seesPhotoAbove('The lake')

  // Nobody presses anything for the photo to arrive. The text stays unsent until sendsAgain.
  await anna.meets('silent', { on: false })
  await ben.seesPhotoAbove('The lake')
  await anna.leaves()
  await anna.isWarnedOf('Ben Carter')
  await anna.reloads()
  await anna.isWarnedOf('Ben Carter')
  await anna.opens('Ben Carter')
  await anna.sendsAgain('From the tunnel')
  await ben.sees('From the tunnel')
  await anna.leaves()
  await anna.isNoLongerWarnedOf('Ben Carter')
})

it('keeps a text also where there is no database, and asks before a photo is lost', async () => {
  const [first] = await meet()
  const anna = await first.opensSecondTab()
  await anna.opens('Ben Carter')
  // The pattern fits paths ending in /messages as well as /upload, so one rule covers the text and
  // the photo.
  await anna.meets('fault', { method: 'POST', path: '/(messages|upload)$', status: 500, times: 2 })
  await anna.writes('From the second tab')
  await anna.couldNotSend('From the second tab')
  await anna.reloads()
  await anna.couldNotSend('From the second tab')
  await anna.sendsPhoto('The lake')
  expect(await anna.reloadsAfterQuestion()).toBe('beforeunload')
})

it('says that a file could not be sent which is gone since it was picked', async () => {
  const [anna] = await meet()
  await anna.picksAndSends('notes.txt', 'My notes')
  await anna.couldNotSend('My notes')
})
