/*
 * Each case hands orderMembers a few members and compares their names, joined by spaces, with the
 * expected order.
 */
import { expect, it } from 'vitest'
import { orderMembers, type ListedMember } from './memberOrder'

/**
 * By default a member is offline, never seen and not the owner, so a case spells out only what
 * decides its order.
 */
const member = (name: string, fields: Partial<ListedMember> = {}): ListedMember => ({
  member: { user_id: name, role_ids: [] },
  name,
  isOwner: false,
  isOnline: false,
  seenAt: 0,
  ...fields,
})
const online = { isOnline: true }
const owner = { isOwner: true }

// The first case needs the collator: by character codes it would be "Tom zoe Éva". In the last one
// Tom's seenAt of 1 beats the owner's 0, and the name decides only between Ada and Bob.
it.each([
  [
    'who is online, by name in any case',
    [member('zoe', online), member('Éva', online), member('Tom', online)],
    'Éva Tom zoe',
  ],
  [
    'the owner first among those online',
    [member('Ada', online), member('Zoe', { ...online, ...owner })],
    'Zoe Ada',
  ],
  [
    'who is online before the owner',
    [member('Ada', { ...owner, seenAt: 9 }), member('Zoe', online)],
    'Zoe Ada',
  ],
  [
    'who was there last, owner or not',
    [member('Ada', { ...owner, seenAt: 1 }), member('Zoe', { seenAt: 2 })],
    'Zoe Ada',
  ],
  [
    'who was never seen last, the owner first',
    [member('Bob'), member('Ada'), member('Zoe', owner), member('Tom', { seenAt: 1 })],
    'Tom Zoe Ada Bob',
  ],
])('lists %s', (_, members, expected) => {
  expect(
    orderMembers(members)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(expected)
})
