/*
 * Creates a poll in a chat through the attachment menu, votes in it, and checks that the result is
 * still there after a reload.
 */
import { it } from 'vitest'
import { Talker } from './talker'

class Host extends Talker {
  async asks(question: string, options: string[]) {
    await this.presses('Attach')
    await this.presses('Poll')
    await this.page.getByLabel('Question').focus()
    // Enter after each line has to lead to the next field, as only the question is focused by
    // hand.
    for (const line of [question, ...options]) {
      await this.page.keyboard.type(line)
      await this.page.keyboard.press('Enter')
    }
    await this.presses('Create')
  }
}

it('asks in a chat, votes, and finds the result after a reload', async () => {
  const anna = await Host.signsIn('anna', crypto.randomUUID())
  await anna.opens('Ben Carter')
  await anna.asks('Where do we eat?', ['At the lake', 'At home', 'Not at all'])
  await anna.presses('At the lake')
  await anna.sees('1 (100%)')
  await anna.reloads()
  await anna.sees('1 (100%)')
})
