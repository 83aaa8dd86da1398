// Posts of people: on their own walls, in the feed of others, and as reposts.
import { expect, it } from 'vitest'
import { Talker } from './talker'

/**
 * `sees` here counts posts that contain a text, unlike the inherited one, so the same words in a
 * form or a menu do not satisfy it.
 */
class Reader extends Talker {
  /**
   * Matches part of the text, ignoring case and treating line breaks as spaces: a post of "There
   * is pie", "and" and "tea" on three lines is found by "There is pie and tea".
   */
  private readonly posts = (text: string) => this.page.getByRole('article').filter({ hasText: text })
  private readonly heart = (text: string) => this.posts(text).first().getByRole('button', { name: '❤️' })

  /**
   * Loads the page anew from the same origin, so nothing that lived only in the old document is
   * carried over.
   */
  goesTo = (page: 'feed' | 'profile' | 'contacts') =>
    this.page.goto(new URL(`/${page}`, this.page.url()).href)

  async publishes(text: string, audience = 'Everyone') {
    await this.presses("What's new?")
    await this.page.getByRole('textbox', { name: "What's new?" }).fill(text)
    // The form starts with "Everyone", and the button that opens the choice bears the name of the
    // current one. For the default the menu is therefore left alone.
    if (audience !== 'Everyone') await this.choosesReaders('Everyone', audience)
    await this.presses('Publish')
  }
  async pastes(text: string) {
    await this.presses("What's new?")
    // The text arrives in one piece without key presses, as with a paste, and goes to whatever has
    // the focus. The form must have focused its field by then.
    await this.page.keyboard.insertText(text)
    await this.presses('Publish')
  }
  hearsOfFailure = () => this.page.getByText('Could not publish the post').waitFor()
  /**
   * The number must match exactly: 2 stands for a post and its repost, 0 for one that is gone.
   */
  sees = (text: string, times = 1) => expect.poll(() => this.posts(text).count()).toBe(times)

  likes = (text: string) => this.heart(text).click()
  hasLiked = (text: string, liked: boolean) =>
    expect.poll(() => this.heart(text).getAttribute('aria-pressed')).toBe(String(liked))
  countsLikes = (text: string, count: number) =>
    expect.poll(() => this.heart(text).textContent()).toContain(`❤️${count}`)

  async reposts(text: string) {
    const button = this.posts(text).first().getByRole('button', { name: 'Repost' })
    await button.click()
    // One tap does not repost yet; the same button has to be tapped again.
    await this.tapsAgain(button)
  }

  private readonly choosesFor = async (text: string, name: string) => {
    // There is no `first()` here, so the text must fit a single post: Playwright refuses to click
    // when several match.
    await this.posts(text).getByRole('button', { name: 'Edit' }).click()
    await this.page.getByRole('menuitem', { name, exact: true }).click()
  }
  async rewrites(text: string, next: string) {
    await this.choosesFor(text, 'Edit')
    // Each line looks for the post again by its old text, so the post has to keep that text until
    // Publish is clicked.
    await this.posts(text).getByRole('textbox', { name: "What's new?" }).fill(next)
    await this.posts(text).getByRole('button', { name: 'Publish' }).click()
  }
  async deletes(text: string) {
    await this.choosesFor(text, 'Delete post')
    // After the first tap the menu item asks "Delete post?", and the second tap goes to it under
    // this new name.
    await this.tapsAgain(this.page.getByRole('menuitem', { name: 'Delete post?' }))
  }

  edits = (text: string) => this.choosesFor(text, 'Edit')
  private readonly audience = (name: string) =>
    this.page.locator('form').getByRole('button', { name, exact: true })
  /**
   * `before` has to be the choice that the form shows now, because its button is found by that
   * name.
   */
  async choosesReaders(before: string, next: string) {
    await this.audience(before).click()
    await this.page.getByRole('menuitemradio', { name: next }).click()
  }
  writesFor = (audience: string) => this.audience(audience).waitFor()
  canChooseReaders = (audience: string, can: boolean) =>
    expect.poll(() => this.audience(audience).isEnabled()).toBe(can)
  /** As the service has it */
  isSeenBy = (text: string, audience: string) =>
    this.posts(text)
      .and(this.page.locator('[aria-busy=false]'))
      .getByRole('img', { name: audience })
      .waitFor()
  async endsFriendshipWith(name: string) {
    const card = this.page.getByRole('listitem').filter({ hasText: name }).last()
    await card.locator('.who').click()
    await card.getByRole('button', { name: 'Удалить из друзей' }).click()
    await this.page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  }

  async thinksBetterOfSharing(text: string) {
    await this.posts(text).first().getByRole('button', { name: 'Share' }).click()
    await this.presses('Cancel')
    await this.page.goBack()
  }
  /** As on iPhones, whose browser learned it late. */
  hasBrowserThatLosesThePlace = () =>
    this.page.addInitScript(() => {
      // The client is told that the browser supports nothing it asks about, and the style really
      // switches off scroll anchoring. The place then holds only if the client itself keeps it.
      // Init scripts run from the next load on, so call this before `goesTo`. The style waits for
      // the document, as there is no head yet when the script runs.
      CSS.supports = () => false
      const style = '<style>* { overflow-anchor: none !important }</style>'
      addEventListener('DOMContentLoaded', () => document.head.insertAdjacentHTML('beforeend', style))
    })
  private readonly placeOf = (text: string) =>
    this.posts(text)
      .first()
      .evaluate((post) => Math.round(post.getBoundingClientRect().top))
  async readsOnWhile(text: string, more: () => Promise<void>) {
    await this.posts(text)
      .first()
      .evaluate((post) => post.children[1]?.scrollIntoView()) // its head is above the screen
    // The place is measured after the scrolling and before the change. Both values are whole
    // pixels, so a shift of up to 2 passes and one of 3 fails.
    const place = await this.placeOf(text)
    await more()
    expect(Math.abs((await this.placeOf(text)) - place)).toBeLessThan(3)
  }
  isAt = (text: string) =>
    expect
      .poll(() =>
        this.posts(text)
          .first()
          .evaluate((post) => post.getBoundingClientRect().top < innerHeight),
      )
      .toBe(true)
}

it('shows what becomes of a post wherever it stands', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Reader.signsIn('anna', world), Reader.signsIn('ben', world)])
  await anna.goesTo('profile')
  await anna.publishes('There is pie')
  await anna.sees('There is pie')

  await ben.goesTo('feed')
  await ben.sees('There is pie')
  // Ben hears nothing while Anna publishes, so the second post has to reach him afterwards,
  // without a reload.
  await ben.meets('silent', {})
  await anna.publishes('It is still warm')
  await ben.meets('silent', { on: false })
  await ben.sees('It is still warm')
  // The fault is used up by the first like: the heart must go back to unpressed, and the second
  // like then succeeds.
  await ben.meets('fault', { path: '/reactions$', status: 500 })
  await ben.likes('There is pie')
  await ben.hasLiked('There is pie', false)
  await ben.likes('There is pie')
  await ben.countsLikes('There is pie', 1)
  await ben.reposts('There is pie')
  // The original and the repost both carry the text. The rewriting and the deletion below must
  // reach both as well, hence 2 and then 0.
  await ben.sees('There is pie', 2)

  await anna.reloads()
  await anna.countsLikes('There is pie', 1)
  await anna.rewrites('There is pie', 'There was pie')
  await anna.sees('There was pie')
  await ben.reloads()
  await ben.sees('There was pie', 2)

  await anna.deletes('There was pie')
  await anna.sees('There was pie', 0)
  await ben.reloads()
  await ben.sees('There was pie', 0)
})

it('keeps the end of a long text that was pasted', async () => {
  const anna = await Reader.signsIn('anna', crypto.randomUUID())
  await anna.goesTo('profile')
  // 1200 times 18 characters and the 7 of the ending make 21,607, so a cut anywhere would lose
  // "The end".
  await anna.pastes(`${'Once upon a time. '.repeat(1200)}The end`)
  await anna.sees('Once upon a time')
  await anna.presses('Show more')
  await anna.sees('The end')
})

it('is written again after a reload that came before the answer', async () => {
  const anna = await Reader.signsIn('anna', crypto.randomUUID())
  await anna.goesTo('profile')
  // The answer is held back so long that the reload comes first. The post is already shown by
  // then, though the service has not accepted it.
  await anna.meets('fault', { method: 'POST', path: '/posts$', delay: 3000, status: 500 })
  await anna.publishes('There is pie', 'Only me')
  await anna.sees('There is pie')
  await anna.reloads()
  // The form must come back with the readers chosen before the reload, not with the default.
  await anna.writesFor('Only me')
  await anna.presses('Publish')
  await anna.isSeenBy('There is pie', 'Visible only to you')
})

it('leads back from the chats to the post that was to be shared', async () => {
  const anna = await Reader.signsIn('anna', crypto.randomUUID())
  await anna.goesTo('feed')
  await anna.thinksBetterOfSharing('Спорим давно')
  await anna.isAt('Спорим давно')
})

it('stays where it is read when others come in above it', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Reader.signsIn('anna', world), Reader.signsIn('ben', world)])
  await anna.hasBrowserThatLosesThePlace()
  await anna.goesTo('feed')
  await anna.sees('Спорим давно')
  await ben.goesTo('profile')
  await anna.readsOnWhile('Спорим давно', async () => {
    await ben.publishes('There is pie')
    await ben.sees('There is pie')
    // With the sockets closed the client has to connect again, and the new post comes in above the
    // one being read.
    await anna.meets('close-sockets', {})
    await anna.sees('There is pie')
  })
})

it('stays where it is read when it grows', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Reader.signsIn('anna', world), Reader.signsIn('ben', world)])
  await ben.goesTo('profile')
  await ben.publishes('There is pie')
  await ben.sees('There is pie')
  await anna.hasBrowserThatLosesThePlace()
  await anna.goesTo('feed')
  await anna.sees('There is pie')
  await anna.readsOnWhile('There is pie', async () => {
    // The post grows by two lines while its head is above the screen, so without a correction the
    // text below would move down.
    await ben.rewrites('There is pie', 'There is pie\nand\ntea')
    await ben.sees('There is pie and tea')
    await anna.meets('close-sockets', {})
    await anna.sees('There is pie and tea')
  })
})

it('has the readers that its author sees on it, in each window and after a lost answer', async () => {
  const anna = await Reader.signsIn('anna', crypto.randomUUID())
  await anna.goesTo('profile')
  await anna.publishes('There is pie')
  await anna.sees('There is pie')
  // This form stays open in the first window while the second one changes the readers. It must
  // follow the change, which `writesFor` checks below.
  await anna.edits('There is pie')
  const beside = await anna.opensWindow()
  await beside.edits('There is pie')
  await beside.choosesReaders('Everyone', 'Only me')
  await beside.meets('fault', { method: 'PUT', path: '/posts/', delay: 3000 })
  await beside.presses('Publish')
  // While the answer is delayed, the choice of readers is locked.
  await beside.canChooseReaders('Only me', false)
  await beside.isSeenBy('There is pie', 'Visible only to you')
  await anna.writesFor('Only me')

  await beside.edits('There is pie')
  await beside.choosesReaders('Only me', 'Friends')
  // Only the answer is lost here, so the window has to find out by itself that the change was
  // made.
  await beside.meets('fault', { method: 'PUT', path: '/posts/', lose: true })
  await beside.presses('Publish')
  await beside.isSeenBy('There is pie', 'Visible to friends')
})

it('keeps what its author has changed on another device', async () => {
  const world = crypto.randomUUID()
  const [phone, desk] = await Promise.all([Reader.signsIn('anna', world), Reader.signsIn('anna', world)])
  await phone.goesTo('profile')
  await phone.publishes('The door code is 1234')
  await phone.sees('The door code is 1234')
  await desk.goesTo('profile')
  await desk.sees('The door code is 1234')
  await phone.edits('The door code is 1234')
  await phone.choosesReaders('Everyone', 'Only me')
  await phone.presses('Publish')
  await phone.isSeenBy('The door code is 1234', 'Visible only to you')

  // The phone has changed the readers since the desk loaded the post. Changing the text here must
  // not send the old "Everyone" along.
  await desk.rewrites('The door code is 1234', 'Ask me for the code')
  await desk.isSeenBy('Ask me for the code', 'Visible only to you')
  // The same the other way round: the phone still shows the old text, and saving new readers must
  // not bring it back.
  await phone.edits('The door code is 1234')
  await phone.choosesReaders('Only me', 'Friends')
  await phone.presses('Publish')
  await phone.isSeenBy('Ask me for the code', 'Visible to friends')
})

it('is for those whom its author chose last, though the answer to another choice was lost', async () => {
  const anna = await Reader.signsIn('anna', crypto.randomUUID())
  await anna.goesTo('profile')
  await anna.publishes('There is pie', 'Only me')
  await anna.isSeenBy('There is pie', 'Visible only to you')
  await anna.edits('There is pie')
  await anna.choosesReaders('Only me', 'Everyone')
  await anna.meets('fault', { method: 'PUT', path: '/posts/', lose: true })
  await anna.meets('fault', { method: 'GET', path: '/posts/post-', delay: 1 })
  // With the answer to the change lost and this question refused, the client cannot know whether
  // "Everyone" was accepted.
  await anna.meets('fault', { method: 'GET', path: '/posts/post-', status: 503 }) // nobody tells what became of it
  await anna.presses('Publish')
  await anna.choosesReaders('Everyone', 'Only me')
  await anna.meets('close-sockets', {})
  // After the new connection the post shows that the lost change did take effect. The open form
  // must still hold "Only me", so that the next Publish applies it.
  await anna.isSeenBy('There is pie', 'Visible to everyone')
  await anna.presses('Publish')
  await anna.isSeenBy('There is pie', 'Visible only to you')
})

it('is there once, for those whom its author chose last, though its answers were lost', async () => {
  const anna = await Reader.signsIn('anna', crypto.randomUUID())
  await anna.goesTo('profile')
  // Two answers are lost, so a second attempt does not help either and the failure is reported,
  // although the post may already exist.
  await anna.meets('fault', { method: 'POST', path: '/posts$', lose: true, times: 2 })
  await anna.publishes('There is pie')
  await anna.hearsOfFailure()
  await anna.choosesReaders('Everyone', 'Only me')
  await anna.presses('Publish')
  await anna.isSeenBy('There is pie', 'Visible only to you')
  // Publishing again must change the post that got through and not add another, hence exactly one.
  await anna.sees('There is pie', 1)
})

it('is gone from the screens of those who are no friends any more', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Reader.signsIn('anna', world), Reader.signsIn('ben', world)])
  await ben.goesTo('profile')
  await ben.publishes('I never liked that pizza', 'Friends')
  await ben.sees('I never liked that pizza')
  await anna.goesTo('feed')
  await anna.sees('I never liked that pizza')
  await ben.goesTo('contacts')
  await ben.endsFriendshipWith('Анна')
  // Anna neither reloads nor goes elsewhere, so the post has to vanish from the feed she has open.
  await anna.sees('I never liked that pizza', 0)
})
