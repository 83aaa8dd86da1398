/*
 * Follows `startLink` from the tap to the sign-in page with a faked window and a service whose
 * answer is held back. Between the tap and the answer the window may be closed by hand, and the
 * table lists what must be left of the window and of the linking in each case.
 */
import { effectScope } from 'vue'
import { afterAll, expect, it, vi } from 'vitest'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { useSteamSettings } from './useSteamSettings'

/**
 * The successful case leaves its linking waiting; stopping the scope gives it up.
 */
const scope = effectScope()
afterAll(() => scope.stop())

const signIn = 'https://steam.example/sign-in'
const found: Reply = { status: 200, body: { auth_url: signIn } }

it.each([
  ['goes to the sign-in', found, false, { address: signIn, closed: false, isLinking: true }],
  ['closes without one', { status: 502 }, false, { address: '', closed: true, isLinking: false }],
  ['ends the linking when it is closed', found, true, { address: '', closed: true, isLinking: false }],
])('opens a window with the tap, which %s', async (_, reply, isClosedByHand, after) => {
  const page = { opener: window, location: { href: '' }, closed: false, close: () => (page.closed = true) }
  const open = vi.spyOn(window, 'open').mockReturnValue(page as unknown as Window)
  const answer = held<Reply>()
  fakeService(() => answer.promise)
  const { startLink, isLinking } = scope.run(useSteamSettings)!
  void startLink()
  // Checked before the service has answered: the window has to open within the tap itself.
  expect(open).toHaveBeenCalledOnce()
  page.closed = isClosedByHand
  answer.give(reply)
  await vi.waitFor(() =>
    expect({ address: page.location.href, closed: page.closed, isLinking: isLinking.value }).toEqual(after),
  )
  expect(page.opener).toBeNull()
})
