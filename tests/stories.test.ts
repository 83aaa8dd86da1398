/*
 * Follows a friend's story from its announcement to an album. Anna and Grace share a world: Anna
 * sees the story marked as new, watches it and goes back, and Grace then finds the views and files
 * the story. Only after that can Anna open the album by its address, so the order of the two
 * matters.
 */
import { expect, it } from 'vitest'
import { Talker } from './talker'

class Watcher extends Talker {
  private readonly viewer = (author: string) => this.page.getByRole('dialog', { name: author })
  private readonly bar = (title: string) => this.page.getByRole('button', { name: title, exact: true })

  watches = (author: string) =>
    this.page.getByRole('listitem').filter({ hasText: author }).locator('.storied').click()
  async watchesOwn() {
    await this.presses('Profile')
    await this.bar('Story').click()
  }
  async opensAlbumOf(userId: string, album: string) {
    // The path is resolved against the present address, which keeps the host. goto() loads the
    // whole app anew.
    await this.page.goto(new URL(`/profile/${userId}`, this.page.url()).href)
    await this.presses(`Album “${album}”`)
  }
  hears = (chat: RegExp) => this.page.getByRole('button', { name: chat }).waitFor()
  seesStory = (author: string, words: string) =>
    this.viewer(author).getByText(words, { exact: true }).waitFor()
  /** With a finger */
  tapsOn = () => this.bar('Next story').tap()
  goesOn = () => this.page.keyboard.press('ArrowRight')
  isOver = (author: string) => this.viewer(author).waitFor({ state: 'detached' })
  /**
   * The way back has to close the viewer and stay in the messenger, hence the look at the address.
   */
  async goesBack(author: string) {
    await this.page.goBack()
    await this.isOver(author)
    expect(this.page.url()).toContain('/messenger')
  }
  async keepsItIn(album: string) {
    await this.bar('Save to archive').click()
    await this.bar('New album').click()
    await this.page.getByLabel('Album name').fill(album)
    await this.page.getByRole('radio', { name: 'Friends' }).click()
    // The first press on 'New album' opened the form; the last button of that name is the one that
    // creates the album.
    await this.bar('New album').last().click()
    await this.bar(`Album “${album}”`).waitFor()
  }
  /** With one button, wherever it stands */
  canAddStory = () => expect.poll(() => this.bar('Add story').count()).toBe(1)
}

it('plays the stories of a friend, who hears of it and keeps them in an album for friends', async () => {
  const world = crypto.randomUUID()
  const [anna, grace] = await Promise.all([
    Watcher.signsIn('anna', world, { hasTouch: true }),
    Watcher.signsIn('grace', world),
  ])
  await anna.hears(/Grace Miller New story /)
  await anna.watches('Grace')
  await anna.seesStory('Grace Miller', 'He fits, therefore he sits')
  await anna.tapsOn()
  await anna.isOver('Grace Miller')
  // The row says 'Story' where it said 'New story' before, so the story now counts as seen.
  await anna.hears(/Grace Miller Story /)
  await anna.watches('Grace') // the tap has opened no chat
  await anna.goesBack('Grace Miller')

  await grace.reloads() // nothing announces a view
  await grace.watchesOwn()
  await grace.seesStory('Grace Miller', '2 views')
  await grace.keepsItIn('Boxes')

  await anna.opensAlbumOf('u-104', 'Boxes')
  await anna.seesStory('Grace Miller', 'He fits, therefore he sits')
  await anna.goesOn()
  await anna.isOver('Grace Miller')

  await grace.canAddStory()
})
