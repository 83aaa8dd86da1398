import { watch, type Ref } from 'vue'

/** Makes the field as high as its text, within the bounds that its styles give. */
export function useComposerAutosize(
  field: Readonly<Ref<HTMLTextAreaElement | null>>,
  text: Readonly<Ref<string>>,
): void {
  function resize(): void {
    const { value: element } = field
    if (!element) return
    element.style.height = 'auto' // a field never says that it could be lower
    element.style.height = `${element.scrollHeight}px`
  }

  watch(text, resize, { flush: 'post' })
  // An empty field has the height it starts with, and measuring would lay out the whole page.
  watch(field, () => text.value && resize(), { flush: 'post' })
}
