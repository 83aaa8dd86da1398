/*
 * Links a Steam account for one player and checks that a friend gets to see what was picked from
 * it. Both browsers sign in to the same world. Anna goes through the linking page, then picks a
 * game and one item; Ben opens her profile, where the buttons carry the counts. Her part has to be
 * finished before he looks.
 */
import { it } from 'vitest'
import { Talker } from './talker'

class Player extends Talker {
  private readonly panel = (title: string) =>
    this.page.getByRole('dialog', { name: title, exact: true }).last()

  async linksSteam() {
    await this.presses('Settings')
    await this.page.getByRole('button', { name: /Steam/ }).click()
    // Linking happens in a window of its own. The wait for it starts before the press, and the
    // name from Steam is looked for in the messenger after that window is closed.
    const opened = this.page.waitForEvent('popup')
    await this.presses('Link Steam')
    const steam = await opened
    await steam.getByRole('link').click()
    await steam.getByText('Done').waitFor()
    await steam.close()
    await this.sees('anna_plays')
  }
  chooses = (title: string, what: string) =>
    this.panel(title).getByRole('button', { name: what }).first().click()
  async looksAt(name: string) {
    await this.page.getByRole('button', { name: /Contacts/ }).click()
    await this.page.getByRole('listitem').filter({ hasText: name }).locator('.who').click()
    await this.presses('Профиль')
  }
}

it('links a Steam account and shows off its games and items to a friend', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Player.signsIn('anna', world), Player.signsIn('ben', world)])
  await anna.linksSteam()
  await anna.presses('Pick games')
  await anna.chooses('Favourite games', 'Rusty Orbit')
  await anna.chooses('Favourite games', 'Back')
  await anna.presses('Build showcase')
  await anna.chooses('Item showcase', 'Pick games')
  await anna.chooses('Item showcase', 'Quiet Forest')
  await anna.chooses('Item showcase', 'Lantern No. 3')
  await anna.presses('Save')
  await anna.sees('Showcase worth')

  await ben.looksAt('Анна')
  await ben.presses('Games 1')
  await ben.sees('Rusty Orbit')
  await ben.presses('Close')
  await ben.presses('Showcase 1')
})
