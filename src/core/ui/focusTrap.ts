import { createFocusTrap, type FocusTrap } from 'focus-trap'
import { onBeforeUnmount, watch } from 'vue'

interface Options {
  /** Where the focus goes first; the element itself by default. */
  initialFocus?: () => HTMLElement | null | undefined
  onEscape: () => void
}

/** Keeps the focus inside an element for as long as the getter answers one, then gives it back. */
export function useFocusTrap(
  target: () => HTMLElement | null | undefined,
  { initialFocus, onEscape }: Options,
): void {
  let trap: FocusTrap | undefined

  function release() {
    trap?.deactivate()
    trap = undefined
  }

  watch(
    target,
    (element) => {
      release()
      if (!element) return
      let resumed = false
      trap = createFocusTrap(element, {
        // When an overlay above this one closes, the focus goes back to what opened it, not to the start.
        onUnpause: () => void (resumed = true),
        initialFocus: () => !resumed && (initialFocus?.() ?? element),
        fallbackFocus: element,
        preventScroll: true,
        allowOutsideClick: true,
        escapeDeactivates: () => {
          onEscape()
          return false
        },
        // What the element was closed for may have taken the focus meanwhile.
        setReturnFocus: (opener) =>
          element.contains(document.activeElement) || document.activeElement === document.body
            ? opener
            : false,
      })
      trap.activate()
    },
    { flush: 'post', immediate: true },
  )
  onBeforeUnmount(release)
}
