// What somebody finds again who comes back to a page: where they were in its list, and what they were looking for.
import { onScopeDispose } from 'vue'
import { holdSession } from '../session/generation'
import { onUserDataReset } from '../userDataReset'

const left = new Map<string, unknown>()
onUserDataReset(() => left.clear())

/** Answers what `read` said when the page was left, if Back has led to it again. Whoever taps its tab begins anew. */
export function useReturning<T>(name: string, read: () => T): T | undefined {
  const holds = holdSession()
  onScopeDispose(() => holds() && left.set(name, read()))
  // A page that was just asked for has none after it.
  return history.state?.forward ? (left.get(name) as T | undefined) : undefined
}
