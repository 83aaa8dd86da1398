/*
 * Writes a snapshot of a long chat list and reads it back, first directly and then through the
 * store when nothing else can fill the list. The snapshot belongs to one user and leaves out
 * communities, so the one at the head of the sample must be missing from what comes back.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { fakeService } from '@/core/session/fakeService'
import { beginUserSession } from '@/core/session/generation'
import { sampleConversationRow } from '@/data/sampleRecords'
import { keepChatListSnapshot, readChatListSnapshot } from './chatListSnapshot'
import { useConversationsStore } from './conversationsStore'
import { conversationFromRow } from './repository/conversationRows'

/**
 * Index 0 is the community; the others are direct chats, and `chats[1]` has the id 2.
 */
const chats = Array.from({ length: 100 }, (_, index) =>
  conversationFromRow(
    sampleConversationRow({
      id: index + 1,
      type: index ? 'direct' : 'community',
      last_message_preview: 'Hi',
      last_reaction_emoji: 'heart',
    }),
  ),
)

it('gives its user the first chats back as they were, and nobody else', () => {
  beginUserSession('anna')
  keepChatListSnapshot('anna', chats)
  const snapshot = readChatListSnapshot('anna')
  // Measured by the snapshot's own length, so the number of chats kept may change, down to the
  // limit below.
  expect(snapshot).toEqual(chats.slice(1, 1 + snapshot.length))
  expect(snapshot.length).toBeGreaterThan(15) // a tall screen full
  expect(readChatListSnapshot('ben')).toEqual([])
})

it('tells who a chat is with where there is neither a database nor the service', async () => {
  beginUserSession('anna')
  keepChatListSnapshot('anna', chats)
  setActivePinia(createPinia())
  // With this failure the chats can only come from the snapshot.
  fakeService(() => ({ status: 503 }))
  await useConversationsStore().load()
  expect(useConversationsStore().byId.get(2)).toEqual(chats[1])
  expect(useConversationsStore().isListed).toBe(false) // the communities would seem empty
})
