/*
 * Runs the store of signed addresses against a fake service and a fake clock, and judges it by the
 * addresses it shows and by how many requests it made. Since the store lives in its module, user
 * data is reset after each test. Moving the system time changes the date alone, while advancing
 * the timers also moves the page's own clock and fires what is due; several tests depend on that
 * difference. The later ones follow failures: refusals, outages and the return of the connection.
 */
import { computed, effect, stop } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeService, held, type Asked, type Reply } from '@/core/session/fakeService'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import {
  drawnAvatarUrl,
  ensureSignedUrl,
  provideThumbnailFiles,
  resolveAvatarUrl,
  signedUrl,
  signRefused,
} from './signedMedia'
import { usePicture } from './usePicture'

// Stands in for the real retry, which needs a live connection and an app in the foreground. It
// keeps the pause of 3 seconds and the rule that a waiting function is held once.
vi.mock('./realtime/tryAgain', () => {
  const waiting = new Set<() => unknown>()
  return {
    tryAgainWhileConnected(read: () => unknown) {
      // The function leaves the set before it runs, so that it can ask for another turn while it
      // is running.
      if (!waiting.has(read)) setTimeout(() => waiting.delete(read) && read(), 3000)
      waiting.add(read)
    },
  }
})

const hour = 3_600_000
/** How far the clock of the service goes before that of the device */
let ahead = 0
/**
 * Tests that swap the service also replace this list, so counts start again from zero.
 */
let asked: Asked[]
/**
 * The number is that of the request: 'm #3' was signed by the third one, which shows whether an
 * address is new or kept.
 */
const address = ({ body }: Asked) => `${(body as { media_id: string }).media_id} #${asked.length}`
const signs = (request: Asked): Reply => ({
  status: 200,
  body: { access_url: address(request), expires_at: Date.now() + hour + ahead, mime_type: 'image/png' },
})

beforeEach(() => {
  vi.useFakeTimers()
  ahead = 0
  asked = fakeService(signs)
})
afterEach(async () => {
  await resetUserData()
  vi.useRealTimers()
})

it('signs once for everybody who asks, and again when less than a minute is left', async () => {
  expect(await ensureSignedUrl('')).toBe(false)
  // The two plain requests share one run; the preview has a key of its own. That makes two.
  await Promise.all([ensureSignedUrl('m'), ensureSignedUrl('m'), ensureSignedUrl('m', 'preview96')])
  expect(asked).toHaveLength(2)
  // 61 seconds are left, just more than the margin of 60. The 2 seconds added below leave 59, and
  // the address is signed anew.
  vi.setSystemTime(Date.now() + hour - 61_000)
  await ensureSignedUrl('m')
  expect(asked).toHaveLength(2)
  vi.setSystemTime(Date.now() + 2000)
  expect(await ensureSignedUrl('m')).toBe(true)
  expect(signedUrl('m')).toBe('m #3')
})

it('signs again after an hour in which the clock was set back', async () => {
  await ensureSignedUrl('m')
  // By the date the address now gains an hour. After the next step it has run out by the page's
  // clock alone, which must be enough.
  vi.setSystemTime(Date.now() - hour)
  vi.advanceTimersByTime(hour)
  await ensureSignedUrl('m')
  expect(signedUrl('m')).toBe('m #2')
})

it('keeps the answer for one user from the next', async () => {
  const answer = held<Reply>()
  asked = fakeService(() => answer.promise)
  beginUserSession('anna')
  const signing = ensureSignedUrl('m')
  // Anna's request has to be on its way before her session ends.
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  endUserSession()
  await resetUserData()
  beginUserSession('ben')
  asked = fakeService(signs)
  const next = ensureSignedUrl('m')
  // Her answer arrives while Ben's own request is open: it must neither be stored nor complete
  // his.
  answer.give({ status: 200, body: { access_url: "anna's", expires_at: Date.now() + hour } })
  expect(await signing).toBe(false)
  expect(await next).toBe(true)
  expect(signedUrl('m')).toBe('m #1')
})

it('keeps the newest 1024 addresses', async () => {
  // Counts to 1024 inclusive, so 1025 addresses are signed and the first has to go.
  for (let id = 0; id <= 1024; id++) await ensureSignedUrl(`m${id}`)
  expect(signedUrl('m0')).toBeNull()
  expect(signedUrl('m1')).not.toBeNull()
})

it('signs an avatar that is drawn, and again when its address has run out', async () => {
  const drawn = computed(() => drawnAvatarUrl('face'))
  const seen: (string | null)[] = []
  const drawing = effect(() => void seen.push(drawn.value))
  await vi.waitFor(() => expect(seen).toEqual([null, 'face #1']))
  expect(drawnAvatarUrl('face')).toBe('face #1')
  vi.setSystemTime(Date.now() + hour)
  // Nothing reactive changes when time passes, so it takes this new call to notice the end and to
  // ask again.
  expect(drawnAvatarUrl('face')).toBeNull()
  await vi.waitFor(() => expect(drawnAvatarUrl('face')).toBe('face #2'))
  // Otherwise the reset after the test would empty the addresses, redraw the avatar and send
  // another request.
  stop(drawing)
})

// The service's expiry comes out as an hour ago or as three hours ahead. Both are replaced by one
// hour from now on the device; taken literally, the first would be signed over and over.
it.each([-2 * hour, 2 * hour])('signs once for a device whose clock is %i ms off', async (difference) => {
  ahead = difference
  const drawn = computed(() => drawnAvatarUrl('face'))
  const drawing = effect(() => drawn.value)
  await vi.advanceTimersByTimeAsync(1000)
  expect([drawn.value, asked.length]).toEqual(['face #1', 1])
  vi.setSystemTime(Date.now() + hour)
  await vi.waitFor(() => expect(drawnAvatarUrl('face')).toBe('face #2'))
  stop(drawing)
})

it('signs a long list of avatars a few at a time, and leaves one alone that was refused', async () => {
  const answer = held<Reply>()
  asked = fakeService(() => answer.promise)
  const faces = Array.from({ length: 50 }, (_, index) => `face ${index}`)
  faces.forEach(drawnAvatarUrl)
  await vi.advanceTimersByTimeAsync(10)
  // The answer is held back, so just the four signers have asked. Each takes the next face once it
  // is given.
  expect(asked).toHaveLength(4)
  answer.give({ status: 404 })
  await vi.waitFor(() => expect(asked).toHaveLength(50))
  await vi.advanceTimersByTimeAsync(10)
  // Drawn again within 30 seconds of the refusal, so none is asked for. Nor does a 404 count as an
  // outage that is retried.
  faces.forEach(drawnAvatarUrl)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked).toHaveLength(50)
})

it('asks an ill service for a few pictures until it is well, and then for all', async () => {
  asked = fakeService(() => ({ status: 500 }))
  const faces = Array.from({ length: 50 }, (_, index) => `face ${index}`)
  faces.forEach(drawnAvatarUrl)
  await vi.advanceTimersByTimeAsync(9500)
  // All 50 fail once, then four are tried after 3, 6 and 9 seconds.
  expect(asked).toHaveLength(50 + 3 * 4)
  asked = fakeService(signs)
  await vi.advanceTimersByTimeAsync(3000)
  expect(faces.filter((id) => !signedUrl(id, 'thumbnail'))).toEqual([])
  // At 12 seconds four succeed, which releases the other 46: one request each.
  expect(asked).toHaveLength(50)
})

it('asks ever less often for a picture that cannot be signed, and has it soon once it can', async () => {
  asked = fakeService(() => ({ status: 500 }))
  await ensureSignedUrl('damaged')
  await vi.advanceTimersByTimeAsync(28_000)
  // One at the start and nine at steps of 3 seconds, up to second 27.
  expect(asked).toHaveLength(10)
  await vi.advanceTimersByTimeAsync(600_000)
  // The pauses grow from 4 to 8 and 16 seconds and stop at 30; steps of 3 seconds would add 200
  // requests.
  expect(asked.length).toBeLessThan(35)
  asked = fakeService(signs)
  // The longest pause of 30 seconds and one more step of 3.
  await vi.advanceTimersByTimeAsync(33_000)
  expect(signedUrl('damaged')).not.toBeNull()
})

it('asks often again over a new connection: the service may come back a moment after it', async () => {
  asked = fakeService(() => ({ status: 503 }))
  await ensureSignedUrl('photo')
  await vi.advanceTimersByTimeAsync(60_000)
  // Forgets the count of failures, so the quick tries start over.
  signRefused()
  await vi.advanceTimersByTimeAsync(2000)
  asked = fakeService(signs)
  await vi.advanceTimersByTimeAsync(3000)
  expect(signedUrl('photo')).not.toBeNull()
})

it('asks for a file that did not load once more, and again over the next connection', async () => {
  const icon = usePicture(() => 'icon')
  const look = async (ms: number) => {
    if (icon.picture.value) icon.onBroken()
    await vi.advanceTimersByTimeAsync(ms)
    return icon.picture.value
  }
  // Broken at once, it is back within 4 seconds; broken a second time, it stays away for the whole
  // minute.
  expect([await look(2000), await look(2000), await look(60_000)]).toEqual([null, 'icon', null])
  signRefused()
  expect(icon.picture.value).toBe('icon')
})

it('shows the pictures that a lost connection kept away once it is back', async () => {
  const photo = usePicture(() => signedUrl('photo'))
  const face = usePicture(() => drawnAvatarUrl('face'))
  await ensureSignedUrl('photo')
  photo.onBroken() // signed, but not loaded
  asked = fakeService(() => null)
  expect([photo.picture.value, face.picture.value]).toEqual([null, null])
  await vi.advanceTimersByTimeAsync(10)

  // A reply without expires_at still gives an address that can be drawn.
  asked = fakeService((request) => ({ status: 200, body: { access_url: `${address(request)} again` } }))
  signRefused()
  await vi.waitFor(() =>
    expect([photo.picture.value, face.picture.value]).toEqual(['photo #1 again', 'face #2 again']),
  )
})

it('prefers the picture that the phone has', async () => {
  provideThumbnailFiles(async (id) => (id === 'kept' ? 'file' : null))
  expect(await resolveAvatarUrl(' kept ')).toBe('file')
  // Number 1 shows that the file found before cost no request.
  expect(await resolveAvatarUrl('other')).toBe('other #1')
  // A lookup that fails counts as no file.
  provideThumbnailFiles(() => Promise.reject(new Error('no space')))
  expect(await resolveAvatarUrl('third')).toBe('third #2')
  expect(await resolveAvatarUrl(' ')).toBeNull()
  // The lookup outlives the reset of user data, so it is put back by hand.
  provideThumbnailFiles(async () => null)
})
