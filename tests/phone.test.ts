// The app on a phone: it remembers its user and their chats, and obeys Back and the notifications.
import { expect, it } from 'vitest'
import { Phone } from './phone'
import { Talker } from './talker'

class Owner extends Talker {
  isAt = (path: RegExp) => this.page.waitForURL((url) => path.test(url.pathname))
  /** The number of the open chat */
  chat = () => this.page.url().split('/').at(-1)!
}

it.each(['android', 'ios'] as const)(
  'starts on %s without a network from what the phone keeps',
  async (platform) => {
    const phone = new Phone(platform)
    const anna = await Owner.signsIn('anna', crypto.randomUUID(), { phone })
    await anna.opensAndReads('Ben Carter')
    await anna.writes('Kept on my phone')
    await anna.leaves()

    await anna.meets('silent', {})
    phone.answers('Network', { getStatus: () => ({ connected: false }) })
    await anna.reloads()
    await anna.opens('Ben Carter')
    await anna.sees('Kept on my phone')
  },
)

it('closes a chat with Back before it closes the app, and opens one from its notification', async () => {
  const phone = new Phone('android')
  let closed = 0
  phone.answers('App', { exitApp: () => void (closed += 1) })
  const anna = await Owner.signsIn('anna', crypto.randomUUID(), { phone })
  await anna.opens('Ben Carter')
  const chat = anna.chat()
  await phone.pressesBack()
  await anna.isAt(/messenger$/)
  expect(closed).toBe(0)

  await phone.tells('NotificationState.openConversation', { conversationId: chat })
  await anna.isWith('Ben Carter')
  await phone.pressesBack()
  await anna.isAt(/messenger$/)
  await expect.poll(() => phone.pressesBack().then(() => closed), { timeout: 10_000 }).toBe(1)

  // The tap that starts the app is asked for, not told.
  phone.answers('NotificationState', { consumePendingOpenConversation: () => ({ conversationId: chat }) })
  await anna.reloads()
  await anna.isWith('Ben Carter')
})
