// What a community is made of, beside its channels: invitations, members, roles and rights.
import { expect, it } from 'vitest'
import { Talker } from './talker'

const sky = 'Night Sky Club'

class Member extends Talker {
  /**
   * The open community and the dialog about it carry the same name, so the role alone, region or
   * dialog, tells them apart.
   */
  private readonly about = () => this.page.getByRole('dialog', { name: sky })
  private readonly link = () => this.page.getByRole('dialog', { name: 'Join by link' })

  async enters() {
    await this.page.getByRole('list', { name: 'Chats' }).getByRole('button', { name: sky }).click()
    await this.isIn()
  }
  isIn = () => this.page.getByRole('region', { name: sky }).waitFor()
  async looksAtIt() {
    // Waiting for the member list matters to controls() and canActOnMembers(), which read the
    // dialog as it stands and do not wait themselves.
    await this.page.getByRole('heading', { name: sky, level: 1 }).click()
    await this.about().getByRole('list', { name: 'Members' }).waitFor()
  }
  async looksAway() {
    await this.about().getByRole('button', { name: 'Back' }).click()
    await this.about().waitFor({ state: 'detached' })
  }
  /** What the viewer can do with the community */
  controls = () =>
    this.about()
      .getByRole('button', { name: /^(Invite|New channel|Notifications|Leave|Edit)$/ })
      .evaluateAll((buttons) =>
        buttons.map((one) => one.getAttribute('aria-label') ?? one.textContent.trim()),
      )
  /**
   * The trailing blank is part of the label: a name follows it, as in "Member: Grace Miller".
   */
  canActOnMembers = async () => (await this.about().getByRole('button', { name: 'Member: ' }).count()) > 0

  async makesALink() {
    await this.about().getByRole('button', { name: 'Invite' }).click()
    const sheet = this.page.getByRole('dialog', { name: 'Invite to community' })
    const link = await sheet.getByText(/\/join\/\w+/).innerText()
    await sheet.getByRole('button', { name: 'Close' }).click()
    // The sheet has to be gone before the next step, which works on the dialog beneath it.
    await sheet.waitFor({ state: 'detached' })
    return link
  }
  async wantsToJoin() {
    await this.presses('New chat')
    await this.page.getByRole('button', { name: 'Join a community' }).click()
  }
  /**
   * Takes a bare code; a whole link goes through follows(), which loads the page anew.
   */
  names = (code: string) => this.link().getByRole('textbox').fill(code)
  joins = () => this.link().getByRole('button', { name: 'Join' }).click()
  follows = (link: string) => this.page.goto(link)

  async gives(role: string, to: string) {
    await this.about()
      .getByRole('button', { name: `Member: ${to}` })
      .click()
    const sheet = this.page.getByRole('dialog', { name: to })
    // check() leaves a box alone that is ticked already, so giving a role twice does not take it
    // away.
    await sheet.getByRole('checkbox', { name: role }).check()
    await sheet.getByRole('button', { name: 'Save roles' }).click()
    await sheet.waitFor({ state: 'detached' })
  }
  async removes(name: string) {
    await this.about()
      .getByRole('button', { name: `Member: ${name}` })
      .click()
    await this.presses('Remove from community')
    // The button that asks and the one that confirms have the same label; confirms() looks inside
    // the alert dialog and so cannot hit the first again.
    await this.confirms('Remove from community')
    await this.about().getByRole('listitem').filter({ hasText: name }).waitFor({ state: 'detached' })
  }
  confirms = (label: string) =>
    this.page.getByRole('alertdialog').getByRole('button', { name: label }).click()
  async waitsNoLonger() {
    // Closes the question while its request may still be on the way.
    await this.page.keyboard.press('Escape')
    await this.page.getByRole('alertdialog').waitFor({ state: 'detached' })
  }
  /**
   * Passes at once if the region was never there, so a test calls isIn() before it.
   */
  isOut = () => this.page.getByRole('region', { name: sky }).waitFor({ state: 'detached' })
  /** Keys go on from there. */
  isAtOneOf = (list: string) => this.page.getByRole('list', { name: list }).locator(':focus').waitFor()
  async makesChannel(name: string) {
    await this.about().getByRole('button', { name: 'New channel' }).click()
    await this.page.getByRole('textbox', { name: 'Channel name' }).fill(name)
    await this.presses('Create')
    await this.sees('Channel created')
  }
}

it('lets somebody in by a link, and shows each member what their roles allow', async () => {
  const world = crypto.randomUUID()
  const [anna, grace] = await Promise.all([Member.signsIn('anna', world), Member.signsIn('grace', world)])
  await anna.enters()
  await anna.looksAtIt()
  const link = await anna.makesALink()

  await grace.wantsToJoin()
  await grace.names('last-summer')
  await grace.joins()
  await grace.sees('The link is invalid or has expired')
  await grace.follows(link)
  // Nothing is typed here: the address has opened the dialog with the code in it.
  await grace.joins()
  await grace.isIn()
  await grace.sees('There is something in it') // what was written last around the campfire
  await grace.looksAtIt()
  expect(await anna.controls()).toEqual(['Edit', 'Invite', 'New channel', 'Notifications', 'Leave'])
  // Grace has no role yet, so this is what a plain member may do.
  expect(await grace.controls()).toEqual(['Notifications', 'Leave'])

  await anna.gives('Telescope crew', 'Grace Miller')
  // Her sheet stays open meanwhile, and the new right has to reach it without a reload, hence the
  // poll.
  await expect.poll(grace.controls).toEqual(['New channel', 'Notifications', 'Leave'])
  // The role adds "New channel" but no right over other members.
  expect([await anna.canActOnMembers(), await grace.canActOnMembers()]).toEqual([true, false])
  await grace.makesChannel('Comets only')
  // The new channel is looked for outside the sheet, which removes() then needs open again.
  await anna.looksAway()
  await anna.sees('Comets only')
  await anna.looksAtIt()
  await anna.removes('Grace Miller')
  // The row that was clicked has gone with Grace, and the focus must pass to another one instead
  // of getting lost.
  await anna.isAtOneOf('Members')
})

it('lets somebody leave who does not wait for a slow answer', async () => {
  const ben = await Member.signsIn('ben', crypto.randomUUID())
  await ben.enters()
  await ben.looksAtIt()
  // Four seconds leave time to close the question and look around before the answer comes.
  await ben.meets('fault', { path: '/leave$', delay: 4000 })
  await ben.presses('Leave')
  await ben.confirms('Leave')
  await ben.waitsNoLonger()
  // Still in, because the answer is late; asked after isOut(), this could not succeed any more.
  await ben.isIn()
  await ben.isOut()
  await ben.isAtOneOf('Chats')
})
