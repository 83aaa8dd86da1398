// @vitest-environment node
import { expect, it } from 'vitest'
import { upsertCachedConversations } from '@/data/messageDao/conversations'
import { upsertCachedMessages } from '@/data/messageDao/messages'
import { sampleConversationRow, sampleMessage } from '@/data/sampleRecords'
import { openTestDatabase } from '@/data/sqlite/memory'
import { loadCachedThread } from './threadSync'

it('has the messages of one second in their order, also where their times lack zeros', async () => {
  await openTestDatabase()
  await upsertCachedConversations([sampleConversationRow()])
  // As texts these sort differently than as times, since "Z" comes after "." and after any digit:
  // newest first would be ids 1, 4, 2, 3.
  const times = ['10:00:00Z', '10:00:00.79Z', '10:00:00.791Z', '10:00:00.8Z']
  await upsertCachedMessages(
    times.map((time, index) => sampleMessage({ id: index + 1, createdAt: `2026-01-01T${time}` })),
  )
  // Newest first by time: this holds because loadCachedThread sorts the rows again with
  // compareMessages after the database has picked them.
  expect((await loadCachedThread(1)).messages.map(({ id }) => id)).toEqual([4, 3, 2, 1])
})
