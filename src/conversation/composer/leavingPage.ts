// What was written and not sent must not go with the page. As a rule the local database has it; this is for pages that
// have none, such as a second tab.
import { hasOpenCache } from '@/data/database'
import { hasUnsavedMedia } from '@/messages/repository/mediaSend'
import { unsentTexts } from '@/messages/store/state'
import { useComposerStore } from './composerStore'

export function keepUnsentBeyondPage(): void {
  addEventListener('beforeunload', (event) => {
    if (hasUnsavedMedia()) event.preventDefault() // the browser asks whether to leave
  })
  addEventListener('pagehide', ({ persisted }) => {
    if (persisted || hasOpenCache()) return
    const composer = useComposerStore()
    for (const { conversationId, content } of unsentTexts())
      composer.returnToDraft(conversationId, content ?? '')
  })
}
