import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { t } from '@/core/i18n'
import { carriesFiles } from '@/core/strayFiles'
import { toast } from '@/core/ui/toast'

/** A folder looks like a file, but sending it would never end. */
function filesOf({ items }: DataTransfer): File[] {
  const held = [...items].filter(({ kind }) => kind === 'file')
  const files = held.flatMap((item) => (item.webkitGetAsEntry()?.isDirectory ? [] : (item.getAsFile() ?? [])))
  if (files.length < held.length) toast(t('messenger.conversation.composer.fileReadFailed'))
  return files
}

/** Takes what is pasted, if it is files. Cells of a table come as rich text, too, and as a picture of them. */
export function takePastedFiles(event: ClipboardEvent, take: (files: File[]) => void): void {
  const { clipboardData: pasted } = event
  const isRichText = ['text/plain', 'text/html'].every((type) => pasted?.getData(type))
  if (!pasted?.files.length || isRichText) return
  event.preventDefault()
  take(filesOf(pasted))
}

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
