/*
 * Takes a sticker pack from the catalogue to a sent message and on to the friend, who finds the
 * pack by tapping the sticker.
 */
import { it } from 'vitest'
import { Talker } from './talker'

class Collector extends Talker {
  /** The newest message is one. */
  readonly sticker = () => this.page.locator('[data-message-id]').last().locator('.sticker img')
  adds = (pack: string) =>
    this.page.getByRole('listitem').filter({ hasText: pack }).getByRole('button', { name: 'Add' }).click()
  picks = (emoji: string) => this.page.getByRole('button', { name: emoji }).first().click()
  packIsNamed = (name: string) => this.page.getByRole('dialog', { name }).waitFor()
}

it('adds a pack, sends a sticker of it, and shows the pack to whoever taps it', async () => {
  const world = crypto.randomUUID()
  const [anna, ben] = await Promise.all([Collector.signsIn('anna', world), Collector.signsIn('ben', world)])
  await anna.opens('Ben Carter')
  await anna.presses('Stickers')
  await anna.presses('Find stickers')
  await anna.sees('Tea time')
  await anna.adds('Tea time')
  await anna.presses('Close')
  await anna.picks('☕')
  await anna.sticker().waitFor()
  // No field is clicked after the sticker: the keys have to land in the message by themselves.
  await anna.typesOn('so funny is it')
  await anna.hasTyped('so funny is it')
  await ben.opens('Анна Соколова')
  await ben.sticker().click()
  await ben.packIsNamed('Tea time')
})
