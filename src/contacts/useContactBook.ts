// The people on the contacts page: the contact book, whom the phone's address book knows, and whoever is searched for.
import { computed, onScopeDispose, ref, shallowReactive, shallowRef, watch } from 'vue'
import { contactMatchesQuery } from '@/core/texts/contactCard'
import { classifyApiError, userMessageForError } from '@/core/errors'
import { readDevicePhoneNumbers } from '@/core/platform/addressBook'
import { holdSession } from '@/core/session/generation'
import { fetchContactAliases, fetchUserProfilesSafe, usePeerProfilesStore } from '@/data/peerProfiles'
import { usePresenceStore } from '@/data/stores/presence'
import { readCachedAliases, readCachedBook, writeCachedAliases, writeCachedBook } from './contactCaches'
import { mergeContactLists, sortContacts } from './contactList'
import {
  listContactBook,
  matchContactPhones,
  searchUsers,
  type ContactEntry,
  type ContactRelationship,
} from './contactsApi'

const searchDelayMs = 300
/** Shorter ones are looked for in the book alone. */
const searchedFrom = 2

export function useContactBook() {
  const profiles = usePeerProfilesStore()
  const presence = usePresenceStore()

  const book = shallowRef(readCachedBook())
  const imported = shallowRef<ContactEntry[]>([])
  const found = shallowRef<ContactEntry[]>([])
  const lists = [book, imported, found]
  const aliases = shallowReactive(readCachedAliases())
  const query = ref('')
  const isLoading = ref(!book.value.length)
  const isSearching = ref(false)
  const isImporting = ref(false)
  const error = ref('')

  function fail(what: string, failure: unknown): void {
    console.error(`[ContactsPage] ${what} failed:`, failure)
    error.value = userMessageForError(classifyApiError(failure))
  }

  const wanted = computed(() => query.value.trim().toLowerCase())
  const isSearch = computed(() => wanted.value.length >= searchedFrom)
  const shown = computed(() => {
    if (isSearch.value) return found.value
    const all = sortContacts(mergeContactLists(book.value, imported.value), (id) => aliases.get(id))
    return wanted.value ? all.filter(({ user }) => contactMatchesQuery(user, wanted.value)) : all
  })

  /** The error on screen says that there is no book. */
  let hasFailed = false
  async function reload(): Promise<void> {
    const holds = holdSession()
    isLoading.value = !book.value.length
    try {
      const entries = await listContactBook()
      if (!holds()) return
      if (JSON.stringify(entries) !== JSON.stringify(book.value)) book.value = entries
      writeCachedBook(entries)
      if (hasFailed) error.value = ''
      hasFailed = false
    } catch (failure) {
      hasFailed = !book.value.length
      if (hasFailed) fail('listContactBook', failure)
    } finally {
      isLoading.value = false
    }
  }

  /** Answers to what is no longer searched for are dropped. */
  let latest = Symbol()
  async function search(): Promise<void> {
    const mine = (latest = Symbol())
    if (!isSearch.value) {
      found.value = []
      isSearching.value = false
      return
    }
    isSearching.value = true
    try {
      const entries = await searchUsers(query.value.trim())
      if (latest === mine) found.value = entries
    } catch (failure) {
      if (latest === mine) fail('searchUsers', failure)
    } finally {
      if (latest === mine) isSearching.value = false
    }
  }
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(wanted, () => {
    clearTimeout(timer)
    isSearching.value = isSearch.value
    timer = setTimeout(search, searchDelayMs)
  })
  onScopeDispose(() => clearTimeout(timer))

  async function importFromPhone(): Promise<void> {
    if (isImporting.value) return
    error.value = ''
    isImporting.value = true
    try {
      const phones = await readDevicePhoneNumbers()
      if (phones.length) imported.value = await matchContactPhones(phones)
      else error.value = 'Контакты не найдены или доступ не предоставлен.'
    } catch (failure) {
      fail('import device contacts', failure)
    } finally {
      isImporting.value = false
    }
  }

  const fetched = new Set<string>()
  /** Who they are now, and whether they are here. */
  async function loadProfiles(userIds: readonly string[]): Promise<void> {
    const missing = userIds.filter((id) => !fetched.has(id))
    if (!missing.length) return
    const holds = holdSession()
    void profiles.ensure(missing)
    const [people, named] = await Promise.all([fetchUserProfilesSafe(missing), fetchContactAliases(missing)])
    if (!holds()) return
    for (const { id, isOnline, lastSeenAt } of people) {
      fetched.add(id)
      presence.mergeFromServer(id, isOnline, lastSeenAt)
    }
    const changed = [...named].filter(([id, alias]) => aliases.get(id) !== alias)
    for (const [id, alias] of changed) aliases.set(id, alias)
    if (changed.length) writeCachedAliases(aliases)
  }
  watch(
    () => shown.value.map(({ user }) => user.id),
    (ids) => void loadProfiles(ids),
    { immediate: true },
  )

  const isDecided: ReadonlySet<ContactRelationship> = new Set(['mutual', 'added', 'request_outgoing'])
  function setRelationship(userId: string, relationship: ContactRelationship): void {
    for (const list of lists)
      list.value = list.value.map((entry) => {
        if (entry.user.id !== userId) return entry
        const { contact_request_id: request, ...rest } = entry
        return { ...rest, relationship, ...(!isDecided.has(relationship) && { contact_request_id: request }) }
      })
  }

  return {
    query,
    shown,
    isLoading,
    isSearching,
    isImporting,
    error,
    fail,
    aliasOf: (userId: string): string => aliases.get(userId)?.trim() ?? '',
    setAlias(userId: string, alias: string | null): void {
      aliases.set(userId, alias)
      writeCachedAliases(aliases)
    },
    reload,
    /** After something has changed between people. */
    async refresh(): Promise<void> {
      if (isSearch.value) await search()
      await reload()
    },
    importFromPhone,
    loadProfiles,
    setRelationship,
    drop(userId: string): void {
      for (const list of lists) list.value = list.value.filter(({ user }) => user.id !== userId)
    },
  }
}
