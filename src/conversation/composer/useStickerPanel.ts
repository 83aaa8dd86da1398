import { onScopeDispose, ref, watch } from 'vue'
import { hideKeyboard, keyboardAnimMs, setKeyboardPanelOpen } from '@/core/keyboard/keyboard'
import { useHistoryBackClose } from '@/core/navigation/overlayBack'

const slackMs = 80

/** The sticker panel takes the place of the keyboard and gives it back; nothing else on the screen moves. */
export function useStickerPanel(focusField: () => void) {
  const isOpen = ref(false)
  /** Stays for a moment when the keyboard comes up over it. */
  const isMounted = ref(false)
  let removal: ReturnType<typeof setTimeout> | undefined

  function change(open: boolean, keepUntilKeyboard = false): void {
    if (open === isOpen.value) return
    isOpen.value = open
    setKeyboardPanelOpen(open, { keepUntilKeyboard })
  }
  watch(isOpen, (open) => {
    clearTimeout(removal)
    if (open) isMounted.value = true
    else removal = setTimeout(() => (isMounted.value = false), keyboardAnimMs() + slackMs)
  })
  useHistoryBackClose(isOpen, () => change(false))
  onScopeDispose(() => {
    clearTimeout(removal)
    change(false)
  })

  return {
    isOpen,
    isMounted,
    toggle(): void {
      if (isOpen.value) {
        change(false, true)
        return focusField()
      }
      change(true)
      // Where there is no keyboard to hide, its user can go on typing.
      if (!matchMedia('(hover: hover)').matches) hideKeyboard()
    },
    close: (): void => change(false),
    /** The field has the focus now. */
    giveWay: (): void => change(false, true),
  }
}
