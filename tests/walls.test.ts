// Groups are walls: everybody writes posts there, answers them and votes. A post can be passed on to a chat.
import { resolve } from 'node:path'
import { expect, it } from 'vitest'
import { Talker } from './talker'

/**
 * A Talker on a group's wall. Posts, comments and the composer are found by their visible text,
 * and each locator is looked up anew at every step, so a text has to fit the page as it is at that
 * moment.
 */
class Neighbour extends Talker {
  private readonly composer = () => this.page.getByRole('region', { name: "What's new?" })
  /**
   * Searched inside the composer, because a post that is being edited has a textbox with the same
   * name.
   */
  private readonly text = () => this.composer().getByRole('textbox', { name: "What's new?" })
  private readonly post = (text: string) => this.page.getByRole('article').filter({ hasText: text }).first()
  private readonly comments = () => this.page.getByRole('dialog', { name: 'Comments' })

  async opensWall(name: string) {
    // The page's clock has to be replaced before the wall opens, so that timers started there obey
    // fastForward in waits. Whoever has not come through here cannot use waits.
    await this.page.clock.install()
    await this.page.getByRole('button', { name }).first().click()
    await this.composer().waitFor()
  }

  /** Nobody is told of posts and comments: a page asks for them now and then. */
  waits = () => this.page.clock.fastForward(30_000)

  words = (text: string) => this.text().fill(text)
  /**
   * For the closed composer, which is a button. words alone is for a composer that is open
   * already.
   */
  async begins(text: string) {
    await this.presses("What's new?")
    await this.words(text)
  }
  publishes = () => this.composer().getByRole('button', { name: 'Publish' }).click()
  hasWritten = (text: string) => expect.poll(() => this.text().inputValue()).toBe(text)
  async addsPictures(...names: string[]) {
    await this.composer().getByRole('button', { name: 'Attach' }).click()
    // The wait begins before "Gallery" is pressed, or the chooser could open unnoticed.
    const picker = this.page.waitForEvent('filechooser')
    await this.presses('Gallery')
    await (await picker).setFiles(names.map((name) => `service/pictures/${name}`))
  }
  /** Lets go of it as soon as the pointer has come from the header to the posts. */
  async drops(...names: string[]) {
    const protocol = await this.page.context().newCDPSession(this.page)
    // The browser needs absolute paths. A name of "." becomes the pictures folder itself.
    const files = names.map((name) => resolve('service/pictures', name))
    const data = { items: [], files, dragOperationsMask: 1 }
    // Sent strictly one after another. The pointer enters and moves at y 20, then drops at 500
    // with no dragOver there first.
    for (const [type, y] of [
      ['dragEnter', 20],
      ['dragOver', 20],
      ['drop', 500],
    ] as const)
      await protocol.send('Input.dispatchDragEvent', { type, x: 200, y, data })
  }
  /**
   * Each picture in the composer has a button to remove it, so counting those buttons counts the
   * pictures.
   */
  hasPictures = (count: number) =>
    expect
      .poll(() =>
        this.composer()
          .getByRole('button', { name: /^Remove/ })
          .count(),
      )
      .toBe(count)
  reads = (post: string, part: string | RegExp) => this.post(post).getByText(part).first().waitFor()
  countsPosts = (text: string, count: number) =>
    expect.poll(() => this.page.getByRole('article').filter({ hasText: text }).count()).toBe(count)

  /** With the keyboard alone, from the closed composer */
  async asks(question: string, answers: [string, string]) {
    await this.composer().getByRole('button', { name: 'Attach' }).press('Enter')
    await this.page.getByRole('button', { name: 'Poll' }).press('Enter')
    // composes writes into whatever has the focus, so the first line would be lost if the question
    // field did not have it yet.
    await expect
      .poll(() =>
        this.composer()
          .getByPlaceholder('Poll question')
          .evaluate((field) => field.matches(':focus')),
      )
      .toBe(true)
    // No field is named here: Enter itself has to lead from the question to the first answer and
    // on to the second.
    for (const line of [question, ...answers]) {
      await this.composes(line)
      await this.page.keyboard.press('Enter')
    }
    await this.publishes()
  }
  /**
   * "Edit" is the name of the button that opens the menu and of an item in it, so the role tells
   * them apart.
   */
  private async choosesFor(post: string, name: string) {
    await this.post(post).getByRole('button', { name: 'Edit' }).click()
    await this.page.getByRole('menuitem', { name, exact: true }).click()
  }
  async rewrites(post: string, text: string) {
    await this.choosesFor(post, 'Edit')
    // The post is still looked up by its old text, here and for "Publish", so that text must stay
    // in the article until the change is published.
    await this.post(post).getByRole('textbox', { name: "What's new?" }).fill(text)
    await this.post(post).getByRole('button', { name: 'Publish' }).click()
  }
  async deletes(post: string) {
    await this.choosesFor(post, 'Delete post')
    // The first tap turns the item into a question. The second must come after a pause, or both
    // would count as one.
    await this.tapsAgain(this.page.getByRole('menuitem', { name: 'Delete post?' }))
  }
  async votes(poll: string, answer: string) {
    await this.post(poll).getByRole('checkbox', { name: answer }).click()
    await this.post(poll).getByRole('button', { name: 'Publish' }).click()
    // Completes only when the page confirms the vote, so whoever calls this can rely on it being
    // counted.
    await this.reads(poll, 'Your vote counted')
  }

  opensComments = (post: string) =>
    this.post(post)
      .getByRole('button', { name: /comment/ })
      .click()
  private readonly comment = () => this.comments().getByRole('textbox')
  beginsComment = (text: string) => this.comment().fill(text)
  hasBegunComment = (text: string) => expect.poll(() => this.comment().inputValue()).toBe(text)
  /** Completes when the comment is on its way: before that, a reload puts it back into its field. */
  async says(text: string) {
    // Set up before Enter is pressed, since the request may leave at once. Only its departure is
    // awaited, so tests can act while the answer is delayed.
    const sent = this.page.waitForRequest(
      (request) => request.method() === 'POST' && request.url().endsWith('/comments'),
    )
    await this.comment().fill('')
    await this.composes(text)
    await this.page.keyboard.press('Enter')
    await sent
  }
  private readonly commentButton = (comment: string, name: string) =>
    this.comments().getByRole('article').filter({ hasText: comment }).first().getByRole('button', { name })
  answers = (comment: string) => this.commentButton(comment, 'Reply').click()
  async deletesComment(comment: string) {
    await this.commentButton(comment, 'Delete').click()
    // The name is matched as a part, so the button is found again even if its label has grown into
    // a question.
    await this.tapsAgain(this.commentButton(comment, 'Delete'))
  }
  /**
   * Also satisfied when the text is not in the page at all.
   */
  noLongerSees = (text: string) => this.page.getByText(text).waitFor({ state: 'hidden' })
  readsComment = (text: string) => this.comments().getByRole('article').filter({ hasText: text }).waitFor()
  countsComments = (text: string, count: number) =>
    expect.poll(() => this.comments().getByRole('article').filter({ hasText: text }).count()).toBe(count)
  /** The comment before has arrived. */
  canSayMore = () => expect.poll(() => this.comments().locator('[type=submit]').isEnabled()).toBe(true)

  async forwards(text: string, to: string) {
    await this.row(text).locator('[data-bubble]').click({ button: 'right' })
    await this.page.getByRole('menuitem', { name: 'Forward' }).click()
    await this.page.getByRole('list', { name: 'Chats' }).getByRole('button', { name: to }).click()
    await this.presses('Send')
    // Waits for the region alone: a group opens as a wall, which has no "Message" field for isWith
    // to find.
    await this.page.getByRole('region', { name: to }).waitFor()
  }
  /** In the chat list */
  hasRow = (name: string, text: RegExp) =>
    this.page.getByRole('button', { name }).filter({ hasText: text }).waitFor()

  /**
   * The target is a chat here, so isWith can wait for its message field.
   */
  async passesOn(post: string, to: string) {
    await this.post(post).getByRole('button', { name: 'Share' }).click()
    await this.page.getByRole('button', { name: to }).first().click()
    await this.presses('Send')
    await this.isWith(to)
  }
}

/**
 * This group and its poll are there in every new world; no test creates them.
 */
const group = 'Board games on Thursday'
const poll = 'What do we play first?'

it('lets two people write, vote and talk on the wall of their group at the same time', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Neighbour.signsIn('anna', world), Neighbour.signsIn('ben', world)])
  const both = [anna, ben]
  await Promise.all(both.map((one) => one.opensWall(group)))
  await anna.begins('Who is there?')
  await anna.publishes()
  await ben.waits()
  await ben.countsPosts('Who is there?', 1)

  // Run by both people at once, so each post and vote has to hold while the other person's
  // arrives.
  const takesPart = async (one: Neighbour, text: string, answer: string) => {
    await one.begins(text)
    await one.publishes()
    await one.votes(poll, answer)
  }
  await Promise.all([
    takesPart(anna, 'I bring the pie', 'Cards'),
    takesPart(ben, 'I bring the dice', 'The one with the sheep'),
  ])
  for (const one of both) {
    await one.waits()
    await one.countsPosts('I bring the', 2)
    // The total includes both votes just given, whichever came first.
    await one.reads(poll, '5 votes')
  }

  await Promise.all(both.map((one) => one.opensComments('I bring the pie')))
  await anna.says('Cherry')
  await ben.waits()
  await ben.answers('Cherry')
  await ben.says('Half of it?')
  await anna.waits()
  await anna.readsComment('Half of it?')

  // ben's answer is begun before the comment it belongs to is deleted, and must still go through
  // afterwards.
  await ben.answers('Cherry')
  await ben.beginsComment('I like')
  await anna.deletesComment('Cherry')
  await ben.waits()
  await ben.sees('Comment deleted')
  await ben.says('I like apples')
  await anna.waits()
  await anna.readsComment('I like apples')

  // Left unsent on purpose. It has to survive the rewriting and deletion of the post, and is
  // looked for at the end.
  await ben.beginsComment('With cream')
  await anna.presses('Close')
  await anna.rewrites('I bring the pie', 'I bring a cake')
  await ben.waits()
  // Three comments were written and "Cherry" was deleted, which leaves 2.
  await ben.reads('I bring a cake', '2 comments')
  await anna.deletes('I bring a cake')
  await ben.meets('close-sockets', {}) // with the connection comes what nobody tells
  await ben.sees('Post unavailable')
  await ben.hasBegunComment('With cream')
})

it('takes a poll that is written line by line, and then the next post', async () => {
  const anna = await Neighbour.signsIn('anna', crypto.randomUUID())
  await anna.opensWall(group)
  await anna.asks('Pie or cake?', ['Pie', 'Cherry pie'])
  // "Pie" would not do here, as the question contains it too.
  await anna.reads('Pie or cake?', 'Cherry pie')
  await anna.countsPosts('Pie or cake?', 1)
  // Nothing is clicked first, so the composer must have taken the focus back after publishing the
  // poll.
  await anna.typesOn('so do I')
  await anna.hasWritten('so do I')
})

it('keeps what could not be published, and publishes it once', async () => {
  const anna = await Neighbour.signsIn('anna', crypto.randomUUID())
  await anna.opensWall(group)
  await anna.addsPictures('cat.jpg', 'lake.jpg')
  await anna.words('The cat wins')

  await anna.meets('fault', { method: 'POST', path: '/upload$', status: 500 })
  await anna.publishes()
  await anna.sees('Could not publish the post')
  // The error has been seen by now, so the attempt is over when the posts are counted.
  await anna.countsPosts('The cat wins', 0)

  // The service has the post, but its answers are lost.
  await anna.meets('fault', { method: 'POST', path: '/posts$', lose: true, times: 2 })
  await anna.publishes()
  await anna.sees('Could not publish the post')
  // Leaving the wall and coming back shows that text and pictures are kept beyond the open
  // composer.
  await anna.presses('Back')
  await anna.opensWall(group)
  await anna.hasWritten('The cat wins')
  await anna.hasPictures(2)
  await anna.publishes()
  // The service already has the post from the attempt whose answer was lost, so publishing again
  // must not make a second one.
  await anna.countsPosts('The cat wins', 1)
  await anna.presses('Back')
  await anna.hasRow(group, /The cat wins/)
  await anna.opensWall(group)
  // After a reload the wall shows what the service has, not what the page remembered.
  await anna.reloads()
  await anna.countsPosts('The cat wins', 1)
})

it('gives a comment that fails late back to the post it was written for', async () => {
  const anna = await Neighbour.signsIn('anna', crypto.randomUUID())
  await anna.opensWall(group)
  await anna.opensComments('Thursday is at my place')
  // Three seconds leave time to close this post and open another before the failure arrives.
  await anna.meets('fault', { method: 'POST', path: '/comments$', status: 500, delay: 3000 })
  await anna.says('I come late')
  await anna.presses('Close')
  await anna.opensComments(poll)
  await anna.sees('Could not send the comment')
  // The error appears under the poll, but the failed text must not land in the poll's field.
  await anna.hasBegunComment('')
  await anna.presses('Close')
  await anna.opensComments('Thursday is at my place')
  await anna.hasBegunComment('I come late')
})

it('sends an answer that has failed to nobody else', async () => {
  const anna = await Neighbour.signsIn('anna', crypto.randomUUID())
  await anna.opensWall(group)
  await anna.opensComments('Thursday is at my place')
  await anna.meets('fault', { method: 'POST', path: '/comments$', status: 500, delay: 3000 })
  await anna.answers('New rule')
  await anna.says('You always win')
  // Happens while the first comment is still on its way, so its failure meets an answer to
  // somebody else.
  await anna.answers('I bring the trains')
  await anna.beginsComment('All of them?')
  await anna.sees('Could not send the comment')
  await anna.says('All of them?')
  await anna.readsComment('All of them?')
  // The failed text comes back only once the second comment has left the field, and it brings back
  // the person it was meant for.
  await anna.hasBegunComment('You always win')
  await anna.sees('Reply Grace Miller')
})

it('has each comment once, though its answer was lost or came after a reload', async () => {
  const anna = await Neighbour.signsIn('anna', crypto.randomUUID())
  await anna.opensWall(group)
  await anna.opensComments('Thursday is at my place')
  await anna.meets('fault', { method: 'POST', path: '/comments$', lose: true, delay: 1000 })
  await anna.says('I bring cups')
  // Typed within the second before the first comment is settled. It must be neither overwritten
  // nor sent with it.
  await anna.beginsComment('And plates')
  await anna.canSayMore()
  await anna.hasBegunComment('And plates')
  await anna.countsComments('I bring cups', 1)

  // It can't be looked for at once, either.
  await anna.meets('fault', { method: 'POST', path: '/comments$', lose: true })
  // This rule and the next name no method, so they also fit the request that reads the comments.
  // The lost comment therefore cannot be confirmed straight away, and the error shows until it is
  // found.
  await anna.meets('fault', { path: '/comments$', status: 503 })
  await anna.meets('fault', { path: '/comments$', delay: 1000 })
  await anna.says('And spoons')
  await anna.sees('Could not send the comment')
  await anna.noLongerSees('Could not send the comment')
  await anna.countsComments('And spoons', 1)

  await anna.meets('fault', { method: 'POST', path: '/comments$', delay: 1000 })
  await anna.says('Or forks')
  // says returns when the request has left, so the reload falls into the second before the answer.
  await anna.reloads()
  await anna.opensComments('Thursday is at my place')
  await anna.countsComments('Or forks', 1)
  // The comment has arrived, so it must not also come back as a draft.
  await anna.hasBegunComment('')
})

it('takes a picture that is dropped on it, and no folder, then what is typed', async () => {
  const anna = await Neighbour.signsIn('anna', crypto.randomUUID())
  await anna.opensWall(group)
  await anna.drops('.', 'lake.jpg')
  // Two things are dropped, the folder and one picture, and only the picture counts.
  await anna.hasPictures(1)
  // No click comes before this, so the drop itself has to put the focus into the field.
  await anna.composes('Our lake')
  await anna.hasWritten('Our lake')
})

it('publishes what is forwarded to a group, and tells its members until they have read it', async () => {
  const world = crypto.randomUUID()
  const [anna, grace] = await Promise.all([
    Neighbour.signsIn('anna', world),
    Neighbour.signsIn('grace', world),
  ])
  await anna.opens('Ben')
  await anna.forwards('Beautiful. Go home', group)
  await grace.reloads()
  // The row has to end with 1, the number of unread posts.
  await grace.hasRow(group, /Beautiful. Go home.*1$/)
  await grace.opensWall(group)
  await grace.countsPosts('Beautiful. Go home', 1)
  // Forwarding has left anna on the group's wall, so she need not open it.
  await anna.opensComments('Beautiful. Go home')
  await anna.says('Who does the washing-up?')
  await grace.waits()
  await grace.reads('Beautiful. Go home', '1 comment')
  await grace.presses('Back')
  await grace.reloads()
  // The row now ends with the comment itself. A number behind it would break the match, so nothing
  // may count as unread.
  await grace.hasRow(group, /washing-up\?$/)
})

it('shows a post that was passed on to a chat', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Neighbour.signsIn('anna', world), Neighbour.signsIn('ben', world)])
  await ben.opens('Анна')
  await anna.opensWall(group)
  await anna.passesOn('Thursday is at my place', 'Ben')
  // Looks for other words than those the post was found by, so the post's content has to be shown
  // on both sides.
  for (const one of [anna, ben]) await one.sees('Bring a game, a snack')
})
