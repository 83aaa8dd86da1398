// One microphone, one sound: while a call rings or runs, and in a voice room, both are its own.
import { onScopeDispose, ref, watch } from 'vue'
import { t } from './i18n'
import { onActiveChange } from './platform/lifecycle'
import { toast } from './ui/toast'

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

/** For a tap that would play or record: tells why nothing happens. */
export function isRefusedForCall(): boolean {
  if (isOnCall.value) toast(t('messenger.communities.voiceConnected'))
  return isOnCall.value
}

/** The user no longer sees what is recorded: the app was left, or a call covers it. As long as the calling scope lives. */
export function whenInterrupted(stop: () => void): void {
  onScopeDispose(onActiveChange((isActive) => void (isActive || stop())))
  watch(isOnCall, (isOn) => void (isOn && stop()), { flush: 'sync' })
}
