// The people on the contacts page: the contact book, whom the phone's address book knows, and whoever is searched for.
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { createLoader } from '@/core/async'
import { contactMatchesQuery } from '@/core/texts/contactCard'
import { classifyApiError, userMessageForError } from '@/core/errors'
import { t } from '@/core/i18n'
import { useReturning } from '@/core/navigation/returning'
import { readDevicePhoneNumbers } from '@/core/platform/addressBook'
import { holdSession } from '@/core/session/generation'
import { useProblem } from '@/core/ui/problem'
import { fetchAllAliases, fetchUserProfilesSafe, usePeerProfilesStore } from '@/data/peerProfiles'
import { onContactsBookInvalidated } from '@/data/realtime/contacts'
import { usePresenceStore } from '@/data/stores/presence'
import { onReconnect } from '@/runtime/onReconnect'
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

/**
 * What the page leaves behind for a step back to it, so that the same people stand there at once.
 */
interface Left {
  query: string
  imported: ContactEntry[]
  found: ContactEntry[]
}

/**
 * Must run inside an effect scope, which ends its watchers, timer and listeners. `shown` is
 * derived from three lists, so a change to a person has to reach all of them.
 */
export function useContactBook() {
  const profiles = usePeerProfilesStore()
  const presence = usePresenceStore()

  // The callback reads refs that are declared further down, so it can only run once the setup has
  // passed them.
  const before: Partial<Left> =
    useReturning('contact book', () => ({
      query: query.value,
      imported: imported.value,
      found: found.value,
    })) ?? {}
  const book = shallowRef(readCachedBook())
  const imported = shallowRef<ContactEntry[]>(before.imported ?? [])
  const found = shallowRef<ContactEntry[]>(before.found ?? [])
  const lists = [book, imported, found]
  const aliases = shallowRef<ReadonlyMap<string, string>>(readCachedAliases())
  const aliasOf = (userId: string): string => aliases.value.get(userId)?.trim() ?? ''
  const query = ref(before.query ?? '')
  // Only an empty cache counts as loading; otherwise the cached book is shown while the new one is
  // fetched.
  const isLoading = ref(!book.value.length)
  const isSearching = ref(false)
  const isImporting = ref(false)

  const wanted = computed(() => query.value.trim())
  const isSearch = computed(() => wanted.value.length >= searchedFrom)
  // Book and imported people are merged, filtered by the query and sorted; what the service found
  // is merged in after them. A single letter filters the book but leaves `found` out.
  const shown = computed(() => {
    const all = mergeContactLists(book.value, imported.value)
    const known = wanted.value ? all.filter(({ user }) => contactMatchesQuery(user, wanted.value)) : all
    const sorted = sortContacts(known, aliasOf)
    return isSearch.value ? mergeContactLists(sorted, found.value) : sorted
  })

  // Why a list is missing is said in its place, until it is there.
  const bookError = ref('')
  const searchError = ref('')
  const { problem: actionError, begin } = useProblem(wanted)
  const listError = computed(() => (isSearch.value ? searchError : bookError).value)
  const error = computed({
    get: () => actionError.value || listError.value,
    set: (text) => (actionError.value = text),
  })
  function explain(what: string, failure: unknown): string {
    console.error(`[ContactsPage] ${what} failed:`, failure)
    return userMessageForError(classifyApiError(failure))
  }
  /** For the start of what may fail. Answers how to say so. */
  function attempt(what: string): (failure: unknown) => void {
    const fail = begin(t('messenger.nav.contacts'))
    return (failure) => fail(explain(what, failure))
  }

  function keepAliases(next: ReadonlyMap<string, string>): void {
    aliases.value = next
    writeCachedAliases(next)
  }
  const loader = createLoader(async (isCurrent) => {
    // Started before the book so that both run side by side, and awaited in the `finally` below,
    // so `load` ends only when both are done.
    const named = fetchAllAliases()
      .then((next) => void (isCurrent() && keepAliases(next)))
      .catch(() => {}) // those of last time stay
    try {
      const entries = await listContactBook()
      if (!isCurrent()) return
      // An unchanged book keeps its array, so `shown` is not worked out again and the watcher for
      // profiles stays quiet.
      if (JSON.stringify(entries) !== JSON.stringify(book.value)) book.value = entries
      writeCachedBook(entries)
      bookError.value = ''
    } catch (failure) {
      // With a book on the screen, cached or loaded, a failed reload is not shown, but it is still
      // tried again.
      if (!book.value.length) bookError.value = explain('listContactBook', failure)
      retry(failure)
    } finally {
      isLoading.value = false
      await named
    }
  })
  const retry = onReconnect(() => void loader.load())

  /** Answers to what is no longer searched for are dropped. */
  let latest = Symbol()
  async function search(): Promise<void> {
    // Taken even when the query is too short: an answer for "be" that arrives after the field was
    // emptied must not fill the list again.
    const mine = (latest = Symbol())
    if (!isSearch.value) {
      found.value = []
      isSearching.value = false
      return
    }
    isSearching.value = true
    try {
      const entries = await searchUsers(wanted.value)
      if (latest !== mine) return
      found.value = entries
      searchError.value = ''
    } catch (failure) {
      if (latest === mine) searchError.value = explain('searchUsers', failure)
    } finally {
      if (latest === mine) isSearching.value = false
    }
  }
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(wanted, () => {
    clearTimeout(timer)
    actionError.value = '' // it would read as an answer to the search
    // Set before the delay, so the 300 ms after a keystroke already read as searching and not as
    // "nobody found".
    isSearching.value = isSearch.value
    timer = setTimeout(search, searchDelayMs)
  })
  onScopeDispose(() => clearTimeout(timer))
  if (isSearch.value) {
    void search() // whoever was blocked meanwhile must not stand there as a friend
    // Has to follow the call, which sets the flag to true before its first `await`. People kept
    // from before are then shown without a sign of loading.
    isSearching.value = !found.value.length
  }

  async function importFromPhone(): Promise<void> {
    if (isImporting.value) return
    const fail = attempt('import device contacts')
    isImporting.value = true
    try {
      const phones = await readDevicePhoneNumbers()
      if (phones.length) imported.value = await matchContactPhones(phones)
      else error.value = 'Контакты не найдены или доступ не предоставлен.'
    } catch (failure) {
      fail(failure)
    } finally {
      isImporting.value = false
    }
  }

  let fetched = new Set<string>()
  onScopeDispose(onContactsBookInvalidated(() => void (fetched = new Set()))) // new friends see more of each other
  /** Who they are now, and whether they are here. */
  async function loadProfiles(userIds: readonly string[]): Promise<void> {
    // Keeps hold of the set it started with. Invalidating puts a new set in its place, so an
    // answer that was under way marks people only in the old one, and they are fetched again.
    const known = fetched
    const missing = userIds.filter((id) => !known.has(id))
    if (!missing.length) return
    const holds = holdSession()
    void profiles.ensure(missing)
    const people = await fetchUserProfilesSafe(missing)
    // The session may have changed during the request, and the presence of one account's contacts
    // must not reach the next.
    if (!holds()) return
    for (const { id, isOnline, lastSeenAt } of people) {
      // Marked only once answered, so whoever is missing from the answer is asked for again when
      // the list next changes.
      known.add(id)
      presence.mergeFromServer(id, isOnline, lastSeenAt)
    }
  }
  watch(
    () => shown.value.map(({ user }) => user.id),
    (ids) => void loadProfiles(ids),
    { immediate: true },
  )

  const isDecided: ReadonlySet<ContactRelationship> = new Set(['mutual', 'added', 'request_outgoing'])
  // Changes the person in all three lists at once, since `shown` merges them and one left as it
  // was could bring back the old relationship.
  function setRelationship(userId: string, relationship: ContactRelationship): void {
    // A load that is under way may have been answered before this change and would undo it.
    loader.outdate()
    for (const list of lists)
      list.value = list.value.map((entry) => {
        if (entry.user.id !== userId) return entry
        const { contact_request_id: request, ...rest } = entry
        // Once decided, the request id goes; for 'none', for example, the entry keeps the one it
        // had.
        return { ...rest, relationship, ...(!isDecided.has(relationship) && { contact_request_id: request }) }
      })
  }

  return {
    query,
    shown,
    isLoading,
    isSearching,
    isImporting,
    listError,
    error,
    attempt,
    aliasOf,
    setAlias(userId: string, alias: string | null): void {
      loader.outdate()
      // A null alias is stored as an empty string, which `aliasOf` reads as no name. The map is
      // copied because the shallow ref notices only a new one.
      keepAliases(new Map(aliases.value).set(userId, alias ?? ''))
    },
    reload: () => loader.load(),
    /** After something has changed between people. */
    async refresh(): Promise<void> {
      if (isSearch.value) await search()
      await loader.load()
    },
    importFromPhone,
    loadProfiles,
    setRelationship,
    drop(userId: string): void {
      loader.outdate()
      // Somebody left in just one of the lists would still appear through the merge.
      for (const list of lists) list.value = list.value.filter(({ user }) => user.id !== userId)
    },
  }
}
