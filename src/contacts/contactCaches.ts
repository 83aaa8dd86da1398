// What the contacts page shows before the service has answered.
import { readLocalJson, writeLocal } from '@/core/localStore'
import { fieldsOf, listOf, text } from '@/data/wireFields'
import type { ContactEntry } from './contactsApi'

const bookKey = 'parlivo-contact-book-v1'
const aliasesKey = 'parlivo-contact-aliases-v1'

/**
 * Only the presence of a user is checked, which sorting and merging read without a guard; the
 * other fields are taken as they were stored.
 */
export const readCachedBook = (): ContactEntry[] =>
  listOf(readLocalJson(bookKey)).filter((item): item is ContactEntry => Boolean(fieldsOf(item)?.user))
export const writeCachedBook = (entries: ContactEntry[]): void => writeLocal(bookKey, JSON.stringify(entries))

/** The viewer's own names for people */
export const readCachedAliases = (): Map<string, string> =>
  new Map(
    Object.entries(fieldsOf(readLocalJson(aliasesKey)) ?? {}).map(([id, alias]) => [id, text(alias) ?? '']),
  )
/**
 * A Map would turn into an empty object in JSON, so it is written as a plain object from id to
 * alias, which readCachedAliases takes apart again.
 */
export const writeCachedAliases = (aliases: ReadonlyMap<string, string>): void =>
  writeLocal(aliasesKey, JSON.stringify(Object.fromEntries(aliases)))
