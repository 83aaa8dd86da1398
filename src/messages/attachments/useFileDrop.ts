import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { carriesFiles } from '@/core/strayFiles'

/** Takes files that are dropped on an element, and on nothing in it that takes them. Answers whether some are held over it. */
export function useFileDrop(
  target: Readonly<Ref<HTMLElement | null>>,
  take: (files: FileList) => void,
): Readonly<Ref<boolean>> {
  const isOver = ref(false)
  let listening = new AbortController()
  watch(
    target,
    (element) => {
      listening.abort()
      listening = new AbortController()
      isOver.value = false
      const on = (type: 'dragenter' | 'dragover' | 'dragleave' | 'drop', run: (event: DragEvent) => void) =>
        element?.addEventListener(type, (event) => carriesFiles(event) && run(event), listening)
      const hold = (event: DragEvent) => {
        event.preventDefault() // otherwise nothing may be dropped here
        isOver.value = true
      }
      on('dragenter', hold)
      on('dragover', hold)
      // Each element below the pointer reports that it was left, but for those that have gone meanwhile.
      on('dragleave', ({ relatedTarget }) => {
        isOver.value = relatedTarget instanceof Node && element!.contains(relatedTarget)
      })
      on('drop', (event) => {
        isOver.value = false
        if (event.defaultPrevented) return
        event.preventDefault()
        take(event.dataTransfer!.files)
      })
    },
    { immediate: true },
  )
  onScopeDispose(() => listening.abort())
  return readonly(isOver)
}
