// What a contact is called, how a search finds them and how to ring them.
import { characters, initialsOf } from '../ui/avatar'
import { formatContactPhone } from './contactPhone'
import { matchesSearch } from './search'
import { t } from '../i18n'

export interface ContactCard {
  first_name?: string | null
  last_name?: string | null
  nickname?: string | null
  phone?: string | null
}

export const contactFullName = (contact: ContactCard): string =>
  [contact.first_name, contact.last_name].filter(Boolean).join(' ').trim()

export const contactNickname = (contact: ContactCard): string => contact.nickname?.trim() ?? ''

export const contactHasNickname = (contact: ContactCard): boolean => contactNickname(contact) !== ''

/** The name line of a row; empty for somebody known by the nickname alone, which has its own line. */
export const contactDisplayName = (contact: ContactCard): string =>
  contactFullName(contact) || (contactHasNickname(contact) ? '' : t('messenger.create.anonymousUser'))

export const contactInitials = (contact: ContactCard): string =>
  initialsOf(contactFullName(contact)) || characters(contactNickname(contact))[0]?.toUpperCase() || '?'

/** Whether a search finds the contact. */
export const contactMatchesQuery = (contact: ContactCard, query: string): boolean =>
  matchesSearch(
    query,
    contactDisplayName(contact),
    contactFullName(contact),
    contactNickname(contact),
    contact.phone ?? '',
    formatContactPhone(contact.phone),
  )

export function contactTelHref(phone: string | null | undefined): string | undefined {
  const digits = (phone ?? '').replace(/\D/g, '')
  return digits.length < 5 ? undefined : `tel:+${digits}`
}
