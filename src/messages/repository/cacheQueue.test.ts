// @vitest-environment node
import { expect, it } from 'vitest'
import { held } from '@/core/session/fakeService'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { listCachedConversations, upsertCachedConversations } from '@/data/messageDao/conversations'
import { sampleConversationRow } from '@/data/sampleRecords'
import { openTestDatabase } from '@/data/sqlite/memory'
import { cacheWritten, changeCache } from './cacheQueue'

it("writes nothing of one user into the next one's database", async () => {
  beginUserSession('anna')
  await openTestDatabase('anna')
  const slow = held<void>()
  void changeCache(() => slow.promise)
  void changeCache(() => upsertCachedConversations([sampleConversationRow({ name: 'secret' })]))
  endUserSession()
  beginUserSession('ben')
  await openTestDatabase('ben')
  slow.give()
  await cacheWritten()
  expect(await listCachedConversations()).toEqual([])
})
