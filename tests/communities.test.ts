// Communities: their channels over the chat list, the ways between them and back, and channels as targets.
import { expect, it } from 'vitest'
import { Talker } from './talker'

const phone = { hasTouch: true, isMobile: true }
const newWorld = () => crypto.randomUUID()

const sky = 'Night Sky Club'
const yard = 'Липовый двор'

class Person extends Talker {
  private readonly panel = (community: string) => this.page.getByRole('region', { name: community })
  private readonly channel = (community: string, name: string) =>
    this.panel(community).getByRole('button', { name }).first()

  /** From the chat list */
  async enters(community: string) {
    await this.page.getByRole('list', { name: 'Chats' }).getByRole('button', { name: community }).click()
    await this.isIn(community)
  }
  isIn = (community: string) => this.panel(community).getByRole('heading', { level: 1 }).waitFor()
  leavesCommunity = (name: string) => this.panel(name).getByRole('button', { name: 'Back' }).click()
  /** Somebody has to find it first: a quick second tap would still be meant for what led here. */
  follows = (text: string) => this.tapsAgain(this.page.getByText(text).last())
  isOnList = () => this.page.waitForURL((url) => url.pathname === '/messenger')
  goesOver = (name: string) =>
    this.page.getByRole('navigation', { name: 'Chats' }).getByRole('button', { name }).click()
  async opensChannel(community: string, name: string) {
    await this.channel(community, name).click()
    await this.isWith(name)
  }
  reads = (community: string, channel: string) => this.channel(community, channel).innerText()
  channels = (community: string) =>
    this.panel(community)
      .locator('section li')
      .evaluateAll((rows) => rows.map((row) => (row as HTMLElement).innerText.split('\n')[0]))
  canChoose = (community: string, channel: string) => this.channel(community, channel).isEnabled()
  /** Under the chat the community is drawn a moment longer, with a Back of its own. */
  async closes(chat: string) {
    await this.page.getByRole('region', { name: chat }).getByRole('button', { name: 'Back' }).click()
    await this.field().waitFor({ state: 'detached' })
  }

  async forwards(text: string) {
    await this.row(text).locator('[data-bubble]').getByText(text).last().click()
    await this.page.getByRole('menuitem', { name: 'Forward', exact: true }).click()
    await this.page.getByRole('region', { name: 'Forward' }).waitFor()
  }
  async deletesChannel(name: string) {
    await this.page.getByRole('region', { name }).getByRole('heading', { name }).click()
    await this.presses('Delete channel')
    await this.page.getByRole('alertdialog').getByRole('button', { name: 'Delete channel' }).click()
  }
  choosesChannel = (community: string, name: string) => this.channel(community, name).click()
  sendsOn = () =>
    this.page.getByRole('region', { name: 'Forward' }).getByRole('button', { name: 'Send' }).click()
}

it('leads from the list into a channel, to other chats and communities, and back the same way', async () => {
  const world = newWorld()
  const [anna, ben] = await Promise.all([
    Person.signsIn('anna', world, phone),
    Person.signsIn('ben', world, phone),
  ])
  await Promise.all([anna.enters(sky), ben.enters(sky)])
  await ben.opensChannel(sky, 'Campfire')
  await ben.writes('Clouds are gone')
  await expect.poll(() => anna.reads(sky, 'Campfire')).toMatch(/Ben:\s+Clouds are gone[^]+4$/)

  await anna.opensChannel(sky, 'Campfire')
  await anna.writes('Hats on!')
  await ben.sees('Hats on!')
  await anna.closes('Campfire')
  await anna.isIn(sky)
  await expect.poll(() => anna.reads(sky, 'Campfire')).toMatch(/You:\s+Hats on!$/)

  await anna.goesOver('Ben Carter')
  await anna.isWith('Ben Carter')
  await anna.closes('Ben Carter')
  await anna.isIn(sky)
  await anna.goesOver(yard)
  await anna.isIn(yard)
  await anna.leavesCommunity(yard)
  await anna.isOnList()
})

it('leads from a community back to the chat in which somebody pointed to it', async () => {
  const grace = await Person.signsIn('grace', newWorld(), phone)
  await grace.opens('Анна Соколова')
  await grace.follows('added you to the community')
  await grace.isIn('Communities') // to its members alone it has a name
  await grace.leavesCommunity('Communities')
  await grace.isWith('Анна Соколова')
  await grace.closes('Анна Соколова')
  await grace.isOnList()
})

it('leads from channels and chats beside the community back to the list, whatever was opened there', async () => {
  const anna = await Person.signsIn('anna', newWorld(), { viewport: { width: 1400, height: 900 } })
  await anna.enters(sky)
  await anna.opensChannel(sky, 'Campfire')
  await anna.goesOver('Ben Carter')
  await anna.isWith('Ben Carter')
  await anna.goesOver(yard)
  await anna.opensChannel(yard, 'Скамейка')
  await anna.leavesCommunity(yard)
  await anna.isOnList()
})

it('has the channels of last time at a start without a network', async () => {
  const anna = await Person.signsIn('anna', newWorld())
  await anna.enters(yard)
  await anna.sees('Где кот')
  const before = await anna.channels(yard)
  expect(before).toContain('Объявления')
  await anna.meets('silent', { on: true })
  await anna.reloads()
  await expect.poll(() => anna.channels(yard)).toEqual(before)
})

it('sends messages on to channels in which one may write', async () => {
  const world = newWorld()
  const [yanka, ben] = await Promise.all([Person.signsIn('yanka', world), Person.signsIn('ben', world)])
  await yanka.enters(sky)
  await yanka.opensChannel(sky, 'What I saw')
  await yanka.forwards('The same hedgehog too')
  await yanka.isIn(sky)
  expect(await yanka.canChoose(sky, 'Clear tonight?')).toBe(false)
  expect(await yanka.channels(sky)).not.toContain('Live from the hill')
  await yanka.choosesChannel(sky, 'Campfire')
  await yanka.choosesChannel(sky, 'No silly questions')
  await yanka.sendsOn()
  await ben.enters(sky)
  for (const channel of ['Campfire', 'No silly questions'])
    await expect.poll(() => ben.reads(sky, channel)).toContain('The same hedgehog too')
})

it('shows whoever was writing in a channel that is deleted what they wrote, and the way back', async () => {
  const world = newWorld()
  const [anna, yanka] = await Promise.all([Person.signsIn('anna', world), Person.signsIn('yanka', world)])
  await Promise.all([anna.enters(sky), yanka.enters(sky)])
  await Promise.all([anna.opensChannel(sky, 'Campfire'), yanka.opensChannel(sky, 'Campfire')])
  await yanka.types('My thermos')
  const owner = await anna.opensWindow() // as from a notification: the community was not there before
  await owner.deletesChannel('Campfire')
  await owner.isIn(sky)
  await yanka.sees('Draft: My thermos')
  await yanka.presses('Back to conversations')
  await yanka.isIn(sky)
  for (const person of [owner, yanka]) await expect.poll(() => person.channels(sky)).not.toContain('Campfire')
})
