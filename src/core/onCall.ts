// One microphone, one sound: while a call rings or runs, and in a voice room, both are its own.
import { onScopeDispose, ref, watch } from 'vue'
import { onActiveChange } from './platform/lifecycle'

/** What plays or records makes way for a call, and waits until it is over. Only `beginCall` changes it. */
export const isOnCall = ref(false)
let running = 0

/** Answers how to end it. */
export function beginCall(): () => void {
  running += 1
  isOnCall.value = true
  let isOver = false
  return () => {
    if (isOver) return
    isOver = true
    running -= 1
    isOnCall.value = running > 0
  }
}

/** The user no longer sees what is recorded: the app was left, or a call covers it. As long as the calling scope lives. */
export function whenInterrupted(stop: () => void): void {
  onScopeDispose(onActiveChange((isActive) => void (isActive || stop())))
  watch(isOnCall, (isOn) => void (isOn && stop()), { flush: 'sync' })
}
