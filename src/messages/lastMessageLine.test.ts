/*
 * Checks the line of a chat row from database fields to finished text. The helper lays the fields
 * of a case over a sample row, maps it to a conversation and joins the parts of the result into
 * one string, so a case is a pair of expected text and fields. The table covers lines without a
 * prefix, and the tests after it the prefix for the viewer and for a named sender. The expected
 * words are English, so the shared translator is set to that before each test.
 */
import { beforeEach, expect, it } from 'vitest'
import { translator } from '@/core/i18n'
import { sampleConversationRow } from '@/data/sampleRecords'
import type { ConversationRow } from '@/data/types'
import { conversationFromRow } from '@/messages/repository/conversationRows'
import { lastMessageLine } from './lastMessageLine'

beforeEach(() => void (translator.locale.value = 'en'))

/** The line as it reads, with its signs in brackets. */
function read(row: Partial<ConversationRow>, isOwn = false, sender = ''): string {
  const conversation = conversationFromRow(sampleConversationRow(row))
  const { isReply, prefix, signs, text } = lastMessageLine(
    conversation,
    isOwn,
    (content) => `system ${content}`,
    sender,
  )
  // A missing count and a count of one leave the sign bare. Three photos under a caption give
  // [photo]3, without a caption [photo], because the text then has the number.
  const drawn = signs.map(({ sign, count = 0 }) => `[${sign}]${count > 1 ? count : ''}`)
  return [isReply && '[reply]', prefix, ...drawn, text].filter(Boolean).join(' ')
}

const photos = { last_message_type: 'image', last_message_photo_count: 3 }
const reaction = {
  last_reaction_emoji: 'heart',
  last_reaction_user_name: 'Ben',
  last_reaction_message_kind: 'voice',
}

// The last case has the same reaction as the two before it, but one unread message, and so the
// message wins.
it.each<[string, Partial<ConversationRow>]>([
  ['', {}],
  ['Hi', { last_message_preview: ' Hi ' }],
  ['[reply] Hi', { last_message_preview: 'Hi', last_message_is_reply: 1 }],
  ['[photo] 3 photos', photos],
  ['[photo]3 At the lake', { ...photos, last_message_preview: 'At the lake' }],
  ['[photo] [video] 3 photos, Video', { ...photos, last_message_video_count: 1 }],
  ['[voice] Voice message', { last_message_type: 'voice', last_message_voice_count: 1 }],
  ['[video] Video note', { last_message_type: 'video_circle', last_message_video_count: 1 }],
  ['[sticker] Sticker', { last_message_type: 'sticker', last_message_file_count: 1 }],
  ['[post] Shared a post', { last_message_type: 'post_share', last_message_preview: '{}' }],
  ['system {}', { last_message_type: 'system', last_message_preview: '{}' }],
  ['Ben reacted to: Voice message', { last_message_preview: 'Hi', ...reaction }],
  ['Ben reacted to: Hello', { ...reaction, last_reaction_preview: 'Hello' }],
  ['Hi', { last_message_preview: 'Hi', ...reaction, unread_count: 1 }],
])('reads "%s"', (line, row) => {
  expect(read(row)).toBe(line)
})

it('says of what the viewer wrote that it is theirs', () => {
  expect(read({ ...photos, last_message_is_reply: 1 }, true)).toBe('[reply] You: [photo] 3 photos')
  expect(read({ last_message_type: 'system', last_message_preview: '{}' }, true)).toBe('system {}')
  expect(read({}, true)).toBe('')
})

it('says who wrote where several people write, but not of what nobody wrote', () => {
  expect(read({ last_message_preview: 'Hi' }, false, 'Ben')).toBe('Ben: Hi')
  expect(read({ last_message_preview: 'Hi' }, true, 'Ben')).toBe('You: Hi')
  // An empty chat, a system message and a reaction have no writer to name, even though a sender is
  // passed in.
  for (const row of [{}, { last_message_type: 'system' }, { ...reaction, last_reaction_preview: 'Hello' }])
    expect(read(row, false, 'Anna')).not.toContain('Anna')
})
