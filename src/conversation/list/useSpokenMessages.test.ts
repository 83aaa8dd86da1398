/*
 * Feeds messages one after another into an opened chat panel and reads, a tick after each, the
 * text that is to be spoken. The order matters: each step builds on the messages shown before it.
 */
import { afterEach, expect, it } from 'vitest'
import { nextTick } from 'vue'
import { tempMessageIdBase } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import { conversationId, openPanel, showMessages } from '../testPanel'
import { useSpokenMessages } from './useSpokenMessages'

/**
 * Does nothing until a panel is open, so the cleanup can run even if opening fails.
 */
let close = async () => {}
afterEach(() => close())

it('says what comes in and what could not be sent, in words', async () => {
  const panel = await openPanel(() => {
    const { chronologicalList } = useMessagesStore()
    return { spoken: useSpokenMessages(conversationId, () => chronologicalList(conversationId)) }
  })
  close = panel.closePanel
  const says = async (message: object) => {
    showMessages(message)
    await nextTick()
    return panel.spoken.value
  }
  const at = (minute: number) => `2030-01-01T10:0${minute}:00Z`
  const ben = { senderId: 'ben', senderName: 'Ben' }
  // Only gives the list its first message; what is spoken for it is not checked.
  await says({ id: 1, createdAt: at(1) })
  expect(await says({ id: 2, ...ben, content: 'Hello', createdAt: at(2) })).toBe('Ben: Hello')
  // The same id with other content is an edit, not a new message, and stays silent.
  expect(await says({ id: 2, ...ben, content: 'Bye', createdAt: at(2) })).toBe('')
  const content = JSON.stringify({ event: 'call_missed', actor_id: 'ben', params: {} })
  expect(await says({ id: 3, ...ben, type: 'system', content, createdAt: at(3) })).toBe('Missed call')
  const unsent = { id: tempMessageIdBase + 1, content: 'On my way', status: 'failed', createdAt: at(4) }
  expect(await says(unsent)).toBe('Could not send message: On my way')
})
