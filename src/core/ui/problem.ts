import { onScopeDispose, ref, watch, type WatchSource } from 'vue'
import { holdSession } from '../session/generation'
import { toast } from './toast'

/** For a place that its user has left. Nobody expects it there: it takes longer to read. */
export const tellElsewhere = (what: string, text: string): void =>
  toast([what, text].filter(Boolean).join('\u00a0· '), 4000)

/**
 * Why something did not work, said where it was begun. Where that is closed by then, or shows something else, a notice
 * says it; after a sign-out nothing does.
 *
 *   const { problem, begin } = useProblem(() => open)
 *   const fail = begin(t('…title')) // takes away what the last try said
 *   … catch { fail(t('…')) }
 *
 * `place` changes when its user leaves it, and is falsy while it is closed; a page goes as a whole. `what` stands before
 * words that say little away from it.
 */
export function useProblem(place: WatchSource = () => null) {
  const problem = ref('')
  let visit = Symbol()
  const leave = (): unknown => (visit = Symbol())
  watch(
    place,
    (next) => {
      leave()
      if (next) problem.value = '' // what closes would jump as it fades
    },
    { flush: 'sync' },
  )
  onScopeDispose(leave)

  function begin(what = ''): (text: string) => void {
    const [begunIn, holds] = [visit, holdSession()]
    problem.value = ''
    return (text) => {
      if (visit === begunIn) problem.value = text
      else if (holds()) tellElsewhere(what, text)
    }
  }
  return { problem, begin }
}
