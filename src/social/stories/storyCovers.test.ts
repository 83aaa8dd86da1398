/*
 * Checks covers from signing to display against a fake service and a fake clock. Requests collect
 * in `asked`, which is set up afresh before the test and shows whether signing again cost another
 * request.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeService, type Asked } from '@/core/session/fakeService'
import { resetUserData } from '@/core/userDataReset'
import type { Story } from './storiesApi'
import { signCovers, storyCover } from './storyCovers'

const hour = 3_600_000
const story = (id: string, kind: 'image' | 'video' = 'image') => ({ media: { media_id: id, kind } }) as Story

let asked: Asked[]
beforeEach(() => {
  vi.useFakeTimers()
  asked = fakeService(({ body }) => {
    const { media_id: id, thumbnail } = body as { media_id: string; thumbnail?: boolean }
    if (thumbnail && id.startsWith('bare')) return { status: 404 }
    // The running count makes a renewed address differ from the earlier one for the same id.
    return { status: 200, body: { access_url: `${id} #${asked.length}`, expires_at: Date.now() + hour } }
  })
})
afterEach(async () => {
  await resetUserData()
  vi.useRealTimers()
})

async function sign(...ids: string[]) {
  // Signing runs on in the background with nothing to await, so advancing the clock lets its
  // requests finish.
  signCovers(ids)
  await vi.advanceTimersByTimeAsync(10)
}

it('shows the thumbnail, or the photo itself where there is none, and never an address that has run out', async () => {
  const covers = () => [story('m'), story('bare'), story('bare film', 'video')].map(storyCover)
  await sign('m', 'bare', 'bare film')
  const first = covers()
  expect(first).toEqual([expect.stringMatching(/^m /), expect.stringMatching(/^bare /), null])
  const { length } = asked
  await sign('m', 'bare', 'bare film')
  // For the bare ids it is the signed file that counts, so they are not asked for again either.
  expect(asked).toHaveLength(length)

  // Addresses last one hour from their request, so this jump reaches the expiry of them all.
  vi.setSystemTime(Date.now() + hour)
  await sign('m', 'bare', 'bare film')
  const [thumbnail, photo, film] = covers()
  expect([thumbnail === first[0], photo === first[1], film]).toEqual([false, false, null])
})
