/*
 * Keeps a list for one user, then reads it for that user and for another. One entry has a last
 * conversation, which has to survive the way into a row and back; the other has null there.
 */
import { expect, it } from 'vitest'
import { beginUserSession } from '@/core/session/generation'
import { sampleConversationRow } from '@/data/sampleRecords'
import { conversationFromRow } from '@/messages/repository/conversationRows'
import type { CommunityAggregate } from './aggregates'
import { keepCommunitySnapshot, readCommunitySnapshot } from './communitySnapshot'
import type { Community } from './records'

it('gives its user the communities back as they stood in the list, and nobody else', () => {
  beginUserSession('anna')
  // Built from a row, as reading the snapshot does, so the two can be compared field by field.
  const lastConversation = conversationFromRow(
    sampleConversationRow({ type: 'community', community_id: 'c', channel_id: 'news', unread_count: 2 }),
  )
  const listed: CommunityAggregate[] = [
    {
      community: { id: 'c', name: 'Sky' } as Community,
      lastConversation,
      lastMessageAt: null,
      unreadCount: 3,
    },
    {
      community: { id: 'd', name: 'Yard' } as Community,
      lastConversation: null,
      lastMessageAt: null,
      unreadCount: 0,
    },
  ]
  keepCommunitySnapshot('anna', listed)
  expect([readCommunitySnapshot('anna'), readCommunitySnapshot('ben')]).toEqual([listed, []])
})
