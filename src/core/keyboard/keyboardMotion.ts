// Moves the page when the keyboard inset changes: first a translation that keeps pace with the keyboard, then, once,
// the padding. keyboard.css says which style variables do what.
import { onScopeDispose } from 'vue'
import './keyboard.css'

const easing = 'cubic-bezier(0.05, 0.7, 0.1, 1)'
/** A transition that does not end, because nothing on screen moves with the keyboard, is given up after this. */
const settleGraceMs = 150

type Phase = 'before' | 'after'

const phaseCallbacks = new Set<(phase: Phase) => void>()
const announce = (phase: Phase) => phaseCallbacks.forEach((callback) => callback(phase))

/** Around each change of the layout, so that a list can keep its place. Ends with the calling component. */
export function onKeyboardPhase(callback: (phase: Phase) => void): void {
  phaseCallbacks.add(callback)
  onScopeDispose(() => phaseCallbacks.delete(callback))
}

const root = () => document.documentElement

export const setRootVariable = (name: `--kb-${string}`, value: string): void =>
  root().style.setProperty(name, value)

const px = (value: number) => `${value}px`
const layOut = () => void root().offsetHeight

let durationMs = 300

export const keyboardAnimMs = (): number => durationMs

export function setKeyboardAnimMs(ms: number): void {
  durationMs = Math.min(700, Math.max(120, Math.round(ms)))
  setRootVariable('--kb-anim', `${durationMs}ms ${easing}`)
}

let stopWaiting = () => {}

/** Moves everything from one inset to another along with the keyboard. `settled` runs when it has arrived. */
export function moveInset(from: number, to: number, hiding: boolean, settled: () => void): void {
  const { classList } = root()
  stopWaiting()

  announce('before')
  setRootVariable('--kb-reserve-anim', to > from ? 'var(--kb-anim)' : '0s')
  classList.remove('kb-animating')
  classList.add('kb-shifted')
  setRootVariable('--kb-settled', px(0))
  setRootVariable('--kb-shift', px(-from))
  layOut() // the start of the transition, with the padding already given up
  announce('after')

  classList.toggle('kb-keyboard-hide', hiding)
  classList.add('kb-animating')
  setRootVariable('--kb-inset', px(to))
  setRootVariable('--kb-shift', px(-to))

  const settle = () => {
    settled()
    settleInset(to)
  }
  const onEnd = ({ target, propertyName }: TransitionEvent) => {
    if (propertyName === 'transform' && target instanceof Element && target.classList.contains('kb-shift'))
      settle()
  }
  const timer = setTimeout(settle, durationMs + settleGraceMs)
  document.addEventListener('transitionend', onEnd)
  stopWaiting = () => {
    clearTimeout(timer)
    document.removeEventListener('transitionend', onEnd)
  }
}

/** Gives the inset to the layout; nothing moves any more. */
export function setInset(value: number): void {
  stopWaiting()
  root().classList.remove('kb-animating', 'kb-keyboard-hide', 'kb-shifted')
  setRootVariable('--kb-shift', px(0))
  setRootVariable('--kb-settled', px(value))
  setRootVariable('--kb-inset', px(value))
}

export function settleInset(value: number): void {
  announce('before')
  setInset(value)
  layOut()
  announce('after')
}
