/*
 * Plays people who found and join groups, pin chats, look for others and take in what another app
 * shares. Host adds to Talker the steps in the chat list, in the New chat dialogue and in a group.
 * Each step counts on the screen that the one before it has left, so they are awaited in order.
 * Every test signs in to a world with a random id; two people in the same world see what the other
 * does, and one of them checks the other's work.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { Phone } from './phone'
import { Talker } from './talker'

class Host extends Talker {
  /**
   * The name matches as a part, and a chat's button may hold more than the name, so those who use
   * this take the first match.
   */
  private readonly chat = (name: string) =>
    this.page.getByRole('list', { name: 'Chats' }).getByRole('button', { name })
  /**
   * Gives the names from top to bottom as they are at this moment, so callers poll it.
   */
  chats = () =>
    this.page.getByRole('list', { name: 'Chats' }).getByRole('listitem').locator('.name').allTextContents()

  async starts(way: string) {
    await this.presses('New chat')
    await this.page.getByRole('button', { name: way }).click()
  }
  names = (name: string) => this.page.getByLabel('Name', { exact: true }).fill(name)
  invites = (name: string) => this.page.getByRole('checkbox', { name }).click()
  makesItPublic = () => this.page.getByRole('switch').click()
  looksFor = (text: string) => this.page.getByRole('textbox').last().fill(text)
  joins = (name: string) =>
    this.page.getByRole('listitem').filter({ hasText: name }).getByRole('button', { name: 'Join' }).click()
  leavesGroup = (name: string) =>
    this.page.getByRole('region', { name }).getByRole('button', { name: 'Back' }).click()
  isInGroup = (name: string) => this.page.getByRole('region', { name }).waitFor()

  async does(action: string, name: string) {
    await this.chat(name).first().click({ button: 'right' })
    await this.page.getByRole('menuitem', { name: action, exact: true }).click()
  }
  async movesDown(name: string) {
    // Listening starts before the key is pressed, or a quick answer would be missed. Waiting for
    // it keeps a later reload from cutting off the saving.
    const saved = this.page.waitForResponse((answer) => answer.url().endsWith('/pins/order'))
    await this.page.getByRole('button', { name: `Drag to move: ${name}` }).press('ArrowDown')
    await saved
  }
  deletesForAll = async () => {
    // The switch makes the deletion count for everybody, so it must be turned before Delete is
    // pressed.
    await this.page.getByRole('alertdialog').getByRole('switch').click()
    await this.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  }
  chooses = (name: string) => this.chat(name).first().click()
  hasPhoto = () =>
    expect.poll(() => this.page.locator('[data-message-id]').last().locator('.album img').count()).toBe(1)
  hasFilmOf = (length: string) => this.page.getByText(length, { exact: true }).waitFor()
  chatNumber = () => this.page.url().split('/').at(-1)!
}

it('makes a public group, which somebody else finds and joins; then its owner deletes it for all', async () => {
  const world = crypto.randomUUID()
  const [anna, yanka] = await Promise.all([Host.signsIn('anna', world), Host.signsIn('yanka', world)])
  await anna.starts('Create a group')
  await anna.names('Lake people')
  await anna.makesItPublic()
  await anna.invites('Ben Carter')
  await anna.presses('Create group')
  await anna.isInGroup('Lake people')
  await anna.leavesGroup('Lake people')

  await yanka.starts('Join a group')
  await yanka.looksFor('lake')
  await yanka.joins('Lake people')
  await yanka.isInGroup('Lake people')
  await yanka.leavesGroup('Lake people')

  await anna.does('Delete', 'Lake people')
  await anna.deletesForAll()
  // Yanka has left the group's view but not the group, so the chat has to vanish from her list
  // without her doing anything.
  await expect.poll(() => yanka.chats()).not.toContain('Lake people')
})

it('pins chats and keeps them in the order that they were given', async () => {
  const anna = await Host.signsIn('anna', crypto.randomUUID())
  await anna.does('Pin', 'Ben Carter')
  // Nobody pins Максим here: he is at the top from the start, and Ben comes in below him. One step
  // down then swaps the two.
  await expect.poll(async () => (await anna.chats()).slice(0, 2)).toEqual(['Максим Орлов', 'Ben Carter'])
  await anna.does('Move', 'Максим Орлов')
  await anna.movesDown('Максим Орлов')
  await anna.presses('Done')
  // After a reload the order can no longer come from what the page remembered while dragging.
  await anna.reloads()
  await expect.poll(async () => (await anna.chats()).slice(0, 2)).toEqual(['Ben Carter', 'Максим Орлов'])
})

it('finds people beyond the own chats', async () => {
  const ben = await Host.signsIn('ben', crypto.randomUUID())
  await ben.presses('New chat')
  await ben.sees('Join a group')
  await ben.typesOn('yanka')
  await ben.sees('@yanka')
  await ben.presses('Янка Дубовік @yanka')
  await ben.isWith('Янка')
})

it('hands a photo and a film of another app only to whom they were chosen for', async () => {
  const world = crypto.randomUUID()
  const phone = new Phone('android')
  // Set before Anna signs in, so that the client finds nothing shared if it asks while starting.
  phone.answers('Share', { getSharedText: () => ({}), getSharedFiles: () => ({}) })
  const [anna, ben] = await Promise.all([Host.signsIn('anna', world, { phone }), Host.signsIn('ben', world)])
  await ben.opens('Анна Соколова')
  await anna.opens('Grace Miller')
  // Read while Grace's chat is open, as the number comes from the address.
  const grace = anna.chatNumber()

  const share = (name: string, mimeType: string) => ({
    name,
    mimeType,
    size: 1000,
    path: phone.keeps(name, readFileSync(`service/pictures/${name}`)),
  })
  await phone.tells('Share.shareReceived', { text: 'Our lake' })
  await phone.tells('Share.shareFilesReceived', {
    files: [share('lake.jpg', 'image/jpeg'), share('river.webm', 'video/webm')],
  })
  await anna.sees('2 files')
  await anna.sees('Share: Our lake')
  // A notification leads to Grace's chat while the files still wait for a choice. They must not go
  // to her, and must still be there when Ben is chosen.
  await phone.tells('NotificationState.openConversation', { conversationId: grace })
  await anna.isWith('Grace Miller')
  await anna.leaves()
  await anna.chooses('Ben Carter')
  await anna.presses('Send')
  await ben.hasPhoto()
  await ben.hasFilmOf('0:06')
  // Send hands over the files alone; the text stays in the field for Anna to change or send.
  await anna.hasTyped('Our lake')
})
