// @vitest-environment node
import { expect, it } from 'vitest'
import { sampleMessage } from '@/data/sampleRecords'
import { tempMessageIdBase, type Message } from '@/data/types'
import { canDeleteForEveryone, canReact, messageActions } from './messageActions'

/**
 * The failed text has no status of 'sending', so this id alone makes it count as pending.
 */
const unsent = tempMessageIdBase + 1

// The groups are joined by a bar, so an empty first group leaves ' | delete'. Fields that a case
// leaves out come from the sample message, whose sender is the viewer 'anna'.
it.each<[string, Partial<Message>, string, { reactions: boolean; forEveryone: boolean }]>([
  ['an own text', {}, 'reply edit copy forward pin select | delete', { reactions: true, forEveryone: true }],
  [
    'a text of somebody else',
    { senderId: 'ben' },
    'reply copy forward pin select | report delete',
    { reactions: true, forEveryone: false },
  ],
  [
    'an own photo',
    { type: 'image' },
    'reply forward pin select | delete',
    { reactions: true, forEveryone: true },
  ],
  [
    'a text on its way',
    { id: unsent, status: 'sending' },
    ' | delete',
    { reactions: false, forEveryone: false },
  ],
  [
    'a text that failed',
    { id: unsent, status: 'failed' },
    'retry | delete',
    { reactions: false, forEveryone: false },
  ],
  [
    'a system message',
    { type: 'system', senderId: 'ben' },
    ' | delete',
    { reactions: false, forEveryone: false },
  ],
])('offers for %s what can be done with it', (_name, fields, actions, { reactions, forEveryone }) => {
  const message = sampleMessage(fields)
  // The order counts as well: the text must match action by action, not just hold the same ones.
  expect(
    messageActions(message, 'anna')
      .map((group) => group.join(' '))
      .join(' | '),
  ).toBe(actions)
  expect(canReact(message)).toBe(reactions)
  expect(canDeleteForEveryone(message, 'anna')).toBe(forEveryone)
})

it('takes no message for one of a viewer who is not known yet', () => {
  // The two empty ids are equal, so comparing them alone would make this an own message. `isOwn`
  // also asks for a viewer id that is not empty.
  expect(canDeleteForEveryone(sampleMessage({ senderId: '' }), '')).toBe(false)
})
