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
  // Also once it is there, and with each new width: a phone may be turned. Who writes at the end goes on seeing it.
  watch(
    field,
    (element, _before, onCleanup) => {
      if (!element) return
      let width = 0
      const observer = new ResizeObserver(() => {
        if (element.clientWidth !== width) {
          width = element.clientWidth
          if (text.value) resize() // an empty one has the height it starts with
        }
        if (element.selectionEnd === element.value.length) element.scrollTop = element.scrollHeight
      })
      observer.observe(element)
      onCleanup(() => observer.disconnect())
    },
    { flush: 'post' },
  )
}
