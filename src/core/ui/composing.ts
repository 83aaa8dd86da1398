// Most phone keyboards compose each word and hand it over at its end, as input methods do with whole sentences.
import { watch, type Ref } from 'vue'

/** An input method takes this key for itself. Phone keyboards leave Enter to the page, also in the middle of a word. */
export const isForInputMethod = ({ keyCode }: KeyboardEvent): boolean => keyCode === 229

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
