/*
 * Mounts the dialog with the question that both unblocks somebody and befriends them, and lets one
 * of the two steps fail at a time. `emitted` records the events in their order and starts empty
 * for each test, as does the app. `confirm` presses the last button of the dialog.
 */
import { createPinia, setActivePinia } from 'pinia'
import { createApp, h, nextTick, type App } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { unblockUser } from '@/contacts/contactsApi'
import { translator } from '@/core/i18n'
import PeerConfirmDialog from './PeerConfirmDialog.vue'

vi.mock('@/contacts/contactsApi', () => ({ blockUser: vi.fn(), unblockUser: vi.fn(async () => {}) }))
vi.mock('@/runtime/privacyCache', () => ({
  applyPrivacySettingsChangedOnDevice: vi.fn(),
  renewContact: vi.fn(),
}))

/**
 * Shared by the tests and not cleared between them, so a test that counts its calls has to clear
 * it first.
 */
const befriend = vi.fn(async () => {})
let emitted: string[]
let app: App

beforeEach(async () => {
  translator.locale.value = 'en'
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  emitted = []
  app = createApp(() =>
    h(PeerConfirmDialog, {
      question: 'unblockAdd',
      userId: 'ben',
      name: 'Ben',
      befriend,
      onClose: () => emitted.push('close'),
      onChanged: () => emitted.push('changed'),
    }),
  )
  app.mount(document.createElement('div'))
  await nextTick()
})
// The dialog is looked up in the whole document, since the element it is mounted on is never
// attached; one left open would be found by the next test.
afterEach(() => app.unmount())

async function confirm() {
  const buttons = document.querySelectorAll<HTMLElement>('[role=alertdialog] button')
  buttons[buttons.length - 1]!.click()
  // Lets the chain of mocked promises run to its end before anything is checked.
  await new Promise((resolve) => setTimeout(resolve))
}

it('shows somebody as let in again though the friend request failed', async () => {
  befriend.mockRejectedValueOnce(new Error('refused'))
  await confirm()
  expect(emitted).toEqual(['close', 'changed'])
  expect(document.querySelector('[role=alert]')).toBeNull()
})

it('stays and says so when they could not be let in, and asks nobody to be friends', async () => {
  befriend.mockClear()
  vi.mocked(unblockUser).mockRejectedValueOnce(new Error('refused'))
  await confirm()
  expect(emitted).toEqual([])
  expect(befriend).not.toHaveBeenCalled()
  expect(document.querySelector('[role=alert]')?.textContent).toBeTruthy()
})
