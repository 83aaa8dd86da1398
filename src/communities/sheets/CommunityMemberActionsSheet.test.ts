/*
 * Drives the sheet for a member's roles through its real checkboxes and save button, with the
 * service mocked. Each test sets the service's answers before `open` mounts the sheet, then waits
 * for the controls to appear, as the roles arrive asynchronously.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, type App } from 'vue'
import { held } from '@/core/session/fakeService'
import * as api from '../communityApi'
import type { CommunityMember, CommunityRole } from '../records'
import CommunityMemberActionsSheet from './CommunityMemberActionsSheet.vue'

vi.mock('../communityApi')
vi.mock('@/data/peerProfiles')
vi.mock('@/people/PersonLine.vue', () => ({ default: { render: () => null } }))
const service = vi.mocked(api)

const role = (id: string, position: number, is_everyone = false): CommunityRole => ({
  id,
  name: id,
  position,
  is_everyone,
})
const roles = [role('all', 0, true), role('guide', 1), role('watch', 2)]
/**
 * Ben holds "all", the role that every member has, to show that it is neither offered nor sent.
 */
const member: CommunityMember = { user_id: 'ben', role_ids: ['all', 'guide'] }

let app: App
function open() {
  const pinia = createPinia()
  setActivePinia(pinia)
  app = createApp({
    render: () =>
      h(CommunityMemberActionsSheet, {
        communityId: 'c',
        member,
        memberName: 'Ben',
        canManageRoles: true,
        canKick: false,
      }),
  })
  app.use(pinia).mount(document.createElement('div'))
}
/**
 * Gives undefined when no label has that text, which is how a test sees that a role is not
 * offered.
 */
const box = (name: string) =>
  [...document.querySelectorAll('label')]
    .find((label) => label.textContent.trim() === name)
    ?.querySelector('input')
const save = () => document.querySelector<HTMLButtonElement>('button.save')!

beforeEach(() => void vi.resetAllMocks())
// The helpers search the whole document, so a sheet left mounted would be found by the next test.
afterEach(() => app.unmount())

it('sends only the roles that were chosen, also when the roles come late', async () => {
  const answer = held<CommunityRole[]>()
  service.fetchCommunityRoles.mockReturnValue(answer.promise)
  open()
  // The save button is there before the roles are; only then does the held answer come.
  await vi.waitFor(() => expect(save()).toBeTruthy())
  answer.give(roles)
  await vi.waitFor(() => expect(box('watch')).toBeTruthy())
  expect([box('all'), box('guide')?.checked, box('watch')?.checked]).toEqual([undefined, true, false])
  // The boxes match what Ben already has, so there is nothing to save yet.
  expect(save().disabled).toBe(true)

  box('watch')!.click()
  await vi.waitFor(() => expect(save().disabled).toBe(false))
  save().click()
  expect(service.putCommunityMemberRoles).toHaveBeenCalledWith('c', 'ben', ['guide', 'watch'])
})

it('keeps the choice when the service refuses it', async () => {
  service.fetchCommunityRoles.mockResolvedValue(roles)
  service.putCommunityMemberRoles.mockRejectedValue(new Error('forbidden'))
  open()
  await vi.waitFor(() => expect(box('guide')).toBeTruthy())
  box('guide')!.click()
  await vi.waitFor(() => expect(save().disabled).toBe(false))
  save().click()
  await vi.waitFor(() => expect(document.querySelector('[role=alert]')).toBeTruthy())
  // The box stays unticked as the user left it, and saving is possible again for another try.
  expect([box('guide')!.checked, save().disabled]).toEqual([false, false])
})
