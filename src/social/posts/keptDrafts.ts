// What is being written, by place. It stays there whatever else is opened, and the end of the page keeps it for this window
// alone: what stood in two could be sent twice.
import { reactive } from 'vue'
import { readWindow, writeWindow } from '@/core/localStore'
import { getSessionUserId, holdSession } from '@/core/session/generation'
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

export function createKeptDrafts<Draft extends object>({ storageKey, blank, isWritten, ended }: Kind<Draft>) {
  const drafts = new Map<string, Draft>()
  onUserDataReset(() => drafts.clear())
  /** What was sent and has no answer yet */
  const unanswered = new Set<{ from: Draft; writeAgain: (draft: Draft) => void }>()
  let isBack = false

  function bringBack(): void {
    isBack = true
    const kept = readWindow(storageKey) as Kept<Draft> | null
    if (kept?.userId === getSessionUserId())
      for (const [place, draft] of kept.written) drafts.set(place, reactive({ ...draft, ...ended }) as Draft)
    keep()
  }

  /** A page that is out of sight may end without another word, or come back as it was: so the drafts themselves stay. */
  function keep(mayEnd = document.hidden): void {
    const userId = getSessionUserId()
    if (!isBack || !userId) return // nobody has asked for those of the last time yet, or who wrote them has left
    const written = [...(mayEnd ? drafts : [])]
      .map(([place, draft]): [string, Draft] => [place, withUnanswered(draft)])
      .filter(([, draft]) => isWritten(draft))
    writeWindow(storageKey, written.length ? ({ userId, written } satisfies Kept<Draft>) : null)
  }
  addEventListener('pagehide', () => keep(true))
  for (const event of ['pageshow', 'visibilitychange']) addEventListener(event, () => keep())

  function withUnanswered(draft: Draft): Draft {
    const copy = { ...draft }
    // Each comes before what stands there: the last one first.
    for (const { from, writeAgain } of [...unanswered].reverse()) if (from === draft) writeAgain(copy)
    return copy
  }

  function draftFor(place: string): Draft {
    if (!isBack) bringBack()
    const draft = drafts.get(place) ?? (reactive(blank()) as Draft)
    drafts.set(place, draft)
    return draft
  }

  /** What is refused is in its draft again, and so is what has no answer when the page ends. */
  async function keptUntilAnswered(
    from: Draft,
    answer: unknown,
    writeAgain: (draft: Draft) => void,
  ): Promise<void> {
    const holds = holdSession()
    const sent = { from, writeAgain }
    unanswered.add(sent)
    try {
      await answer
    } catch (error) {
      if (holds()) writeAgain(from)
      throw error
    } finally {
      unanswered.delete(sent)
      keep()
    }
  }

  return { draftFor, keptUntilAnswered }
}
