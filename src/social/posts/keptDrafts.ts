// What is being written, by place. It stays there whatever else is opened, and a reload keeps it for this window alone:
// what stood in two could be sent twice.
import { reactive } from 'vue'
import { readWindow, writeWindow } from '@/core/localStore'
import { getSessionUserId } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'

interface Kind<Draft> {
  storageKey: string
  blank: () => Draft
  isWritten: (draft: Draft) => boolean
  /** What a reload has ended */
  ended?: Partial<Draft>
}

interface Kept<Draft> {
  userId: string
  written: [place: string, draft: Draft][]
}

/** One for each post and comment that has no answer yet: puts it back into its draft. */
const unanswered = new Set<() => void>()
onUserDataReset(() => unanswered.clear())

/** Should the page go before the answer comes, what was sent is in its draft again after a reload. */
export async function keptUntilAnswered(answer: unknown, writeAgain: () => void): Promise<void> {
  unanswered.add(writeAgain)
  try {
    await answer
  } finally {
    unanswered.delete(writeAgain)
  }
}

export function createKeptDrafts<Draft extends object>({ storageKey, blank, isWritten, ended }: Kind<Draft>) {
  const drafts = new Map<string, Draft>()
  onUserDataReset(() => drafts.clear())
  let isBack = false

  function bringBack(): void {
    isBack = true
    const kept = readWindow(storageKey) as Kept<Draft> | null
    writeWindow(storageKey, null)
    if (kept?.userId !== getSessionUserId()) return
    for (const [place, draft] of kept.written) drafts.set(place, reactive({ ...draft, ...ended }) as Draft)
  }

  addEventListener('pagehide', ({ persisted }) => {
    const userId = getSessionUserId()
    if (!isBack || !userId) return // nobody has asked for those of the last time yet, or who wrote them has left
    // Each comes before what stands there: the last one first.
    for (const writeAgain of persisted ? [] : [...unanswered].reverse()) {
      unanswered.delete(writeAgain)
      writeAgain()
    }
    const written = [...drafts].filter(([, draft]) => isWritten(draft))
    writeWindow(storageKey, written.length ? ({ userId, written } satisfies Kept<Draft>) : null)
  })

  return (place: string): Draft => {
    if (!isBack) bringBack()
    const draft = drafts.get(place) ?? (reactive(blank()) as Draft)
    drafts.set(place, draft)
    return draft
  }
}
