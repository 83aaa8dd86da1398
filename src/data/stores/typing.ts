// Who is writing where. Nobody says for sure when somebody stops, so every notice runs out by itself.
import { defineStore } from 'pinia'
import { shallowReactive } from 'vue'

const expiryMs = 2500
/** A shorter one would only flicker. */
const minimumMs = 250

interface Typist {
  /**
   * Time of the first notice on the clock of `performance.now`; later notices do not move it, so
   * the minimum counts from when the name appeared.
   */
  since: number
  timer: ReturnType<typeof setTimeout> | undefined
}

export const useTypingStore = defineStore('messenger.typing', () => {
  // Only the outer map is reactive. An inner map is replaced when somebody comes or goes, while a
  // new timer is written into the `Typist` in place and redraws nothing. A chat without typists
  // has no key, which `isTypingInConversation` relies on.
  const byConversation = shallowReactive(new Map<number, ReadonlyMap<string, Typist>>())
  const typistsIn = (conversationId: number) =>
    byConversation.get(conversationId) ?? new Map<string, Typist>()

  function hide(conversationId: number, userId: string): void {
    const others = new Map(typistsIn(conversationId))
    others.delete(userId)
    if (others.size) byConversation.set(conversationId, others)
    else byConversation.delete(conversationId)
  }

  function setTyping(conversationId: number, userId: string): void {
    if (!(conversationId > 0) || !userId) return
    const typists = typistsIn(conversationId)
    let typist = typists.get(userId)
    if (!typist) {
      typist = { since: performance.now(), timer: undefined }
      byConversation.set(conversationId, new Map(typists).set(userId, typist))
    }
    hideIn(expiryMs, conversationId, userId, typist)
  }

  function hideIn(ms: number, conversationId: number, userId: string, typist: Typist): void {
    // Each typist has one timer at most; an earlier one left running would hide the name too soon.
    clearTimeout(typist.timer)
    typist.timer = setTimeout(hide, ms, conversationId, userId)
  }

  function removeTyping(conversationId: number, userId: string): void {
    const typist = typistsIn(conversationId).get(userId)
    if (!typist) return
    // Removed 100 ms after the first notice, a name stays for 0 + 250 - 100 = 150 ms more. From
    // 250 ms on it goes at once.
    const rest = typist.since + minimumMs - performance.now()
    if (rest > 0) return hideIn(rest, conversationId, userId, typist)
    clearTimeout(typist.timer)
    hide(conversationId, userId)
  }

  function clearConversation(conversationId: number): void {
    // A timer left behind would still call `hide` with these ids and could take away somebody who
    // has begun anew.
    for (const { timer } of typistsIn(conversationId).values()) clearTimeout(timer)
    byConversation.delete(conversationId)
  }

  return {
    setTyping,
    removeTyping,
    isTypingInConversation: (conversationId: number): boolean => byConversation.has(conversationId),
    typingUserIds: (conversationId: number): string[] => [...typistsIn(conversationId).keys()],
    clearConversation,
    // The keys are copied first, as each call deletes one from the map.
    clear: (): void => [...byConversation.keys()].forEach(clearConversation),
  }
})
