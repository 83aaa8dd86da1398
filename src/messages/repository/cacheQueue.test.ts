// @vitest-environment node
import { expect, it, vi } from 'vitest'
import { held } from '@/core/session/fakeService'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { listCachedConversations, upsertCachedConversations } from '@/data/messageDao/conversations'
import { sampleConversationRow } from '@/data/sampleRecords'
import { openTestDatabase } from '@/data/sqlite/memory'
import { cacheConversation, cacheWritten, changeCache } from './cacheQueue'
import { conversationFromRow } from './conversationRows'

it("writes nothing of one user into the next one's database", async () => {
  beginUserSession('anna')
  await openTestDatabase('anna')
  const slow = held<void>()
  // Blocks the queue, so the next write is still waiting when the session ends. Each write belongs
  // to the session in which it was queued and is skipped once that is over.
  void changeCache(() => slow.promise)
  void changeCache(() => upsertCachedConversations([sampleConversationRow({ name: 'secret' })]))
  endUserSession()
  beginUserSession('ben')
  await openTestDatabase('ben')
  slow.give()
  await cacheWritten()
  expect(await listCachedConversations()).toEqual([])
})

it('writes what changes at once, also when the clock has been set back', async () => {
  await openTestDatabase()
  // Sets the time of the last write to now. The pause between bursts is measured with
  // `performance.now()`, so the hour taken off `Date.now` below must not turn 100 ms into an hour
  // of waiting.
  await cacheWritten()
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 3_600_000)
  cacheConversation(conversationFromRow(sampleConversationRow()))
  await vi.waitFor(async () => expect(await listCachedConversations()).toHaveLength(1))
})
