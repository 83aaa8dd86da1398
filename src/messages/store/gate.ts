// An answer that is on its way may be older than what comes in by event meanwhile. Gates tell the events to wait for it.
import { holdSession } from '@/core/session/generation'

function createGates() {
  const shut = new Map<number, Set<Promise<void>>>()
  return {
    /** Answers how to open the gate again. */
    shut(conversationId: number): () => void {
      let open = () => {}
      const gate = new Promise<void>((resolve) => (open = resolve))
      const gates = shut.get(conversationId) ?? new Set()
      shut.set(conversationId, gates.add(gate))
      void gate.then(() => gates.delete(gate))
      return open
    },
    isShut: (conversationId: number): boolean => Boolean(shut.get(conversationId)?.size),
    async opened(conversationId: number): Promise<void> {
      for (let gates = shut.get(conversationId); gates?.size;) await Promise.all(gates)
    },
  }
}

/** Shut while the newest messages are read: a new one would fall between what was read and what is shown. */
export const newestGates = createGates()
/** Shut while any messages are read */
export const pageGates = createGates()

/** Loads that were announced and have not begun */
const announced = new Map<number, () => void>()
const announcementMs = 10_000

/** For whoever is about to call `loadThread`: new messages wait from now on, though not for ever. */
export function beginThreadLoad(conversationId: number): void {
  if (announced.has(conversationId)) return
  const open = newestGates.shut(conversationId)
  announced.set(conversationId, open)
  setTimeout(() => endAnnouncement(conversationId, open), announcementMs)
}

export function endAnnouncement(conversationId: number, open = announced.get(conversationId)): void {
  open?.()
  if (announced.get(conversationId) === open) announced.delete(conversationId)
}

/**
 * Applies what an event says, to the list and to the cache. An answer that was on its way at that moment may not know of it,
 * so it is applied again to what that brings.
 */
export async function applyEvent(conversationId: number, apply: () => void): Promise<void> {
  apply()
  if (!newestGates.isShut(conversationId) && !pageGates.isShut(conversationId)) return
  const holds = holdSession()
  await newestGates.opened(conversationId)
  await pageGates.opened(conversationId)
  if (holds()) apply()
}
