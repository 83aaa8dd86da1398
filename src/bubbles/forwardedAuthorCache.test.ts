/*
 * Drives the forwarded author cache with a spied fetchPerson, whose queued answers decide what
 * each request brings. The first test follows a name from failure to success, the second changes
 * the user while a request is still running.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { resetUserData } from '@/core/userDataReset'
import * as profiles from '@/data/peerProfiles'
import type { PeerProfile } from '@/data/types'
import { createForwardedAuthorCache } from './forwardedAuthorCache'

const answer = (fields: object) => ({
  ...profiles.peerProfileFromWire({ id: 'ben', name: 'Ben' })!,
  ...fields,
})
const { ensureLoaded, getName } = createForwardedAuthorCache()
// All caches share one set of names, so without this the second test would already know ben.
beforeEach(resetUserData)

it('asks once for each author, and again after a failure', async () => {
  const fetch = vi.spyOn(profiles, 'fetchPerson').mockRejectedValueOnce(new Error('offline'))
  await ensureLoaded(['ben', 'ben', ''])
  expect(getName('ben')).toBeNull()
  fetch.mockResolvedValue(answer({ localAlias: ' Benny ' }))
  // The second cache finds ben in the shared loading set and sends nothing, hence two calls in
  // all.
  const again = Promise.all([ensureLoaded(['ben']), createForwardedAuthorCache().ensureLoaded(['ben'])])
  expect(getName('ben')).toBeNull() // the line keeps its words until the name is here
  await again
  expect(getName('ben')).toBe('Benny')
  expect(fetch).toHaveBeenCalledTimes(2)
})

it("shows the next user none of the last one's names", async () => {
  let arrive = (_profile: PeerProfile) => {}
  vi.spyOn(profiles, 'fetchPerson')
    .mockResolvedValueOnce(answer({ localAlias: 'My secret' }))
    .mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
    .mockResolvedValueOnce(answer({}))
  await ensureLoaded(['ben'])
  const late = ensureLoaded(['anna'])
  await resetUserData()
  expect(getName('ben')).toBeNull()
  const own = ensureLoaded(['anna'])
  // This answers the request made before the reset, whose result must be dropped.
  arrive(answer({ localAlias: 'Late secret' }))
  await Promise.all([late, own])
  expect(getName('anna')).toBe('Ben')
})
