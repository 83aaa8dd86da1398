// Proves that a phone number is the user's own: the service names a number, they call it, and the service takes the
// caller's number into their account.
import { onScopeDispose, ref } from 'vue'
import type { TextKey } from '@/catalogue/shape'
import { RequestError } from '@/core/errors'
import { usePhoneFormatter } from '@/core/texts/phoneFormat'
import { authApi } from '@/core/session/authApi'
import { acceptOwnChanges } from '@/core/session/useAuth'

const fewestDigits = 9
const pollMs = 2500
const tickMs = 1000
const callMs = 300_000
const leastMs = 60_000
const status = { received: 401, expired: 402, wrongNumber: 202 }

type Problem = Extract<TextKey, `messenger.accountSettings.phone.${string}`>

function hasOtherOwner(failure: unknown): boolean {
  const answer = failure instanceof RequestError ? failure.response : undefined
  return answer?.status === 409 && (answer.data as { code?: unknown } | null)?.code === 'phone_already_taken'
}

export function usePhoneBinding(onBound: (phone: string) => void) {
  const field = usePhoneFormatter()
  const step = ref<'number' | 'request' | 'call' | 'bound'>('number')
  const numberError = ref<Problem | null>(null)
  const callError = ref<Problem | null>(null)
  const isSending = ref(false)
  const callNumber = ref('')
  /** Null when the service did not say it in a way that can be read */
  const secondsLeft = ref<number | null>(null)
  const boundPhone = ref('')

  let run = 0
  let timers: ReturnType<typeof setInterval>[] = []

  /** Ends whatever is under way. Answers that still come belong to an earlier run, and change nothing. */
  function stop(): number {
    timers.forEach(clearInterval)
    timers = []
    isSending.value = false
    return (run += 1)
  }
  onScopeDispose(stop)

  function reset(): void {
    stop()
    step.value = 'number'
    field.phone.value = ''
    numberError.value = null
    callError.value = null
    callNumber.value = ''
    secondsLeft.value = null
    boundPhone.value = ''
  }

  function confirmNumber(): void {
    const digits = field.phone.value.replace(/\D/g, '')
    if (!digits) return
    const isShort = digits.length < fewestDigits
    numberError.value = isShort ? 'messenger.accountSettings.phone.invalidPhone' : null
    if (!isShort) step.value = 'request'
  }

  /** One step back: from the call to its request, from there to the number. */
  function changeNumber(): void {
    stop()
    if (step.value === 'call') callError.value = null
    step.value = step.value === 'call' ? 'request' : 'number'
  }

  function fail(problem: Problem): void {
    stop()
    callError.value = problem
    step.value = 'request'
  }

  async function requestCall(): Promise<void> {
    if (isSending.value || !field.phone.value) return
    const mine = stop()
    const phone = field.getCleanPhone()
    isSending.value = true
    callError.value = null
    try {
      const check = await authApi.initCallcheck(phone)
      if (mine !== run) return
      if (!check.check_id) throw new Error('No check')
      isSending.value = false
      callNumber.value = check.call_phone_pretty
      step.value = 'call'
      const endsAt = Date.parse(check.expires_at)
      // Where hardly anybody could call in time, the device's clock is ahead.
      countDown(endsAt < Date.now() + leastMs ? Date.now() + callMs : endsAt)
      timers.push(setInterval(() => void askAfter(check.check_id, phone, mine), pollMs))
    } catch {
      if (mine === run) fail('messenger.accountSettings.phone.callInitError')
    }
  }

  function countDown(endsAt: number): void {
    const left = () => Math.max(0, Math.ceil((endsAt - Date.now()) / 1000))
    secondsLeft.value = Number.isNaN(endsAt) ? null : left()
    if (secondsLeft.value === null) return
    const tick = () => {
      secondsLeft.value = left()
      if (Date.now() >= endsAt) fail('messenger.accountSettings.phone.callExpired')
    }
    timers.push(setInterval(tick, tickMs))
  }

  async function askAfter(checkId: string, phone: string, mine: number): Promise<void> {
    const answer = await authApi.getCallcheckStatus(checkId).catch(() => null)
    if (mine !== run) return
    if (answer === status.received) await bind(checkId, phone)
    else if (answer === status.expired) fail('messenger.accountSettings.phone.callExpired')
    else if (answer === status.wrongNumber) fail('messenger.accountSettings.phone.invalidPhone')
  }

  async function bind(checkId: string, phone: string): Promise<void> {
    const mine = stop() // one check binds once, however many answers say that the call came
    try {
      const bound = (await authApi.bindPhone(checkId)) || phone
      acceptOwnChanges({ phone: bound })
      if (mine !== run) return
      boundPhone.value = bound
      callError.value = null
      step.value = 'bound'
      onBound(bound)
    } catch (failure) {
      if (mine !== run) return
      fail(`messenger.accountSettings.phone.${hasOtherOwner(failure) ? 'alreadyTaken' : 'confirmError'}`)
    }
  }

  return {
    field,
    step,
    numberError,
    callError,
    isSending,
    callNumber,
    secondsLeft,
    boundPhone,
    stop,
    reset,
    confirmNumber,
    changeNumber,
    requestCall,
  }
}
