// Which user the running work belongs to. Every sign-out and every change of user moves the generation on, so that
// an answer to something the previous user started can be told apart and dropped.

export class StaleSessionError extends Error {
  override readonly name = 'StaleSessionError'
  readonly stale = true
  constructor(message = 'session changed while the request was in flight') {
    super(message)
  }
}

let generation = 0
let boundUserId: string | null = null
let hasServed = false

export const getSessionGeneration = (): number => generation
export const getSessionUserId = (): string | null => boundUserId
export const isStaleGeneration = (value: number): boolean => value !== generation
/** A user has left this page. What it remembers of them ends only with the page itself: the next one needs another. */
export const isPageUsed = (): boolean => hasServed
export const markPageUsed = (): void => void (hasServed = true)

export function beginUserSession(userId: string): number {
  if (boundUserId !== null && boundUserId !== userId) generation += 1
  boundUserId = userId
  return generation
}

export function endUserSession(): number {
  hasServed ||= boundUserId !== null
  generation += 1
  boundUserId = null
  return generation
}

/**
 * For a page whose user has been signed out, or replaced, in another window. From here on it holds no session, and its
 * requests fail: they would go out with the tokens of somebody else.
 */
export function endPage(): void {
  generation = NaN // equals nothing, not even itself
  boundUserId = null
}
export const isPageOver = (): boolean => Number.isNaN(generation)

/**
 * Remembers the session of this moment. Ask the result after every `await` before writing anything:
 * it answers false once somebody signed out or another user took over.
 */
export function holdSession(): () => boolean {
  const held = generation
  return () => held === generation
}

export async function runInSession<T>(operation: () => Promise<T>): Promise<T> {
  const holds = holdSession()
  const result = await operation()
  if (!holds()) throw new StaleSessionError()
  return result
}
