// Dragging along the wave of a voice note. Touches there belong to it alone, not to the row or to the panel behind.
import { onScopeDispose, shallowRef } from 'vue'

interface Scrub {
  begin?: () => void
  preview?: (ratio: number) => void
  commit: (ratio: number) => void
  cancel?: () => void
}

export function useScrub({ begin, preview, commit, cancel }: Scrub) {
  /** Where the finger is, from 0 to 1; nothing while there is none */
  const ratio = shallowRef<number | null>(null)
  let pointer: number | null = null

  function follow({ clientX, currentTarget }: PointerEvent): void {
    const { left, width } = (currentTarget as HTMLElement).getBoundingClientRect()
    ratio.value = width ? Math.min(1, Math.max(0, (clientX - left) / width)) : 0
    preview?.(ratio.value)
  }

  function end(event: PointerEvent, finish: (ratio: number) => void): void {
    if (event.pointerId !== pointer) return
    const last = ratio.value
    pointer = ratio.value = null
    if (last !== null) finish(last)
  }

  /** The player would wait for the finger for ever. */
  onScopeDispose(() => pointer !== null && cancel?.())

  return {
    ratio,
    on: {
      pointerdown(event: PointerEvent): void {
        if (event.button !== 0 || pointer !== null) return
        event.preventDefault()
        pointer = event.pointerId
        const target = event.currentTarget as HTMLElement
        target.setPointerCapture(pointer)
        begin?.()
        follow(event)
      },
      pointermove: (event: PointerEvent): void => void (event.pointerId === pointer && follow(event)),
      pointerup: (event: PointerEvent): void => end(event, commit),
      pointercancel: (event: PointerEvent): void => end(event, () => cancel?.()),
      click: (event: Event): void => event.stopPropagation(),
      touchstart: (event: Event): void => event.stopPropagation(),
      touchmove: (event: Event): void => event.stopPropagation(),
    },
  }
}
