// The lab for the header of a profile. Nobody needs to be signed in.
import { expect, inject, it } from 'vitest'
import { openBrowser } from './browser'

it('shows a profile in all its states without a complaint, and gives the language back', async () => {
  const page = await (
    await openBrowser()
  ).newPage({
    locale: 'en-GB',
    viewport: { width: 390, height: 844 },
    reducedMotion: 'reduce',
  })
  const complaints: string[] = []
  page.on('pageerror', ({ message }) => complaints.push(message))
  page.on('console', (line) => line.type() === 'error' && complaints.push(line.text()))
  const states = page.getByRole('main').getByRole('link')

  await page.goto(`${inject('address')}/profile-lab`)
  await states.first().waitFor()
  expect(await states.count()).toBe(25)
  for (const state of await states.all()) {
    await state.click()
    await page.locator('[data-lab=header-D]').waitFor()
    await page.goBack()
  }

  await page.getByRole('link', { name: /^gaming/ }).click()
  const games = page.getByRole('button', { name: 'Игры 3' })
  await games.click()
  await page.getByRole('dialog', { name: 'Витрина игр' }).getByText('Terraria').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await games.evaluate((chip) => chip.matches(':focus'))).toBe(true)

  expect(complaints).toEqual([])

  // In a tab of its own there is nothing to go back to but the messenger, which asks to sign in.
  const opened = page.waitForEvent('popup')
  await page.evaluate(() => void open('/profile-lab'))
  const tab = await opened
  await tab.getByRole('button', { name: 'Назад' }).click()
  await tab.getByRole('button', { name: 'Sign in with a password' }).waitFor()
})
