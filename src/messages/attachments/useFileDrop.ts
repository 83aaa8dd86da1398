import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue'

const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes('Files') ?? false

/** Takes files that are dropped on an element. Answers whether some are held over it. */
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
        event.preventDefault() // the browser would open the file in place of the app
        setDepth(0)
        take(event.dataTransfer!.files)
      })
    },
    { immediate: true },
  )
  onScopeDispose(() => listening.abort())
  return readonly(isOver)
}
