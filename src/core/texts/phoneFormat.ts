// The phone number field: a mask that follows the typing, for the two countries that the call check serves.
import { computed, shallowRef } from 'vue'

export interface PhoneRegion {
  code: string
  name: string
  /** The mask: each 9 stands for a digit. */
  placeholder: string
  /** How many digits follow the code. */
  digits: number
  flag: string
}

const russia: PhoneRegion = {
  code: '+7',
  name: 'Россия',
  placeholder: '(999) 999-99-99',
  digits: 10,
  flag: '🇷🇺',
}
const belarus: PhoneRegion = {
  code: '+375',
  name: 'Беларусь',
  placeholder: '(99) 999-99-99',
  digits: 9,
  flag: '🇧🇾',
}
export const PHONE_REGIONS: readonly PhoneRegion[] = [russia, belarus]

const firstDigits = new Map([
  [russia, /^9/],
  [belarus, /^[234]/],
])

const digitsOf = (text: string): string => text.replace(/\D/g, '')

/** The region that the digits name by their prefix, if any. */
export function detectPhoneRegion(digits: string): PhoneRegion | null {
  if (digits.startsWith('375')) return belarus
  return /^[78]/.test(digits) ? russia : null
}

/** Ends right after the last digit: with a separator behind it, Backspace would get stuck there. */
export function applyPhoneMask(digits: string, region: PhoneRegion): string {
  let rest = digits.slice(0, region.digits)
  let masked = ''
  for (const character of region.placeholder) {
    if (!rest) break
    masked += character === '9' ? rest[0] : character
    if (character === '9') rest = rest.slice(1)
  }
  return masked
}

/** The number to call, in groups that are easy to dial. */
export function formatCallNumber(number: string): string {
  const digits = digitsOf(number)
  const inGroups = (code: string, lengths: number[]) => {
    let start = code.length
    return [`+${code}`, ...lengths.map((length) => digits.slice(start, (start += length)))].join(' ')
  }
  if (/^7./.test(digits)) return inGroups('7', [3, 3, 2, 2])
  return digits.startsWith('375') ? inGroups('375', [2, 3, 2, 2]) : number
}

/** A stored number as people read it, and the flag of its country; one from elsewhere stays as it is. */
export function readablePhone(phone: string): { flag: string | null; text: string } {
  const digits = digitsOf(phone)
  const region = digits.startsWith('7') ? russia : digits.startsWith('375') ? belarus : null
  if (!region) return { flag: null, text: phone }
  const national = digits.slice(region.code.length - 1)
  return { flag: region.flag, text: `${region.code} ${applyPhoneMask(national, region)}` }
}

/** The place nearest to `place` that has so many digits before it: a separator may have come or gone in between. */
function placeCaret(text: string, place: number, digitsBefore: number): number {
  const passed = (end: number) => digitsOf(text.slice(0, end)).length
  let caret = Math.max(0, Math.min(place, text.length))
  while (caret < text.length && passed(caret) < digitsBefore) caret += 1
  while (caret > 0 && passed(caret) > digitsBefore) caret -= 1
  return caret
}

export function usePhoneFormatter() {
  const phone = shallowRef('')
  const selectedRegion = shallowRef(russia)

  const canLogin = computed(() => {
    const digits = digitsOf(phone.value)
    const region = selectedRegion.value
    return digits.length >= region.digits && firstDigits.get(region)!.test(digits)
  })

  /** Complete, and yet nobody's */
  const isWrong = computed(
    () => !canLogin.value && digitsOf(phone.value).length >= selectedRegion.value.digits,
  )

  function selectRegion(region: PhoneRegion): void {
    selectedRegion.value = region
    phone.value = ''
  }

  /** The digits behind the country code or trunk prefix, if there is one. The prefix chooses the region. */
  function nationalDigits(text: string): string {
    const digits = digitsOf(text)
    selectedRegion.value = detectPhoneRegion(digits) ?? selectedRegion.value
    if (digits.startsWith('375')) return digits.slice(3)
    return selectedRegion.value === russia ? digits.replace(/^[78]/, '') : digits
  }

  /** Takes whatever was typed or pasted, a whole international number included. */
  const formatPhone = (text: string): string => applyPhoneMask(nationalDigits(text), selectedRegion.value)

  function onPhoneInput(event: Event): void {
    const field = event.target as HTMLInputElement
    const typed = field.value
    const caret = field.selectionStart ?? typed.length
    const digits = nationalDigits(typed)
    const formatted = applyPhoneMask(digits, selectedRegion.value)
    const separatorDeleted = formatted === phone.value && typed.length < formatted.length
    phone.value = formatted
    if (typed === formatted) return
    // Written here and not by the next render, which would send the caret to the end.
    field.value = formatted
    const digitsBefore = digits.length - digitsOf(typed.slice(caret)).length
    const place = separatorDeleted
      ? formatted.slice(0, caret).replace(/\D+$/, '').length // the next Backspace takes the digit
      : placeCaret(formatted, caret + formatted.length - typed.length, digitsBefore)
    field.setSelectionRange(place, place)
  }

  return {
    phone,
    selectedRegion,
    regions: PHONE_REGIONS,
    canLogin,
    isWrong,
    selectRegion,
    formatPhone,
    /** With the country code, as the call check takes it. */
    getCleanPhone: () => selectedRegion.value.code + digitsOf(phone.value),
    onPhoneInput,
  }
}
