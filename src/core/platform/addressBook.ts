import { isPhone } from './device'

/** The phone numbers of everybody in the phone's address book; none when its user says no, or there is no such book. */
export async function readDevicePhoneNumbers(): Promise<string[]> {
  if (!isPhone()) return []
  const { Contacts } = await import('@capacitor-community/contacts')
  const { contacts: permission } = await Contacts.requestPermissions()
  if (permission !== 'granted' && permission !== 'limited') return []
  const { contacts } = await Contacts.getContacts({ projection: { phones: true } })
  const numbers = contacts.flatMap(({ phones }) => phones?.map(({ number }) => number?.trim() ?? '') ?? [])
  return [...new Set(numbers)].filter(Boolean)
}
