// How the contact book and the people found in the phone's address book become one list.
import type { ContactEntry, ContactRelationship } from './contactsApi'

const strength: Record<ContactRelationship, number> = {
  mutual: 5,
  request_incoming: 4,
  incoming_added: 4,
  request_outgoing: 3,
  added: 2,
  none: 1,
}
const strengthOf = ({ relationship }: ContactEntry): number => strength[relationship] ?? 1

/** Each person once, with the strongest relationship that either list knows. */
export function mergeContactLists(
  first: readonly ContactEntry[],
  second: readonly ContactEntry[],
): ContactEntry[] {
  const merged = new Map<string, ContactEntry>()
  for (const entry of [...first, ...second]) {
    const held = merged.get(entry.user.id)
    if (!held || strengthOf(entry) > strengthOf(held)) merged.set(entry.user.id, { ...entry })
    else if (strengthOf(entry) === strengthOf(held))
      held.contact_request_id = entry.contact_request_id ?? held.contact_request_id
  }
  return [...merged.values()]
}

const collator = new Intl.Collator(['ru', 'en'], { sensitivity: 'base', numeric: true })

/** By the name that the viewer knows them by; the nameless come last. */
export function sortContacts(
  entries: readonly ContactEntry[],
  aliasOf: (userId: string) => string,
): ContactEntry[] {
  const keyed = entries.map((entry) => {
    const { id, first_name: first, last_name: last, nickname } = entry.user
    const names = [first, last, nickname].map((name) => name?.trim().toLocaleLowerCase() ?? '')
    const known = [aliasOf(id).toLocaleLowerCase(), ...names].find(Boolean) ?? ''
    return { entry, keys: [known, ...names] }
  })
  return keyed
    .sort((a, b) => {
      if (!a.keys[0] !== !b.keys[0]) return a.keys[0] ? -1 : 1
      const differing = a.keys.findIndex((key, index) => collator.compare(key, b.keys[index]!) !== 0)
      return differing < 0
        ? a.entry.user.id.localeCompare(b.entry.user.id)
        : collator.compare(a.keys[differing]!, b.keys[differing]!)
    })
    .map(({ entry }) => entry)
}
