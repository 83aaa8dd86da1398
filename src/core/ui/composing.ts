// Most phone keyboards compose each word and hand it over at its end, as input methods do with whole sentences.
import { watch, type Ref } from 'vue'

/**
 * Keeps from the page what an input method takes for itself, such as the Enter that chooses a sign. Phone keyboards leave
 * Enter to the page, also in the middle of a word. A browser that fills in a password tells of presses without a key.
 */
export function leaveKeysToInputMethods(): void {
  const keep = (event: KeyboardEvent) =>
    (event.keyCode === 229 || !('key' in event)) && event.stopImmediatePropagation()
  addEventListener('keydown', keep, { capture: true })
}

/** For a field that is emptied when its text is sent. Answers what ends the word in it: it would be written there again. */
export function useWordEnd(field: Readonly<Ref<HTMLElement | null>>): () => void {
  let isComposing = false
  watch(
    field,
    (element) => {
      element?.addEventListener('compositionstart', () => (isComposing = true))
      element?.addEventListener('compositionend', () => (isComposing = false))
    },
    { flush: 'post' },
  )
  return () => {
    if (!isComposing) return
    field.value?.blur()
    field.value?.focus() // or a phone's keyboard would close
  }
}
