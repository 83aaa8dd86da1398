import { createFocusTrap } from 'focus-trap'
import { onBeforeUnmount, watch } from 'vue'
import { rememberFocus } from './focusReturn'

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
  let release = (): void => {}

  watch(
    target,
    (element) => {
      release()
      release = element ? trapFocus(element) : () => {}
    },
    { flush: 'post', immediate: true },
  )
  onBeforeUnmount(() => release())

  function trapFocus(element: HTMLElement): () => void {
    const giveBack = rememberFocus(element)
    let resumed = false
    const trap = createFocusTrap(element, {
      // When an overlay above this one closes, the focus goes back to what opened it, not to the start.
      onUnpause: () => void (resumed = true),
      initialFocus: () => !resumed && (initialFocus?.() ?? element),
      fallbackFocus: element,
      preventScroll: true,
      delayInitialFocus: false, // a key pressed meanwhile would reach what lies below
      allowOutsideClick: true,
      escapeDeactivates: (event) => {
        event.preventDefault() // what lies below has no part in it
        onEscape()
        return false
      },
      returnFocusOnDeactivate: false, // it would come too late for a dialog that takes the place of a menu
    })
    trap.activate()
    return () => {
      trap.deactivate()
      const { activeElement, body } = document
      // What the element was closed for may have taken the focus meanwhile.
      const isFree = activeElement === body || element.contains(activeElement)
      // While it fades away, keys would still press its buttons.
      if (isFree && !giveBack() && activeElement instanceof HTMLElement) activeElement.blur()
    }
  }
}
