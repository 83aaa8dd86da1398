// Two people talk: what one of them does is on the other's screen, in order, and nothing that was typed is lost.
import type { CDPSession } from 'playwright-core'
import { expect, it } from 'vitest'
import { Talker } from './talker'

/**
 * Called anew in each test, so no messages, drafts or read marks pass from one to another.
 */
const newWorld = () => crypto.randomUUID()

/**
 * One person at a screen of their own. lastMessages(), days() and chats() return what is there at
 * that moment, so a test polls them while something is still on its way. Helpers that end in
 * waitFor() wait themselves and fail by timeout.
 */
class Writer extends Talker {
  /** The last messages of the open chat, oldest first. */
  lastMessages = (count: number) =>
    this.page
      .locator('[data-message-id]')
      .allInnerTexts()
      .then((texts) => texts.slice(-count))
  reads = (text: string) => this.row(text).waitFor()

  async scrollsBack() {
    // The wheel turns whatever lies under the mouse, so the mouse has to be over the messages
    // first.
    await this.page.mouse.move(200, 400)
    const newest = this.page.locator('[data-message-id]').last()
    await expect
      .poll(async () => {
        // Each round of the poll scrolls 300 pixels further up, until the top of the newest
        // message lies more than 1000 pixels below the top of the window, which is out of sight.
        await this.page.mouse.wheel(0, -300)
        return (await newest.boundingBox())!.y
      })
      .toBeGreaterThan(1000)
  }
  isOffered = (name: string) => this.page.getByRole('button', { name, exact: true }).waitFor()

  /** Has the browser do it, which puts elements in place of the texts. */
  translatesPage = () =>
    this.page.evaluate(() => {
      const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      const texts: Text[] = []
      // The texts are gathered before any is replaced. A walker standing on a node that has left
      // the document finds no way on, and the rest would stay untranslated.
      while (walker.nextNode()) texts.push(walker.currentNode as Text)
      // Text of nothing but white space stays as it is.
      for (const text of texts.filter(({ data }) => data.trim())) {
        const translation = document.createElement('font')
        translation.textContent = text.data.toUpperCase()
        // The page's old text node is now outside the document, so writing into it would no longer
        // change what is seen.
        text.replaceWith(translation)
      }
    })

  /** Another tab of the browser is in front, or this one again. */
  looksAway = (isHidden = true) =>
    this.page.evaluate(
      (state) => {
        // An own property hides the one that the document inherits. It is configurable, because
        // the way back defines it a second time.
        Object.defineProperty(document, 'visibilityState', { value: state, configurable: true })
        // The browser knows nothing of this change, so the event has to be sent by hand.
        document.dispatchEvent(new Event('visibilitychange'))
      },
      isHidden ? 'hidden' : 'visible',
    )

  /** Lands there, and takes the device out again. */
  async fliesTo(timezoneId: string) {
    // Made on the first flight and kept for the next. Such sessions exist in Chromium only.
    this.devtools ??= await this.page.context().newCDPSession(this.page)
    await this.devtools.send('Emulation.setTimezoneOverride', { timezoneId })
    // The override changes what Date answers but draws nothing; coming into view is the occasion
    // for the page to look at its times again.
    await this.looksAway(false)
  }
  private devtools?: CDPSession
  days = () => this.page.locator('.divider').allInnerTexts()
  chats = () => this.page.getByRole('list', { name: 'Chats' }).getByRole('listitem').allInnerTexts()

  /** The sign beside the time of an own message */
  mark = (text: string) => this.row(text).locator('time + *').innerHTML()

  async chooses(action: string, text: string) {
    await this.row(text).click()
    await this.page.getByRole('menuitem', { name: action }).click()
  }
  async edits(text: string, next: string) {
    await this.chooses('Edit', text)
    // Waits until the old text stands in the field. Typed any sooner, the new words could go out
    // as a message of their own.
    await this.hasTyped(text)
    await this.writes(next)
  }
  async forwards(text: string, name: string) {
    await this.chooses('Forward', text)
    const picker = this.page.getByRole('region', { name: 'Forward message' })
    await picker.waitFor()
    await this.page.getByRole('button', { name }).first().click()
    await picker.getByRole('button', { name: 'Send' }).click()
    // Sending from the picker leads into the chosen chat, where a text can still be added.
    await this.isWith(name)
  }
  /**
   * Hands the file to the input directly, without the system's file dialog. The path counts from
   * the directory the tests run in.
   */
  attaches = (file: string) => this.page.locator('input[type=file]').setInputFiles(file)
  seesPhotoAbove = (text: string) => this.row(text).locator('img').first().waitFor()

  /**
   * The same button is the sign that sending failed and the way to try again.
   */
  private readonly retry = (text: string) => this.row(text).getByRole('button', { name: 'Send again' })
  couldNotSend = (text: string) => this.retry(text).waitFor()
  sendsAgain = (text: string) => this.retry(text).click()
}

async function meet(): Promise<[Writer, Writer]> {
  const world = newWorld()
  const [anna, ben] = await Promise.all([Writer.signsIn('anna', world), Writer.signsIn('ben', world)])
  // Each of the two opens the chat under the other's name, and both stand in it before a test
  // begins.
  await Promise.all([anna.opens('Ben Carter'), ben.opens('Анна Соколова')])
  return [anna, ben]
}

it('shows who types, and what they wrote', async () => {
  const [anna, ben] = await meet()
  await anna.types('On my way')
  await ben.sees('Typing…')
  await anna.presses('Send')
  await ben.sees('On my way')
  await ben.sees('Online')
})

it('shows its sender when a message was read', async () => {
  const [anna, ben] = await meet()
  // The sign of a message known to be read serves as the measure, so the test need not know what
  // it looks like.
  const read = await anna.mark('Beautiful. Go home') // of long ago
  // Ben goes back to the list, where the message reaches him without being read.
  await ben.leaves()
  await anna.writes('Are you there?')
  await ben.sees('Are you there?')
  expect(await anna.mark('Are you there?')).not.toBe(read)
  await ben.opens('Анна Соколова')
  await expect.poll(() => anna.mark('Are you there?')).toBe(read)
  // The chat stays open this time, but in a hidden tab, and that must not count as reading.
  await ben.looksAway()
  await anna.writes('And now?')
  await ben.reads('And now?')
  await ben.writes('Not yet') // whatever would tell of a reader has gone out before it
  await anna.sees('Not yet')
  expect(await anna.mark('And now?')).not.toBe(read)
  await ben.looksAway(false)
  await expect.poll(() => anna.mark('And now?')).toBe(read)
})

it('counts as unread what came while its reader had scrolled back', async () => {
  const [anna, ben] = await meet()
  const read = await anna.mark('Beautiful. Go home')
  await ben.scrollsBack()
  await anna.writes('Down here')
  // Tells that the message has arrived below the part Ben is looking at.
  await ben.isOffered('Jump to latest messages')
  await ben.leaves()
  // The unread count of 1 has to stand right after the text of the message, and joining the items
  // makes their position in the list irrelevant.
  await expect.poll(async () => (await ben.chats()).join()).toMatch(/Down here\s+Message:\s+1/)
  expect(await anna.mark('Down here')).not.toBe(read)
  await ben.opens('Анна Соколова')
  await expect.poll(() => anna.mark('Down here')).toBe(read)

  await ben.scrollsBack()
  await anna.writes('And here')
  // Going down to the message is enough to have read it; the chat need not be left and opened
  // again.
  await ben.presses('Jump to latest messages')
  await expect.poll(() => anna.mark('And here')).toBe(read)
})

it('shows the times of the place where its reader has arrived, without a new start', async () => {
  const [anna, ben] = await meet()
  // Pago Pago is 11 hours behind UTC and Kiritimati 14 ahead, so the two never share a date. At
  // noon UTC on the 5th it is 01:00 on the 5th in one and 02:00 on the 6th in the other.
  await anna.fliesTo('Pacific/Pago_Pago')
  await ben.writes('Have a good flight')
  await anna.reads('Have a good flight')
  await anna.fliesTo('Pacific/Kiritimati') // 25 hours ahead
  await ben.writes('Landed?')
  await anna.reads('Landed?')
  // Both messages are moments apart. Had the earlier divider kept its words from before the
  // flight, "Today" could stand there twice.
  expect((await anna.days()).filter((day) => day === 'Today')).toHaveLength(1)

  // What the running page shows is held against the same page after a reload, which has to work
  // out its times from the start.
  const messages = await anna.lastMessages(5)
  await anna.leaves()
  const chats = await anna.chats()
  await anna.reloads()
  await expect.poll(anna.chats).toEqual(chats)
  await anna.opens('Ben Carter')
  await expect.poll(() => anna.lastMessages(5)).toEqual(messages)
})

it('sends a long text in pieces that arrive in order, before what was written next', async () => {
  const [anna, ben] = await meet()
  // "0000" to "1099" with blanks between, 1100 × 4 + 1099 = 5499 characters. Numbered words show
  // at once what is lost, doubled or out of place.
  const words = Array.from({ length: 1100 }, (_, index) => String(index).padStart(4, '0'))
  await anna.writes(words.join(' '))
  await anna.writes('The end')
  for (const reader of [anna, ben]) {
    await reader.sees('The end')
    // Three messages are "The end" and two pieces, so the text has to fit into two. The pattern
    // passes over times such as 12:34, and a word cut in half would be missing from the result.
    await expect.poll(async () => (await reader.lastMessages(3)).join(' ').match(/\b\d{4}\b/g)).toEqual(words)
  }
})

it('keeps a draft with its chat, over a reload and beside an edit', async () => {
  const anna = await Writer.signsIn('anna', newWorld())
  await anna.opens('Ben Carter')
  await anna.writes('Draft of a plan')
  await anna.types('Not yet finished')
  await anna.leaves()
  await anna.opens('Максим')
  // A draft belongs to one chat and must not follow its writer into another.
  await anna.hasTyped('')
  await anna.leaves()
  await anna.opens('Ben Carter')
  await anna.reloads()
  await anna.hasTyped('Not yet finished')
  await anna.edits('Draft of a plan', 'Plan')
  await anna.sees('Plan')
  // The edit had the field for itself, and the draft comes back once it is saved.
  await anna.hasTyped('Not yet finished')
})

it('shows the new words of a message, also in a page that the browser has translated', async () => {
  const [anna, ben] = await meet()
  await ben.writes('First version')
  // The row has to be there before the translation, so that its text is among those replaced.
  await anna.reads('First version')
  await anna.translatesPage()
  await anna.sees('FIRST VERSION')
  await ben.edits('First version', 'Second version')
  await anna.sees('Second version')
})

it('gives a changed text back when it could not be saved', async () => {
  const anna = await Writer.signsIn('anna', newWorld())
  await anna.opens('Ben Carter')
  await anna.writes('First version')
  // Strikes the change and not the first sending, as the fault asks for PUT.
  await anna.meets('fault', { method: 'PUT', path: '/messages/', status: 500 })
  await anna.edits('First version', 'Second version')
  await anna.sees('Could not send message')
  await anna.hasTyped('Second version')
  // No step switches the fault off, so this second attempt counts on its having struck just once.
  await anna.presses('Send')
  await anna.sees('Second version')
  await anna.hasTyped('')
})

it('forwards first, and keeps text and photo to be sent again when that fails', async () => {
  const [anna, ben] = await meet()
  await anna.leaves()
  await anna.opens('Максим Орлов')
  await anna.forwards('Рюкзак собран', 'Ben Carter')
  await anna.attaches('service/pictures/lake.jpg')
  await anna.types('Look at this')
  // Set after message and chat are chosen, since the forwarding itself waits for "Send".
  await anna.meets('fault', { path: '/forward$', status: 500 })
  await anna.presses('Send')
  await anna.presses('Send again')
  await ben.sees('Look at this')
  // Each of the last two messages is reduced to the words looked for, without time or sender,
  // which leaves their order to compare: the forwarded one first.
  expect((await ben.lastMessages(2)).map((text) => /Рюкзак собран|Look at this/.exec(text)?.[0])).toEqual([
    'Рюкзак собран',
    'Look at this',
  ])
  await ben.seesPhotoAbove('Look at this')
})

it('lets its user write on after a dialog, without a click into the field', async () => {
  const anna = await Writer.signsIn('anna', newWorld())
  await anna.opens('Ben Carter')
  // Checked before the dialogs too, so that a later failure can be put down to them.
  await anna.canWrite()
  await anna.chooses('Delete', 'Beautiful. Go home')
  await anna.presses('Cancel')
  await anna.canWrite()
  await anna.chooses('Report', 'Going. Sketches look great')
  await anna.presses('Close')
  await anna.canWrite()
})

it('keeps the keyboard of a phone that was still composing the last word', async () => {
  const anna = await Writer.signsIn('anna', newWorld(), { isMobile: true, hasTouch: true })
  await anna.opens('Ben Carter')
  await anna.types('On my ')
  await anna.composes('way')
  // "way" is still being composed when the message is sent, and must be in it all the same.
  await anna.presses('Send')
  await anna.sees('On my way')
  await anna.canWrite()
  await anna.composes('Wait')
  // The field has to start empty: a rest of the last composition would give "wayWait".
  await anna.hasTyped('Wait')
})

it('opens the next chat while the last one is closing', async () => {
  // With motion allowed, closing a chat takes a while, and the next one opens during it.
  const anna = await Writer.signsIn('anna', newWorld(), { reducedMotion: 'no-preference' })
  await anna.opens('Ben Carter')
  await anna.types('For Ben')
  await anna.presses('Back')
  await anna.opens('Максим Орлов')
  // Words meant for Ben must not show up in the chat that opens over his.
  await anna.hasTyped('')
  await anna.writes('For Maxim')
  await anna.sees('For Maxim')
})

it('has everything there without a network, and says what could not be sent', async () => {
  const [anna, ben] = await meet()
  await anna.leaves()
  await ben.writes('Before the tunnel')
  await anna.sees('Before the tunnel')
  // Opened and read while there is a network, so that the device has the messages when it is gone.
  await anna.opensAndReads('Ben Carter')
  await anna.meets('silent', {})
  await anna.reloads()
  await anna.reads('Before the tunnel')
  await anna.writes('From the tunnel')
  await anna.couldNotSend('From the tunnel')
  // The message that failed must outlast a reload, together with the offer to send it again.
  await anna.reloads()
  await anna.couldNotSend('From the tunnel')

  await anna.meets('silent', { on: false })
  // The test sends again by hand once the network is back.
  await anna.sendsAgain('From the tunnel')
  await ben.reads('From the tunnel')
})
