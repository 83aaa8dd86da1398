import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { carriesFiles } from '@/core/strayFiles'

/** Takes files that are dropped on an element, and on nothing in it that takes them. Answers whether some are held over it. */
export function useFileDrop(
  target: Readonly<Ref<HTMLElement | null>>,
  take: (files: FileList) => void,
): Readonly<Ref<boolean>> {
  const isOver = ref(false)
  /** Each element below the pointer reports its own coming and going. */
  let depth = 0
  const setDepth = (next: number) => {
    depth = next
    isOver.value = depth > 0
  }

  let listening = new AbortController()
  watch(
    target,
    (element) => {
      listening.abort()
      listening = new AbortController()
      const on = (type: 'dragenter' | 'dragover' | 'dragleave' | 'drop', run: (event: DragEvent) => void) =>
        element?.addEventListener(type, (event) => carriesFiles(event) && run(event), listening)
      on('dragenter', () => setDepth(depth + 1))
      on('dragleave', () => setDepth(depth - 1))
      on('dragover', (event) => event.preventDefault()) // otherwise nothing may be dropped here
      on('drop', (event) => {
        setDepth(0)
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
