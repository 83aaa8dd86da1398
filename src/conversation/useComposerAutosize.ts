import { onMounted, ref, watch, type Ref } from 'vue'

const minHeight = 44
const maxHeight = 104

/** Makes the field as high as its text, within bounds. Answers the height in px. */
export function useComposerAutosize(
  field: Readonly<Ref<HTMLTextAreaElement | null>>,
  text: Readonly<Ref<string>>,
): Readonly<Ref<number>> {
  const height = ref(minHeight)

  function resize(): void {
    const { value: element } = field
    if (!element) return
    element.style.height = 'auto' // a field never says that it could be lower
    height.value = Math.min(maxHeight, Math.max(minHeight, element.scrollHeight))
    element.style.height = `${height.value}px`
  }

  watch(text, resize, { flush: 'post' })
  // An empty field has the height it starts with, and measuring would lay out the whole page.
  onMounted(() => text.value && resize())
  return height
}
