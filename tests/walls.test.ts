// Groups are walls: everybody writes posts there, answers them and votes. A post can be passed on to a chat.
import { expect, it } from 'vitest'
import { Talker } from './talker'

class Neighbour extends Talker {
  private readonly composer = () => this.page.getByRole('region', { name: "What's new?" })
  private readonly text = () => this.composer().getByRole('textbox', { name: "What's new?" })
  private readonly post = (text: string) => this.page.getByRole('article').filter({ hasText: text }).first()
  private readonly comments = () => this.page.getByRole('dialog', { name: 'Comments' })

  async opensWall(name: string) {
    await this.page.getByRole('button', { name }).first().click()
    await this.composer().waitFor()
  }

  async begins(text: string) {
    await this.presses("What's new?")
    await this.text().fill(text)
  }
  publishes = () => this.composer().getByRole('button', { name: 'Publish' }).click()
  hasWritten = (text: string) => expect.poll(() => this.text().inputValue()).toBe(text)
  async addsPictures(...names: string[]) {
    await this.composer().getByRole('button', { name: 'Attach' }).click()
    const picker = this.page.waitForEvent('filechooser')
    await this.presses('Gallery')
    await (await picker).setFiles(names.map((name) => `service/pictures/${name}`))
  }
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
    expect
      .poll(() => this.page.getByRole('article').filter({ hasText: text }).count(), { timeout: 10_000 })
      .toBe(count)

  async votes(poll: string, answer: string) {
    await this.post(poll).getByRole('checkbox', { name: answer }).click()
    await this.post(poll).getByRole('button', { name: 'Publish' }).click()
    await this.reads(poll, 'Your vote counted')
  }

  opensComments = (post: string) =>
    this.post(post)
      .getByRole('button', { name: /comment/ })
      .click()
  async says(text: string) {
    await this.comments().getByRole('textbox').fill(text)
    await this.comments().getByRole('textbox').press('Enter')
  }
  answers = (comment: string) =>
    this.comments()
      .getByRole('article')
      .filter({ hasText: comment })
      .getByRole('button', { name: 'Reply' })
      .click()
  readsComment = (text: string) => this.comments().getByRole('article').filter({ hasText: text }).waitFor()

  async passesOn(post: string, to: string) {
    await this.post(post).getByRole('button', { name: 'Share' }).click()
    await this.page.getByRole('button', { name: to }).first().click()
    await this.presses('Send')
    await this.isWith(to)
  }
}

const group = 'Board games on Thursday'
const poll = 'What do we play first?'

it('lets two people write, vote and talk on the wall of their group at the same time', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Neighbour.signsIn('anna', world), Neighbour.signsIn('ben', world)])
  const both = [anna, ben]
  await Promise.all(both.map((one) => one.opensWall(group)))

  const takesPart = async (one: Neighbour, text: string, answer: string) => {
    await one.begins(text)
    await one.publishes()
    await one.votes(poll, answer)
  }
  await Promise.all([
    takesPart(anna, 'I bring the pie', 'Cards'),
    takesPart(ben, 'I bring the dice', 'The one with the sheep'),
  ])
  await Promise.all(both.map((one) => one.reloads()))
  for (const one of both) {
    await one.countsPosts('I bring the', 2)
    await one.reads(poll, '5 votes')
  }

  await Promise.all(both.map((one) => one.opensComments('I bring the pie')))
  await anna.says('Cherry')
  await anna.readsComment('Cherry')
  await ben.reloads()
  await ben.opensComments('I bring the pie')
  await ben.answers('Cherry')
  await ben.says('Half of it?')
  await anna.reloads()
  await anna.reads('I bring the pie', '2 comments')
  await anna.opensComments('I bring the pie')
  await anna.readsComment('Half of it?')
})

it('keeps what could not be published, and publishes it once', async () => {
  const anna = await Neighbour.signsIn('anna', crypto.randomUUID())
  await anna.opensWall(group)
  await anna.begins('The cat wins')
  await anna.addsPictures('cat.jpg', 'lake.jpg')

  await anna.meets('fault', { method: 'POST', path: '/upload$', status: 500 })
  await anna.publishes()
  await anna.sees('Could not publish the post')
  await anna.countsPosts('The cat wins', 0)

  // The service has the post, but its answer is lost.
  await anna.meets('fault', { method: 'POST', path: '/posts$', lose: true })
  await anna.publishes()
  await anna.sees('Could not publish the post')
  await anna.presses('Back')
  await anna.opensWall(group)
  await anna.hasWritten('The cat wins')
  await anna.hasPictures(2)
  await anna.publishes()
  await anna.countsPosts('The cat wins', 1)
  await anna.reloads()
  await anna.countsPosts('The cat wins', 1)
})

it('shows a post that was passed on to a chat', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Neighbour.signsIn('anna', world), Neighbour.signsIn('ben', world)])
  await ben.opens('Анна')
  await anna.opensWall(group)
  await anna.passesOn('Thursday is at my place', 'Ben')
  for (const one of [anna, ben]) await one.sees('Bring a game, a snack')
})
