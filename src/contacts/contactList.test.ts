/*
 * Checks how two entries for one person become one, and in what order contacts are listed.
 */
import { expect, it } from 'vitest'
import { mergeContactLists, sortContacts } from './contactList'
import type { ContactEntry, ContactRelationship } from './contactsApi'

/**
 * The user id is the same in each entry, so the merge meets a duplicate.
 */
const entry = (relationship: ContactRelationship, contact_request_id?: number): ContactEntry => ({
  user: { id: 'u' },
  relationship,
  contact_request_id,
})

// Equal strength keeps the first relationship but takes the later request id: 7 and 9 give 9,
// while 7 and none keep 7. A weaker entry adds nothing, not even its request id 3.
it.each([
  [entry('added'), entry('mutual'), entry('mutual')],
  [entry('request_incoming', 7), entry('incoming_added', 9), entry('request_incoming', 9)],
  [entry('request_incoming', 7), entry('incoming_added'), entry('request_incoming', 7)],
  [entry('mutual'), entry('none', 3), entry('mutual')],
])('of %j and %j keeps the stronger', (booked, found, expected) => {
  expect(mergeContactLists([booked], [found])).toEqual([expected])
})

it('sorts by the name that the viewer knows, numbers as numbers, the nameless last', () => {
  const people = {
    1: { first_name: '' },
    2: { first_name: 'user 10' },
    3: { first_name: 'User 2' },
    4: { first_name: 'Zoe' },
    5: { first_name: 'ANNA', last_name: 'B' },
    6: { first_name: 'anna', last_name: 'A' },
  }
  const entries = Object.entries(people).map(([id, user]) => ({
    user: { id, ...user },
    relationship: 'mutual' as const,
  }))
  // The alias moves Zoe to "boss". Both Annas tie on the first name, so the last names A and B
  // decide; 2 comes before 10 as a number.
  const sorted = sortContacts(entries, (id) => (id === '4' ? 'Boss' : ''))
  expect(sorted.map(({ user }) => user.id)).toEqual(['6', '5', '4', '3', '2', '1'])
})
