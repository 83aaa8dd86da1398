/*
 * Plays a page that goes away and one that comes next, within one module: `pagehide` writes down
 * the unsent messages, `takeKeptMessages` reads them as the next page would, and `pageshow` takes
 * them back. Both tests share the listeners, and with them one storage key, while user data is
 * reset before each.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { beginUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { sampleAttachment, sampleMessage } from '@/data/sampleRecords'
import { tempMessageIdBase } from '@/data/types'
import { keepUnsentBeyondPage, takeKeptMessages } from './leavingPage'
import { addLocalCopy, receive } from './state'

keepUnsentBeyondPage()
beforeEach(async () => {
  setActivePinia(createPinia())
  await resetUserData()
})

/** Of a page that it keeps, though it may drop it all the same */
const browserSays = (step: 'pagehide' | 'pageshow') =>
  dispatchEvent(Object.assign(new Event(step), { persisted: true }))

/**
 * Ids from `tempMessageIdBase` on mark a copy that the service has not accepted yet.
 */
function write(number: number, changes: object = {}) {
  const copy = sampleMessage({
    id: tempMessageIdBase + number,
    clientMessageId: `anna's ${number}`,
    senderId: 'anna',
    status: 'sending',
    ...changes,
  })
  addLocalCopy(copy)
  return copy
}

it('hands what was not sent to the next page of the same user, once', () => {
  beginUserSession('anna')
  receive(1, [sampleMessage({ id: 1, content: 'sent' })])
  const text = write(1)
  write(2, { type: 'image', attachments: [sampleAttachment({ mediaId: '' })] })
  browserSays('pagehide')
  expect(takeKeptMessages()).toEqual([{ ...text, status: 'failed' }])
  expect(takeKeptMessages()).toEqual([])

  // The unsent text is still in the list, so it is written down a second time. Ben gets nothing,
  // as its sender is anna.
  browserSays('pagehide')
  beginUserSession('ben')
  expect(takeKeptMessages()).toEqual([])
})

it('keeps what another page left, but nothing of one that comes back as it was', () => {
  beginUserSession('anna')
  const copy = write(1, { status: 'failed' })
  // An entry under the same prefix but another key, as a second page would leave it. `pageshow`
  // removes only the key of its own page.
  localStorage.setItem('parlivo-unsent-v1/other', JSON.stringify([{ ...copy, content: 'other' }]))
  browserSays('pagehide')
  browserSays('pageshow')
  expect(takeKeptMessages()).toMatchObject([{ content: 'other' }])
})
