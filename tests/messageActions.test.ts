// What people do with a message that is there: react, answer, quote, change, copy, delete, report and pass it on.
import { expect, inject, it } from 'vitest'
import { Talker } from './talker'

/**
 * Playwright refuses tap() in a context without touch, and hasCopied can read the clipboard only
 * with the permission. Tests that use a mouse leave touch out and pass on the permissions alone
 * where they need them.
 */
const phone = { hasTouch: true, isMobile: true, permissions: ['clipboard-read', 'clipboard-write'] }

class Person extends Talker {
  private readonly bubble = (text: string) => this.row(text).locator('[data-bubble]')
  private readonly reaction = (emoji: string, text: string) =>
    this.row(text).getByRole('button', { name: emoji })

  /**
   * Several elements of a bubble can match the same words, and Playwright will not act on more
   * than one, hence last().
   */
  taps = (text: string) => this.bubble(text).getByText(text).last().tap()
  reads = (text: string) => this.bubble(text).waitFor()
  /** The answer with the words that it answers above it */
  readsAnswer = (to: string, answer: string) =>
    this.page
      .locator('[data-bubble]')
      .filter({ hasText: new RegExp(`${to}.*${answer}`) })
      .waitFor()
  follows = (words: string) => this.page.getByRole('button', { name: words }).last().tap()
  /**
   * This wait also ends at once if the bubble was never there, so it proves something only after
   * the message has been seen.
   */
  misses = (text: string) => this.bubble(text).waitFor({ state: 'detached' })

  /**
   * The tap on the words opens the menu. Without `exact`, a name would also match longer entries
   * that contain it.
   */
  async chooses(action: string, text: string) {
    await this.taps(text)
    await this.page.getByRole('menuitem', { name: action, exact: true }).tap()
  }

  async reactsWith(emoji: string, text: string) {
    // The same tap that opens the menu brings up the toolbar. The search stays within the toolbar,
    // as a reaction already given is a button with the same emoji in its name.
    await this.taps(text)
    await this.page.getByRole('toolbar').getByRole('button', { name: emoji }).tap()
  }
  takesBack = (emoji: string, text: string) => this.reaction(emoji, text).tap()
  finds = (emoji: string, text: string) => this.reaction(emoji, text).waitFor()
  findsNo = (emoji: string, text: string) => this.reaction(emoji, text).waitFor({ state: 'detached' })

  /** Keeps a finger on the message. */
  async holds(text: string) {
    await this.page.waitForTimeout(200) // a finger that comes sooner catches the list, which the last message has moved
    // The box is measured after the pause and in coordinates of the window, which is what the
    // touch events below expect. Nothing scrolls the message into view here, so it has to be on
    // the screen already.
    const box = await this.bubble(text).boundingBox()
    const devtools = await this.page.context().newCDPSession(this.page)
    const touchPoints = [{ x: box!.x + 12, y: box!.y + 12 }]
    // tap() lets go at once, so a long press needs raw touch events over the DevTools protocol,
    // which only Chromium browsers offer.
    await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
    await this.page.waitForTimeout(1000)
    // The protocol wants an empty list of points when the finger is lifted.
    await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }

  /** Moves the ends of the selection to these words. */
  marks = (words: string) =>
    this.page.evaluate((wanted) => {
      // There has to be a selection already, or getRangeAt throws; holds comes first for that. The
      // words must stand inside the node where the selection starts, because the walker does not
      // leave its root.
      const node = document.getSelection()!.getRangeAt(0).startContainer
      const texts = document.createTreeWalker(node, NodeFilter.SHOW_TEXT)
      // The walker begins at the root itself, which may be an element without a nodeValue, hence
      // the question mark.
      while (!texts.currentNode.nodeValue?.includes(wanted)) texts.nextNode()
      // For 'please' in 'Yes please' the start is 4 and the end 4 + 6 = 10.
      const start = texts.currentNode.nodeValue.indexOf(wanted)
      document
        .getSelection()!
        .setBaseAndExtent(texts.currentNode, start, texts.currentNode, start + wanted.length)
    }, words)

  /**
   * Measures the words alone and not their element, which may be wider or hold more text.
   */
  private readonly placeOf = (words: string) =>
    this.bubble(words)
      .getByText(words)
      .evaluate((element, wanted) => {
        // Only a text node directly in the element counts, and it must begin with the words. So
        // drags can start at the beginning of a text but not in the middle of it.
        const node = [...element.childNodes].find(({ nodeValue }) => nodeValue?.startsWith(wanted))!
        const range = new Range()
        range.setStart(node, 0)
        range.setEnd(node, wanted.length)
        // The values of a DOMRect are getters and not properties of its own; toJSON makes a plain
        // object that can leave the page.
        return range.getBoundingClientRect().toJSON()
      }, words)

  /** With a mouse, from the start of the first message; `px` tells how far into the last one if not over all of its words. */
  async drags(first: string, last = first, px?: number) {
    const { x, y } = await this.placeOf(first)
    // Both places are measured before the button goes down, so that nothing the drag changes can
    // shift the target.
    const end = await this.placeOf(last)
    await this.page.mouse.move(x, y + 8)
    await this.page.mouse.down()
    // Eight pixels down puts the pointer inside the first line and not on its edge. The steps send
    // moves in between, as a hand does, instead of one jump. With `??`, a distance of 0 would
    // count as given.
    await this.page.mouse.move(end.x + (px ?? end.width), end.y + 8, { steps: 4 })
    await this.page.mouse.up()
  }

  /** The mouse moves a little between press and release. */
  async clicksUnsteadily(link: string) {
    // The wait starts before the drag, since a window that opens at once would otherwise be
    // missed.
    const opened = this.page.waitForEvent('popup')
    await this.drags(link, link, 8)
    await (await opened).close()
  }

  /**
   * A press with Shift held moves the end of the selection and keeps its start. Shift is let go
   * last, so that the keys pressed afterwards come without it.
   */
  async marksOnTo(words: string) {
    await this.page.keyboard.down('Shift')
    await this.drags(words, words, 3)
    await this.page.keyboard.up('Shift')
  }

  /** One after another, as fast as fingers are */
  async pressesKeys(...keys: string[]) {
    for (const key of keys) {
      await this.page.keyboard.press(key)
      await this.page.waitForTimeout(50)
    }
  }

  /**
   * Copying goes on after the key or tap has returned, so the clipboard is read again until it
   * holds the text.
   */
  hasCopied = (text: string) =>
    expect.poll(() => this.page.evaluate(() => navigator.clipboard.readText())).toBe(text)

  /** In the chat list, while somebody is being chosen */
  picks = (name: string) => this.page.getByRole('list', { name: 'Chats' }).getByRole('button', { name }).tap()
  sendsThemOn = () =>
    this.page.getByRole('region', { name: 'Forward' }).getByRole('button', { name: 'Send' }).tap()
  /**
   * Does not wait: it counts what is there at this moment, so the message has to be awaited first.
   */
  counts = (text: string) => this.page.locator('[data-bubble]').filter({ hasText: text }).count()

  confirms = (name: string) => this.page.getByRole('alertdialog').getByRole('button', { name }).tap()
  sheetCloses = () => this.page.getByRole('dialog').waitFor({ state: 'detached' })
}

/** Ben and Grace, each with the chat of the two open. */
async function meet(world: string = crypto.randomUUID()): Promise<[Person, Person]> {
  // Both sign in to the same world, or neither would get what the other writes.
  const [ben, grace] = await Promise.all([
    Person.signsIn('ben', world, phone),
    Person.signsIn('grace', world, phone),
  ])
  await Promise.all([ben.opens('Grace Miller'), grace.opens('Ben Carter')])
  return [ben, grace]
}

it('gives a reaction, and takes it back with a tap on it', async () => {
  const [ben, grace] = await meet()
  await ben.writes('The fern has a new leaf')
  await grace.reactsWith('🔥', 'The fern has a new leaf')
  await ben.finds('🔥', 'The fern has a new leaf')
  await grace.takesBack('🔥', 'The fern has a new leaf')
  await ben.findsNo('🔥', 'The fern has a new leaf')
})

it('answers a message, or a few words of it, changes the answer and copies it', async () => {
  const [ben, grace] = await meet()
  await grace.chooses('Reply', 'Shall I pick up pizza')
  await grace.writes('Yes please')
  await ben.readsAnswer('Shall I pick up pizza on the way', 'Yes please')

  // The first hold selects the message as a whole, as 'Selected: 1' shows in the test of deleting.
  // The second gives the selection of text that marks needs.
  await ben.holds('Yes please')
  await ben.holds('Yes please')
  await ben.marks('please')
  await ben.presses('Quote')
  await ben.writes('So polite')
  // The quote marks show that only the chosen words are quoted and not the whole message.
  await grace.readsAnswer('«please»', 'So polite')

  await ben.chooses('Edit', 'So polite')
  // Editing has to bring the old words into the field first; only then are they replaced.
  await ben.hasTyped('So polite')
  await ben.writes('How polite')
  await grace.reads('How polite')
  await grace.chooses('Copy', 'How polite')
  await grace.hasCopied('How polite')
})

it('answers the words that a mouse was dragged over', async () => {
  const ben = await Person.signsIn('ben', crypto.randomUUID())
  await ben.opens('Grace Miller')
  await ben.writes('The fern has a new leaf')
  await ben.drags('The fern')
  await ben.presses('Quote')
  await ben.writes('It is a Boston fern')
  await ben.readsAnswer('«The fern»', 'It is a Boston fern')

  await ben.drags('It is')
  // 'It is' is copied from the message, and the paste and the '!' must then land in the field
  // without a click on it, which makes 'It is!'.
  await ben.pressesKeys('Control+c', 'Control+v', '!')
  await ben.hasTyped('It is!')
})

it('opens a link though the hand is not quite still, and not when its words are marked', async () => {
  const ben = await Person.signsIn('ben', crypto.randomUUID())
  await ben.opens('Grace Miller')
  // The link leads to the server under test, so that the window it opens needs no other host.
  const link = `${inject('address')}/rules`
  await ben.writes(link)
  // A drag of 8 pixels still has to open the link. The one over its whole width has to mark it, or
  // there would be no Quote to press.
  await ben.clicksUnsteadily(link)
  await ben.drags(link)
  await ben.presses('Quote')
})

it('copies several messages that a mouse has marked, also with Shift and a hand that is not quite still', async () => {
  const ben = await Person.signsIn('ben', crypto.randomUUID(), { permissions: phone.permissions })
  await ben.opens('Grace Miller')
  for (const text of ['The fern has a new leaf', 'The cactus has none', 'Nor has the palm'])
    await ben.writes(text)
  await ben.drags('The fern', 'The cactus')
  // Three pixels into 'Nor' cover no whole letter, so the selection now ends just before the third
  // message. That is why the second is copied to its end and the third not at all.
  await ben.marksOnTo('Nor has')
  await ben.pressesKeys('Control+c')
  await ben.hasCopied('The fern has a new leaf\nThe cactus has none')
})

it('copies an address whole whose middle is not drawn', async () => {
  const ben = await Person.signsIn('ben', crypto.randomUUID(), phone)
  await ben.opens('Grace Miller')
  const words = 'The fern: https://plants.example/ferns/boston?light=little&water=often'
  await ben.writes(words)
  // The message is found by the words before the address, because the address itself is not drawn
  // whole.
  await ben.holds('The fern')
  await ben.holds('The fern')
  await ben.pressesKeys('Control+c')
  await ben.hasCopied(words)
})

it('goes from an answer to the message far back that it is about, and home again', async () => {
  const world = crypto.randomUUID()
  const [ben, grace] = await meet(world)
  await ben.writes('How it all began')
  await grace.chooses('Reply', 'How it all began')
  // So many messages put the first one far from the end, and a device that signs in afresh has to
  // go back for it.
  await ben.writesOften('grace', 'Later', 150)
  await grace.reads('Later 150')
  await grace.writes('Long ago')

  const newPhone = await Person.signsIn('ben', world, phone)
  await newPhone.opens('Grace Miller')
  await newPhone.follows('How it all began')
  // 'Later 2' stands right after the beginning and 'Long ago' at the very end. Seeing one without
  // the other proves that the list has moved to the old place.
  await newPhone.reads('Later 2')
  await newPhone.misses('Long ago')
  await newPhone.presses('Jump to latest messages')
  await newPhone.reads('Long ago')
})

it('reaches a message and its menu with the keyboard', async () => {
  const ben = await Person.signsIn('ben', crypto.randomUUID())
  await ben.opens('Grace Miller')
  await ben.reads('It is in the small print')
  await ben.canWrite()
  // Shift+Tab goes back from the field to the messages, the first Enter opens the menu and the
  // second picks an entry, which has to be Reply.
  await ben.pressesKeys('Shift+Tab', 'Shift+Tab', 'ArrowDown', 'Enter', 'ArrowDown', 'Enter')
  await ben.writes('By keyboard')
  // readsAnswer builds a regular expression, so either author may stand above the answer,
  // whichever message the keys have reached.
  await ben.readsAnswer('(You|Grace Miller)', 'By keyboard')
})

it('deletes several messages for oneself, and says when one of them stays', async () => {
  const [ben, grace] = await meet()
  for (const text of ['First', 'Second', 'Third']) await ben.writes(text)
  await grace.reads('Third')
  await grace.holds('First')
  await grace.sees('Selected: 1')
  await grace.taps('Second')
  await grace.taps('Third')
  // The second tap takes the message out again: 1 by the hold, plus 2, minus 1, leaves 2 selected.
  await grace.taps('Third')
  await grace.sees('Selected: 2')
  await grace.meets('fault', { method: 'DELETE', path: '/messages/', status: 500 })
  await grace.presses('Delete')
  await grace.sees('Action failed')
  // Of the two selected messages the first meets the fault and stays, while the second goes. Ben
  // keeps the second, because Grace has deleted it only for herself.
  await grace.misses('Second')
  await grace.reads('First')
  await grace.reads('Third')
  await ben.reads('Second')
})

it('deletes an own message for everyone, at the second try if need be', async () => {
  const [ben, grace] = await meet()
  await ben.writes('Wrong chat')
  await grace.reads('Wrong chat')
  await ben.meets('fault', { method: 'DELETE', path: '/messages/', status: 500 })
  await ben.chooses('Delete', 'Wrong chat')
  await ben.sees('The message will disappear for everyone.')
  await ben.confirms('Delete')
  await ben.sees('Action failed')
  // The dialog has to stay open after the failure, as nothing chooses Delete from the menu again.
  await ben.confirms('Delete')
  await ben.misses('Wrong chat')
  await grace.misses('Wrong chat')
})

it('reports a message, and tells why it could not', async () => {
  const [, grace] = await meet()
  // The last code has no explanation of its own and must lead to the general words.
  const problems = {
    rate_limited: 'Too many reports in the last hour',
    cannot_report_self: 'You cannot report your own message',
    cannot_report_system: 'System messages cannot be reported',
    not_found: 'The message has already been deleted',
    out_of_paper: 'Could not send the report',
  }
  await grace.chooses('Report', 'Biscuit gets the crust')
  await grace.presses('Spam')
  for (const [code, problem] of Object.entries(problems)) {
    // The fault is set anew for each round. The press after the loop has none ahead of it and goes
    // through from the same sheet.
    await grace.meets('fault', { path: '/complaints', status: 400, code })
    await grace.presses('Send report')
    await grace.sees(problem)
  }
  await grace.presses('Send report')
  await grace.sees('Report sent')
  await grace.sheetCloses()
})

it('forwards to one person from their chat, and to several at once without writing to anybody twice', async () => {
  const [ben, grace] = await meet()
  await grace.chooses('Forward', 'Shall I pick up pizza')
  await grace.picks('Анна')
  await grace.sendsThemOn()
  await grace.meets('fault', { path: '/forward', lose: true })
  await grace.writes('Do you want some?')
  await grace.reads('Shall I pick up pizza')
  await grace.presses('Send again')
  // The retry has to be over before counting, or a second copy could still be on its way.
  await grace.misses('Could not send')
  expect(await grace.counts('Shall I pick up pizza')).toBe(1)

  await ben.chooses('Forward', 'It is in the small print')
  for (const name of ['Анна', 'Board games', 'Максим']) await ben.picks(name)
  await ben.meets('fault', { path: '/forward', status: 500 })
  await ben.sendsThemOn()
  await ben.sees('Could not send')
  // Enter alone must start the second try, so the focus has to be on something that sends.
  await ben.pressesKeys('Enter')
  for (const name of ['Анна', 'Максим']) {
    await ben.opens(name)
    await ben.reads('It is in the small print')
    // One copy and not two: the failed try and the repeated one together may write to each person
    // once.
    expect(await ben.counts('It is in the small print')).toBe(1)
    await ben.leaves()
  }
})
