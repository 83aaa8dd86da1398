// One microphone, one sound: while a call rings or runs, both are its own.
import { onScopeDispose, ref, watch } from 'vue'
import { onActiveChange } from './platform/lifecycle'

/** What plays or records makes way for a call, and waits until it is over. Only the call store changes it. */
export const isOnCall = ref(false)

/** The user no longer sees what is recorded: the app was left, or a call covers it. As long as the calling scope lives. */
export function whenInterrupted(stop: () => void): void {
  onScopeDispose(onActiveChange((isActive) => void (isActive || stop())))
  watch(isOnCall, (isOn) => void (isOn && stop()), { flush: 'sync' })
}
