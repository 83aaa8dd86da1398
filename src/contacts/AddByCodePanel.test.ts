/*
 * Mounts the panel over a mocked contacts API and holds back the answer to each code, so that the
 * test decides when it comes. The panel is opened for BEN, closed, then opened for GRACE: the late
 * answer for BEN must show nobody, and the one for GRACE must show its person.
 */
import { createApp, h, shallowRef } from 'vue'
import { expect, it, vi } from 'vitest'
import { fetchPerson } from '@/data/peerProfiles'
import type { PeerProfile } from '@/data/types'
import AddByCodePanel from './AddByCodePanel.vue'
import * as api from './contactsApi'

vi.mock('./contactsApi')
vi.mock('@/data/peerProfiles', async (original) => ({ ...(await original()), fetchPerson: vi.fn() }))
vi.mock('@/people/MessengerPeerAvatar.vue', () => ({ default: { render: () => null } }))

it('shows nobody under a code that is not theirs', async () => {
  // One resolver for each code, filled as the panel asks; calling it lets that lookup finish.
  const answers = new Map<string, (userId: string) => void>()
  vi.mocked(api.resolveContactInvite).mockImplementation(
    ({ rawCode = '' }) =>
      new Promise((resolve) =>
        answers.set(rawCode, (userId) => resolve({ ok: true, userId, nextAction: 'add_contact' })),
      ),
  )
  // The name is the id in small letters, so the page text tells whose answer was taken.
  vi.mocked(fetchPerson).mockImplementation(async (id) => ({ id, name: id }) as PeerProfile)

  const props = shallowRef({ open: false, scanned: 'BEN' })
  const page = document.createElement('div')
  const app = createApp(() => h(AddByCodePanel, props.value))
  app.mount(page)
  // A timer fires after the promise callbacks already queued, so the panel's chained awaits and
  // Vue's update are through.
  const settle = () => new Promise((resolve) => setTimeout(resolve))
  const show = (open: boolean, scanned: string) => {
    props.value = { open, scanned }
    return settle()
  }

  await show(true, 'BEN')
  await show(false, '')
  await show(true, 'GRACE')
  answers.get('BEN')!('ben')
  await settle()
  expect(page.textContent).not.toContain('ben')
  answers.get('GRACE')!('grace')
  await settle()
  expect(page.textContent).toContain('grace')

  const field = page.querySelector('input')!
  field.value = 'MAXIM'
  field.dispatchEvent(new Event('input'))
  // The field now says MAXIM while GRACE's person was the last one found, so submitting must not
  // send that person a request.
  page.querySelector('form')!.dispatchEvent(new Event('submit'))
  expect(api.sendFriendRequest).not.toHaveBeenCalled()
  app.unmount()
})
