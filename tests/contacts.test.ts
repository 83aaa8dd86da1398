/*
 * Works through the contacts and the chat list in a browser: people are found, asked, accepted,
 * removed, blocked and let in again, and a profile is fetched once more after the network was
 * gone. Acquaintance finds a person's row by the text in it, and its waiting helpers serve as the
 * checks, since a state that is not reached ends in a timeout. Each test signs in to a random
 * world of its own; where two people take part they share it, so that what one does reaches the
 * other's open page.
 */
import { expect, it } from 'vitest'
import { Talker } from './talker'

class Acquaintance extends Talker {
  looksFor = (name: string) => this.page.getByRole('searchbox').fill(name)
  /**
   * Polled, as the page may put the term back a moment after it is shown again.
   */
  hasLookedFor = (name: string) => expect.poll(() => this.page.getByRole('searchbox').inputValue()).toBe(name)
  goesBack = () => this.page.goBack()
  /**
   * The text may match several items, for instance one that encloses another; the last in document
   * order is taken.
   */
  private readonly card = (name: string) => this.page.getByRole('listitem').filter({ hasText: name }).last()
  does = (action: string, name: string) =>
    this.card(name).getByRole('button', { name: action, exact: true }).first().click()
  opensCard = (name: string) => this.card(name).locator('.who').click()
  async opensCardAt(note: string) {
    await this.page.getByText(note).click()
    // "Свернуть" is there once the card has unfolded, so whoever calls this can go on to the
    // buttons in it.
    await this.page.getByRole('button', { name: 'Свернуть' }).waitFor()
  }
  /** Without scrolling to it */
  hasInView = (button: string) =>
    expect
      .poll(async () => (await this.page.getByRole('button', { name: button }).boundingBox())?.y ?? -1)
      .toBeGreaterThan(0)
  private readonly ring = (name: string) => this.card(name).locator('.storied')
  canWatch = (name: string) => this.ring(name).waitFor()
  /**
   * An absent ring satisfies this at once, so it proves something only after canWatch().
   */
  canNotWatch = (name: string) => this.ring(name).waitFor({ state: 'detached' })
  /**
   * card() yields one item at most, so a count of 0 means that no item with the name is left.
   */
  hasNot = (name: string) => expect.poll(() => this.card(name).count()).toBe(0)
  /**
   * Starts from the chat list and returns to it.
   */
  async canNotWriteTo(name: string) {
    await this.page.getByRole('button', { name }).first().click()
    await this.sees('You blocked this user')
    await this.presses('Back')
  }
  isAt = (name: string) => this.card(name).locator(':focus').waitFor()
  /**
   * The request is known to be out when the offer to add this person vanishes from the row.
   */
  hasAsked = (name: string) => this.card(name).getByText('Можно добавить').waitFor({ state: 'detached' })
  /** Why a profile is missing */
  readsTrouble = () => this.page.getByRole('button', { name: 'Retry' }).waitFor()
  hasNoTrouble = () => this.page.getByRole('button', { name: 'Retry' }).waitFor({ state: 'detached' })
  async picks(item: string) {
    await this.presses('Menu')
    await this.page.getByRole('menuitem', { name: item }).click()
  }
  confirms = (label: string) =>
    this.page.getByRole('alertdialog').getByRole('button', { name: label, exact: true }).click()
}

it('finds somebody, asks to be friends, and is let in by them', async () => {
  const world = crypto.randomUUID()
  const [ben, yanka] = await Promise.all([
    Acquaintance.signsIn('ben', world),
    Acquaintance.signsIn('yanka', world),
  ])
  // Yanka has her contacts open before Ben asks, so his request must turn up there by itself.
  await yanka.goesToContacts()
  await ben.goesToContacts()
  await ben.looksFor('Янка')
  await ben.opensCardAt('Можно добавить')
  await ben.presses('Свернуть')
  await ben.does('Добавить', 'Янка')
  await ben.hasAsked('Янка')
  await yanka.hasInView('Add as friends')
  await yanka.presses('Add as friends') // in the request, not in the list of contacts, where he stands too
  await yanka.does('Написать', 'Ben Carter')
  await yanka.isWith('Ben Carter')
})

it('goes on with its search after a profile and Back, and begins anew by the tab', async () => {
  const ben = await Acquaintance.signsIn('ben', crypto.randomUUID())
  await ben.goesToContacts()
  await ben.looksFor('Янка')
  await ben.opensCardAt('Можно добавить')
  await ben.does('Профиль', 'Янка')
  await ben.sees('This profile is only visible to friends')
  // Back in the browser keeps both the term and what it found, while the way over Settings and the
  // tab empties the field.
  await ben.goesBack()
  await ben.hasLookedFor('Янка')
  await ben.sees('Можно добавить')
  await ben.presses('Settings')
  await ben.goesToContacts()
  await ben.hasLookedFor('')
})

it('removes or blocks a contact once that is confirmed, and goes on from the next', async () => {
  const anna = await Acquaintance.signsIn('anna', crypto.randomUUID())
  await anna.goesToContacts()
  await anna.opensCard('Тамара')
  await anna.does('Удалить из друзей', 'Тамара')
  await anna.confirms('Remove')
  await anna.hasNot('Тамара')
  // The focus was in the row that has just been removed, and goes to a neighbour, so keyboard
  // users keep their place.
  await anna.isAt('Янка')
  await anna.opensCard('Максим')
  await anna.does('Заблокировать', 'Максим')
  await anna.confirms('Block')
  await anna.hasNot('Максим')
  await anna.presses('Chats')
  // Blocking takes Максим out of the contacts but leaves his chat, which now says why nothing can
  // be written.
  await anna.canNotWriteTo('Максим')
  await anna.goesToContacts()
  await anna.picks('Blocked')
  await anna.does('Unblock', 'Максим')
  // This looks at the list of blocked people, which he leaves by being unblocked.
  await anna.hasNot('Максим')
  await anna.presses('Back')
  await anna.presses('Chats')
  await anna.opens('Максим')
})

it('takes the stories out of the chat list of whoever is no friend any more', async () => {
  const world = crypto.randomUUID()
  const [anna, grace] = await Promise.all([
    Acquaintance.signsIn('anna', world),
    Acquaintance.signsIn('grace', world),
  ])
  // Has to be seen first, or the check at the end would pass without any change.
  await anna.canWatch('Grace')
  await grace.goesToContacts()
  await grace.opensCard('Анна')
  await grace.does('Удалить из друзей', 'Анна')
  await grace.confirms('Remove')
  // Anna has done nothing since: the ring goes because Grace ended the friendship on her side.
  await anna.canNotWatch('Grace')
})

it('has the profile that could not be loaded as soon as the network is back', async () => {
  const anna = await Acquaintance.signsIn('anna', crypto.randomUUID())
  await anna.goesToContacts()
  await anna.opensCard('Максим')
  // Cut off before the profile is asked for, so that the request itself fails.
  await anna.meets('silent', {})
  await anna.does('Профиль', 'Максим')
  await anna.readsTrouble()
  await anna.meets('silent', { on: false })
  // Nobody presses "Retry"; the page has to load the profile on its own.
  await anna.hasNoTrouble()
})
