// What people set for this device, and how they leave it.
import { expect, it } from 'vitest'
import { Talker } from './talker'

class Owner extends Talker {
  opensRow = (name: string) => this.page.getByRole('button', { name: new RegExp(`^${name}`) }).click()
  chooses = (name: string) => this.page.getByRole('dialog').getByText(name, { exact: true }).click()
  hasChosen = (name: string) => this.page.getByRole('radio', { name, exact: true, checked: true }).waitFor()
  hasPanel = (title: string) => this.page.getByRole('dialog', { name: title, exact: true }).waitFor()
  hasNoPanel = () => this.page.getByRole('dialog').waitFor({ state: 'detached' })
  goesBack = () => this.page.goBack()
  isAt = (path: string) => this.page.waitForURL(`**${path}`)
  /** How light the page is drawn, from 0 to 255. */
  brightness = () =>
    this.page.evaluate(() => Number(/\d+/.exec(getComputedStyle(document.body).backgroundColor)))
}

it('changes language and theme at once and for good, and signs out', async () => {
  const anna = await Owner.signsIn('anna', crypto.randomUUID())
  await anna.presses('Settings')
  await anna.sees('@anna')

  await anna.opensRow('Language')
  await anna.chooses('Belarusian')
  await anna.hasPanel('Мова')
  await anna.hasChosen('Беларуская')
  await anna.goesBack()
  await anna.hasNoPanel()
  await anna.isAt('/settings')

  expect(await anna.brightness()).toBeGreaterThan(200)
  await anna.opensRow('Тэма')
  await anna.chooses('Цёмная')
  expect(await anna.brightness()).toBeLessThan(50)

  await anna.reloads()
  await anna.opensRow('Тэма Цёмная')
  await anna.hasChosen('Цёмная')
  expect(await anna.brightness()).toBeLessThan(50)
  await anna.presses('Назад')

  await anna.presses('Выйсці')
  await anna.isAt('/login')
  await anna.reloads()
  await anna.isAt('/login')
})
