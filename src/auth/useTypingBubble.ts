// A text that appears as if somebody were typing it, with reaction pictures in between.
import { onScopeDispose, readonly, shallowRef } from 'vue'
import { hasReactionAsset } from '@/core/ui/reactions/reactionKeys'

export type Segment = { type: 'text'; value: string } | { type: 'emoji'; key: string }

const emojiMs = 60
/**
 * From 35 up to just under 65 ms, drawn anew for each letter.
 */
const letterMs = () => 35 + Math.random() * 30

/** ":eyes:" becomes a picture; a name without one stays in the text. */
export function tokenize(text: string): Segment[] {
  const segments: Segment[] = []
  // The capturing group keeps the names in the result: "a :eyes: b" gives "a ", ":eyes:" and " b".
  for (const piece of text.split(/(:[a-z][\w-]*:)/i)) {
    const key = /^:.+:$/.test(piece) ? piece.slice(1, -1).toLowerCase() : ''
    const last = segments.at(-1)
    if (key && hasReactionAsset(key)) segments.push({ type: 'emoji', key })
    else if (last?.type === 'text') last.value += piece
    else if (piece) segments.push({ type: 'text', value: piece })
  }
  return segments
}

export function useTypingBubble() {
  const segments = shallowRef<readonly Segment[]>([])
  const isTyping = shallowRef(false)
  let frame = 0

  function clear(): void {
    cancelAnimationFrame(frame)
    segments.value = []
    isTyping.value = false
  }
  // The second argument keeps Vue from warning when this is used outside a scope.
  onScopeDispose(clear, true)

  function startTyping(text: string): void {
    clear()
    const all = tokenize(text)
    let index = 0 // of the segment that is being typed
    let letters = 0 // of it on show
    let dueAt: number | undefined

    function reveal(now: number): void {
      // The clock starts with the first frame's timestamp, so the first letter is due at once.
      dueAt ??= now
      // One frame may reveal several letters. Delays are added to dueAt and not to now, so a late
      // frame catches up instead of slowing the text down.
      while (index < all.length && now >= dueAt) {
        const segment = all[index]!
        if (segment.type === 'text' && letters < segment.value.length) {
          letters += 1
          dueAt += letterMs()
        } else {
          // A picture shows as soon as it is reached, and what follows waits 60 ms.
          if (segment.type === 'emoji') dueAt += emojiMs
          index += 1
          letters = 0
        }
      }
      const current = all[index]
      const typed: Segment[] =
        current?.type === 'text' && letters ? [{ type: 'text', value: current.value.slice(0, letters) }] : []
      // A shallowRef notices only a new array, so each frame builds one: finished segments whole,
      // the current one cut to its letters.
      segments.value = [...all.slice(0, index), ...typed]
      isTyping.value = index < all.length
      if (isTyping.value) frame = requestAnimationFrame(reveal)
    }

    isTyping.value = all.length > 0
    if (isTyping.value) frame = requestAnimationFrame(reveal)
  }

  return { segments: readonly(segments), isTyping: readonly(isTyping), startTyping, clear }
}
