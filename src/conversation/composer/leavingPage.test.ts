/*
 * Hides the page while two texts are still unsent and expects them in the composer's draft, ahead
 * of what was being typed there. No local database is opened here, so the draft is the one place
 * left to keep them.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { sampleMessage } from '@/data/sampleRecords'
import { tempMessageIdBase } from '@/data/types'
import { addLocalCopy, receive } from '@/messages/store/state'
import { useComposerStore } from './composerStore'
import { keepUnsentBeyondPage } from './leavingPage'

it('gives unsent texts back to the draft when nothing else keeps them', () => {
  setActivePinia(createPinia())
  keepUnsentBeyondPage()
  receive(1, [sampleMessage({ id: 1, conversationId: 1, content: 'sent' })])
  for (const [index, content] of ['one', 'two'].entries())
    addLocalCopy(
      sampleMessage({
        ...{ id: tempMessageIdBase + index, conversationId: 1, content, status: 'failed' },
        createdAt: new Date(Date.UTC(2030, 0, 1 + index)).toISOString(),
      }),
    )
  const composer = useComposerStore()
  composer.setDraft(1, 'three')
  // A plain Event has no `persisted`, which the handler takes for a page that is gone for good.
  window.dispatchEvent(new Event('pagehide'))
  expect(composer.getDraft(1)).toBe('one\ntwo\nthree')
})
