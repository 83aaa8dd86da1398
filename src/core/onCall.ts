// One microphone, one sound: while a call rings or runs, and in a voice room, both are its own.
import { onScopeDispose, ref, watch } from 'vue'
import { t } from './i18n'
import { inOneWindow } from './otherWindows'
import { onActiveChange } from './platform/lifecycle'
import { quietPage } from './quietPage'
import { toast } from './ui/toast'

/** What plays or records makes way for a call, and waits until it is over. Only `beginCall` changes it. */
export const isOnCall = ref(false)
let running = 0

/** Answers how to end it. */
export function beginCall(): () => void {
  running += 1
  isOnCall.value = true
  quietPage()() // what plays makes way; what the user starts after it is to be heard
  return () => {
    running -= 1
    isOnCall.value = running > 0
  }
}

/** From dialling or answering to the end; a call rings in all windows. */
export const ownCall = inOneWindow('parlivo-call')
export const ownVoiceRoom = inOneWindow('parlivo-voice-room')
for (const { isElsewhere } of [ownCall, ownVoiceRoom])
  watch(isElsewhere, (isOn, _before, onCleanup) => void (isOn && onCleanup(beginCall())), { flush: 'sync' })

/** For a tap that would play or record: tells why nothing happens. */
export function isRefusedForCall(): boolean {
  if (isOnCall.value)
    toast(t(ownCall.isElsewhere.value ? 'calls.elsewhere' : 'messenger.communities.voiceConnected'))
  return isOnCall.value
}

/** The user no longer sees what is recorded: the app was left, or a call covers it. As long as the calling scope lives. */
export function whenInterrupted(stop: () => void): void {
  onScopeDispose(onActiveChange((isActive) => void (isActive || stop())))
  watch(isOnCall, (isOn) => void (isOn && stop()), { flush: 'sync' })
}
