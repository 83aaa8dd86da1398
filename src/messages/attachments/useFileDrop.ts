import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { carriesFiles } from '@/core/strayFiles'
import { filesOf } from './transferredFiles'

/** Takes files that are dropped on an element, and on nothing in it that takes them. Answers whether some are held over it. */
export function useFileDrop(
  target: Readonly<Ref<HTMLElement | null>>,
  take: (files: File[]) => void,
): Readonly<Ref<boolean>> {
  const isOver = ref(false)
  /** Below the pointer. The next element is entered before this one is left; one that is removed is never left. */
  let entered: EventTarget | null = null
  let listening = new AbortController()
  watch(
    target,
    (element) => {
      listening.abort()
      listening = new AbortController()
      isOver.value = false
      const on = (type: 'dragenter' | 'dragover' | 'dragleave' | 'drop', run: (event: DragEvent) => void) =>
        element?.addEventListener(type, (event) => carriesFiles(event) && run(event), listening)
      // Both must be taken, or nothing may be dropped here.
      on('dragover', (event) => event.preventDefault())
      on('dragenter', (event) => {
        event.preventDefault()
        entered = event.target
        isOver.value = true
      })
      on('dragleave', ({ target }) => (isOver.value &&= target !== entered))
      on('drop', (event) => {
        isOver.value = false
        if (event.defaultPrevented) return
        event.preventDefault()
        take(filesOf(event.dataTransfer!))
      })
    },
    { immediate: true },
  )
  onScopeDispose(() => listening.abort())
  return readonly(isOver)
}
