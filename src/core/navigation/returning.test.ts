/*
 * Checks what a page finds again when it is reopened. Each visit runs in its own effect scope,
 * whose stop stores the text, and the next visit reads it only if the history state has a
 * `forward` entry. The store outlives a visit, so the order of visits matters.
 */
import { beforeEach, expect, it } from 'vitest'
import { effectScope } from 'vue'
import { beginUserSession, endUserSession } from '../session/generation'
import { resetUserData } from '../userDataReset'
import { useReturning } from './returning'

/** Opens the page and leaves it. Answers what it began with. */
function visit(text: string, leave = () => {}): string | undefined {
  const scope = effectScope()
  const before = scope.run(() => useReturning('search', () => text))
  leave()
  scope.stop()
  return before
}
const arrive = (by: 'Back' | 'the tab') =>
  history.replaceState({ forward: by === 'Back' ? '/settings' : null }, '')

beforeEach(() => void beginUserSession('anna'))

it('gives back what a page was left with by Back only', () => {
  arrive('the tab')
  visit('ben')
  expect(visit('grace')).toBeUndefined()
  arrive('Back')
  expect(visit('')).toBe('grace')
})

it('keeps nothing for the next user, also of a page that goes after the sign-out', async () => {
  arrive('Back')
  visit('secret')
  await resetUserData()
  // The session ends between opening and stopping, so the hold taken at the opening no longer
  // counts and nothing is stored.
  expect(visit('secret', endUserSession)).toBeUndefined()
  expect(visit('')).toBeUndefined()
})
