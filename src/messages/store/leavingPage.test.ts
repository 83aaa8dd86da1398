import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { beginUserSession } from '@/core/session/generation'
import { sampleAttachment, sampleMessage } from '@/data/sampleRecords'
import { tempMessageIdBase } from '@/data/types'
import { keepUnsentBeyondPage, takeKeptMessages } from './leavingPage'
import { addLocalCopy, receive } from './state'

keepUnsentBeyondPage()
beforeEach(() => setActivePinia(createPinia()))

it('hands what was not sent to the next page of the same user, once', () => {
  beginUserSession('anna')
  const unsent = (number: number, changes: object) => {
    const copy = sampleMessage({
      id: tempMessageIdBase + number,
      senderId: 'anna',
      status: 'sending',
      ...changes,
    })
    addLocalCopy(copy)
    return copy
  }
  receive(1, [sampleMessage({ id: 1, content: 'sent' })])
  const text = unsent(1, { content: 'text', clientMessageId: 'its own' })
  unsent(2, { type: 'image', attachments: [sampleAttachment({ mediaId: '' })] })
  dispatchEvent(new Event('pagehide'))
  expect(takeKeptMessages()).toEqual([{ ...text, status: 'failed' }])
  expect(takeKeptMessages()).toEqual([])

  dispatchEvent(new Event('pagehide'))
  beginUserSession('ben')
  expect(takeKeptMessages()).toEqual([])
})
