/*
 * Drives the phone formatter through an input element, so that region, text and caret are checked
 * as they act together. `openField` chooses a region and ties the formatter to the `input` event;
 * `change` then stands for a key or a paste. The tests read the outcome from the formatter's refs
 * and from the field itself.
 */
import { describe, expect, it } from 'vitest'
import { PHONE_REGIONS, usePhoneFormatter } from './phoneFormat'

/** The field as a person meets it: text and caret after each change. */
function openField(code = '+7') {
  const formatter = usePhoneFormatter()
  formatter.selectRegion(PHONE_REGIONS.find((region) => region.code === code)!)
  const field = document.createElement('input')
  field.addEventListener('input', formatter.onPhoneInput)
  const change = (text: string, caret = text.length) => {
    // Setting the value moves the caret, so the caret comes second, and the event last, as its
    // handler has to find both. Handlers run at once: the result is there when `change` returns.
    field.value = text
    field.setSelectionRange(caret, caret)
    field.dispatchEvent(new Event('input'))
  }
  return { ...formatter, field, change }
}

describe('the phone number field', () => {
  // A full length is not enough: 812 under +7 and 59 under +375 fill the field and are still
  // incomplete. An eleventh digit is dropped when the number begins with 9.
  it.each([
    // region, typed or pasted, region then, shown, complete
    ['+7', '9161234567', '+7', '(916) 123-45-67', true],
    ['+7', '916', '+7', '(916', false],
    ['+7', '91612345678', '+7', '(916) 123-45-67', true],
    ['+7', '8 916 123 45 67', '+7', '(916) 123-45-67', true],
    ['+7', '+7 (812) 123-45-67', '+7', '(812) 123-45-67', false],
    ['+7', '+375 29 123-45-67', '+375', '(29) 123-45-67', true],
    ['+7', '375', '+375', '', false],
    ['+7', '8', '+7', '', false],
    ['+375', '8', '+7', '', false],
    ['+375', '8 916 123 45 67', '+7', '(916) 123-45-67', true],
    ['+375', '291234567', '+375', '(29) 123-45-67', true],
    ['+375', '591234567', '+375', '(59) 123-45-67', false],
  ])('%s, %s', (code, text, codeThen, shown, complete) => {
    const { change, field, phone, selectedRegion, canLogin } = openField(code)
    change(text)
    expect([selectedRegion.value.code, phone.value, field.value]).toEqual([codeThen, shown, shown])
    expect(canLogin.value).toBe(complete)
  })

  it('gives the whole number, and nothing of it after another region was chosen', () => {
    const { change, getCleanPhone, selectRegion, regions, phone } = openField()
    change('375291234567')
    expect(getCleanPhone()).toBe('+375291234567')
    selectRegion(regions[1]!)
    expect(phone.value).toBe('')
  })

  // The caret keeps its place among the digits: `(9161|` has four before it, and so has `(916)
  // 1|`. A country code that is taken off no longer counts, as in the last row.
  it.each([
    // what stood there, what the key made of it (| is the caret), what shows then
    ['(916', '(9161|', '(916) 1|'],
    ['(916) 123-45', '(9156|) 123-45', '(915) 6|12-34-5'],
    ['(916) 123-45', '(9165|) 123-45', '(916) 5|12-34-5'],
    ['(916) 123-45-67', '(9165|) 123-45-67', '(916) 5|12-34-56'],
    ['(916) 123-45', '(916) |23-45', '(916) |234-5'],
    ['(916) 123', '(916)|123', '(916|) 123'], // Backspace over a separator: the next one takes the 6
    ['', '+7 916 1|23', '(916) 1|23'],
  ])('keeps the caret: %s, %s', (before, typed, shown) => {
    const { change, field } = openField()
    change(before)
    // The bar's index is the caret's place once the bar is taken out.
    change(typed.replace('|', ''), typed.indexOf('|'))
    const caret = field.selectionStart!
    expect(`${field.value.slice(0, caret)}|${field.value.slice(caret)}`).toBe(shown)
  })
})
