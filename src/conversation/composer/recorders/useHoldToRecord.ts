// The button that records while it is held: letting go sends, sliding left drops, sliding up goes on without the finger.
import { computed, onScopeDispose, ref } from 'vue'
import { triggerHaptic } from '@/core/haptics'

const holdMs = 160
const slidePx = 52
const tap = { ms: 220, px: 14 }

interface Recorder {
  isDisabled: () => boolean
  /** The finger stays: it is no tap. */
  start: () => void
  /** The finger has let go of a recording that it held. */
  finish: (send: boolean) => void
  quickTap: (press: Event) => void
}

export function useHoldToRecord({ isDisabled, start, finish, quickTap }: Recorder) {
  const up = ref(0)
  const left = ref(0)
  const isPressed = ref(false)
  const isLocked = ref(false)
  const isCancelArmed = computed(() => isPressed.value && !isLocked.value && left.value >= slidePx)
  let listeners: AbortController | undefined
  let hold: ReturnType<typeof setTimeout> | undefined
  let hasStarted = false

  /** The finger no longer matters. */
  function letGo(): void {
    listeners?.abort()
    clearTimeout(hold)
    isPressed.value = false
    up.value = left.value = 0
  }
  onScopeDispose(letGo)

  /** The finger is gone, and nobody has decided what becomes of the recording. */
  function goOnWithoutFinger(): void {
    letGo()
    isLocked.value = true
  }

  function lock(): void {
    if (isLocked.value) return
    isLocked.value = true
    triggerHaptic('light')
  }

  function press(event: PointerEvent): void {
    if (isDisabled() || isLocked.value || isPressed.value || event.button !== 0) return
    const { pointerId, pointerType, pressure, clientX, clientY, timeStamp } = event
    if (pointerType === 'mouse' && !pressure) return // a screen reader's, which can't hold; its click follows
    event.preventDefault()
    listeners = new AbortController()
    isPressed.value = true
    hasStarted = false
    hold = setTimeout(() => {
      hasStarted = true
      start()
    }, holdMs)

    const follow = (
      type: 'pointermove' | 'pointerup' | 'pointercancel',
      handle: (event: PointerEvent) => void,
    ) =>
      addEventListener(type, (next) => next.pointerId === pointerId && handle(next), {
        capture: true,
        signal: listeners!.signal,
      })
    follow('pointermove', (next) => {
      next.preventDefault()
      up.value = Math.max(0, clientY - next.clientY)
      left.value = Math.max(0, clientX - next.clientX)
      if (hasStarted && up.value >= slidePx) lock()
    })
    follow('pointerup', (next) => {
      const drops = isCancelArmed.value
      const moved = Math.max(Math.abs(next.clientX - clientX), Math.abs(next.clientY - clientY))
      letGo()
      if (hasStarted && !isLocked.value) finish(!drops)
      else if (!hasStarted && next.timeStamp - timeStamp <= tap.ms && moved <= tap.px) quickTap(event)
    })
    // The phone took the finger away, for a question or a gesture of its own. Nobody decided to send.
    follow('pointercancel', () => (hasStarted ? goOnWithoutFinger() : letGo()))
  }

  /** For whoever has no finger that could stay. */
  function startWithoutFinger(): void {
    if (isDisabled() || isLocked.value || isPressed.value) return
    goOnWithoutFinger()
    start()
  }

  return {
    press,
    startWithoutFinger,
    goOnWithoutFinger,
    isPressed,
    isLocked,
    isCancelArmed,
    /** 0 to 1 */
    lockProgress: computed(() => (isLocked.value ? 1 : Math.min(1, up.value / slidePx))),
    /** The button follows the finger a little way. */
    pull: computed(() =>
      isPressed.value && !isLocked.value
        ? { translate: `${-Math.min(56, left.value)}px ${-Math.min(48, up.value)}px` }
        : undefined,
    ),
    reset(): void {
      letGo()
      isLocked.value = false
    },
  }
}
