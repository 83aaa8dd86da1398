import { expect, it } from 'vitest'
import { beginUserSession } from '@/core/session/generation'
import { sampleConversationRow } from '@/data/sampleRecords'
import { keepChatListSnapshot, readChatListSnapshot } from './chatListSnapshot'
import { conversationFromRow } from './repository/conversationRows'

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
  expect(snapshot).toEqual(chats.slice(1, 1 + snapshot.length))
  expect(snapshot.length).toBeGreaterThan(15) // a tall screen full
  expect(readChatListSnapshot('ben')).toEqual([])
})
