/*
 * Runs the contact book and the store of incoming requests against a faked service whose answers
 * each test changes as it goes. Most steps follow one pattern: set an answer, reload or type a
 * query, then wait for the lists to settle. The caches in `localStorage` and the state in
 * `history` outlast a single book, so some tests rely on them and the setup clears both.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effectScope } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import { fakeService, type Reply } from '@/core/session/fakeService'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { notifyContactsBookInvalidated } from '@/data/realtime/contacts'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import { usePresenceStore } from '@/data/stores/presence'
import { useIncomingContactRequestsStore } from './incomingRequestsStore'
import { useContactBook } from './useContactBook'

// The mock only records the callbacks, so a test can decide itself when the service is well again.
vi.mock('@/data/realtime/tryAgain')

let answers: Record<string, Reply>
let book: ReturnType<typeof useContactBook>

beforeEach(() => {
  localStorage.clear()
  history.replaceState(null, '')
  setActivePinia(createPinia())
  answers = {}
  // Answers are keyed by the last part of the path, such as 'book', 'search' or 'aliases'. A path
  // without one gets an empty list.
  fakeService(({ call }) => answers[call.split('/').at(-1)!] ?? { status: 200, body: { data: [] } })
  book = effectScope().run(useContactBook)!
})

it('says that a search failed until another one brings people', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  answers.search = { status: 503 }
  book.query.value = 'ben'
  await vi.waitFor(() => expect(book.error.value).toContain('недоступен'))
  answers.search = { status: 200, body: { data: [{ user: { id: 'anna' }, relationship: 'none' }] } }
  book.query.value = 'anna'
  await vi.waitFor(() => expect(book.shown.value).toHaveLength(1))
  expect(book.error.value).toBe('')
})

it('finds people of the book also where the service looks for each letter as it was typed', async () => {
  // The book has the name with 'ё' and the query below is typed with 'е'. The search answers with
  // somebody else, so alena can only come from the book.
  const contact = { user: { id: 'alena', first_name: 'Алёна' }, relationship: 'mutual' }
  answers.book = { status: 200, body: { data: [contact] } }
  answers.search = { status: 200, body: { data: [{ user: { id: 'other' }, relationship: 'none' }] } }
  await book.reload()
  book.query.value = 'Алена'
  await vi.waitFor(() => expect(book.shown.value.map(({ user }) => user.id)).toEqual(['alena', 'other']))
})

it('shows at once what was found before a step back, but not for long whom the user has blocked meanwhile', async () => {
  const found = (...ids: string[]) => ({
    status: 200,
    body: { data: ids.map((id) => ({ user: { id }, relationship: 'mutual' })) },
  })
  const ids = () => book.shown.value.map(({ user }) => user.id)
  const page = effectScope()
  book = page.run(useContactBook)!
  answers.search = found('ben', 'bella')
  book.query.value = 'be'
  await vi.waitFor(() => expect(ids()).toHaveLength(2))
  page.stop()
  answers.search = found('bella')
  // An entry ahead in the router's history state is what makes the next book count as reached by a
  // step back.
  history.replaceState({ forward: '/messenger' }, '')
  book = effectScope().run(useContactBook)!
  // Read before anything is awaited: both people are there already, and no search is shown as
  // running although one has started.
  expect([ids(), book.isSearching.value]).toEqual([['ben', 'bella'], false])
  await vi.waitFor(() => expect(ids()).toEqual(['bella']))
})

it('knows of a new friend whether they are online, which was none of its business before', async () => {
  const person = (relationship: string, is_online?: boolean) => {
    answers.book = { status: 200, body: { data: [{ user: { id: 'ben' }, relationship }] } }
    answers.profiles = { status: 200, body: { data: [{ id: 'ben', is_online }] } }
  }
  // At first the profile comes without `is_online`, yet ben now counts as fetched.
  person('request_outgoing')
  await book.reload()
  await vi.waitFor(() => expect(usePeerProfilesStore().knownProfile('ben')).not.toBeNull())
  person('mutual', true)
  // Forgets who was fetched. The reload then brings a changed relationship, the shown people
  // change, and ben's profile is asked for again.
  notifyContactsBookInvalidated()
  await book.reload()
  await vi.waitFor(() => expect(usePresenceStore().isUserOnline('ben')).toBe(true))
})

it('takes back a private name that was taken back on another device, but not because nobody answers', async () => {
  const names = (...aliases: object[]) => ({ status: 200, body: { aliases } })
  answers.aliases = names({ user_id: 'ben', alias: 'Benny' })
  await book.reload()
  // A failed request says nothing about the names, so Benny stays; the empty list further down
  // does say that there are none.
  answers.aliases = { status: 503 }
  await book.reload()
  expect(book.aliasOf('ben')).toBe('Benny')
  answers.aliases = names()
  await book.reload()
  expect(book.aliasOf('ben')).toBe('')
})

it('keeps both who wait for the requests waiting until they are there', async () => {
  const answer = { status: 200, body: { data: [{ request: { id: 7 }, user: { id: 'yanka' } }] } }
  let lateMs = 0
  // Each request takes 10 ms longer than the one before. A second caller that did not wait for the
  // same load would count 0 instead of 1.
  fakeService(() => new Promise((resolve) => setTimeout(resolve, (lateMs += 10), answer)))
  const requests = useIncomingContactRequestsStore()
  const waits = async () => requests.ensureLoaded().then(() => requests.visibleCount)
  expect(await Promise.all([waits(), waits()])).toEqual([1, 1])
})

it('asks for the requests once where two want them at the same moment, and again for whoever comes later', async () => {
  const asked = fakeService(() => ({ status: 200, body: { data: [] } }))
  const { refresh } = useIncomingContactRequestsStore()
  const both = Promise.all([refresh(), refresh()])
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  // This `refresh` comes after the first request has gone out, so it needs one of its own: three
  // calls, two requests.
  await Promise.all([both, refresh()])
  expect(asked).toHaveLength(2)
})

it('no longer shows a request that was left as it is in another window, also after others are left here', async () => {
  const request = (id: number) => ({ request: { id }, user: { id: `user ${id}` } })
  answers.incoming = { status: 200, body: { data: [request(7), request(8)] } }
  // A store in a pinia of its own stands for a window, while `localStorage` is shared between
  // them.
  const window = () => useIncomingContactRequestsStore(createPinia())
  const [here, there] = [window(), window()]
  await Promise.all([here.ensureLoaded(), there.ensureLoaded()])
  await there.dismiss(7)
  // Browsers send this event only to the other windows, and here all of them live in one, so it is
  // sent by hand.
  dispatchEvent(new StorageEvent('storage', { key: 'messenger_incoming_contacts_dismissed_v1' }))
  await vi.waitFor(() => expect(here.visibleCount).toBe(1))
  await here.dismiss(8)
  // Starts from what was stored. It shows nothing only if leaving 8 here has kept the 7 that was
  // left there.
  const next = window()
  await next.ensureLoaded()
  expect(next.visibleCount).toBe(0)
})

it('has the contacts and requests as soon as their service is well again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const requests = useIncomingContactRequestsStore()
  answers.book = answers.incoming = { status: 503 }
  await Promise.all([book.reload(), requests.ensureLoaded().catch(() => {})])
  const user = { id: 'yanka' }
  answers.book = { status: 200, body: { data: [{ user, relationship: 'mutual' }] } }
  answers.incoming = { status: 200, body: { data: [{ request: { id: 7 }, user }] } }
  // Plays the recovery by calling everything that was registered to be tried again, for the
  // contacts and for the requests.
  for (const [again] of vi.mocked(tryAgainWhileConnected).mock.calls) again()
  await vi.waitFor(() => expect([book.shown.value.length, requests.visibleCount]).toEqual([1, 1]))
  expect(book.error.value).toBe('')
})
