/*
 * Drives the password sheet through its form, with a faked service and faked timers, and checks
 * what is sent, what a refusal shows and when the sheet asks to close. The tests share one
 * reactive set of props. The helpers run in the order open, type, save, since type needs the
 * fields on screen. onClose is a mock, so the sheet closes only when open is set to false here.
 */
import { createApp, h, nextTick, shallowReactive, type App } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeService, type Asked, type Reply } from '@/core/session/fakeService'
import PasswordSettingsSheet from './PasswordSettingsSheet.vue'

const props = shallowReactive({ open: false, hasPassword: false, onClose: vi.fn(), onSaved: vi.fn() })
let app: App
let reply: Reply
let log: Asked[]

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  localStorage.setItem('locale', 'en')
  reply = { status: 204 }
  // Reads reply at each request, so a test may still change it after this.
  log = fakeService(() => reply)
  // The spread reads each prop inside the render function, so a change to one renders the sheet
  // anew.
  app = createApp(() => h(PasswordSettingsSheet, { ...props }))
  app.mount(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  props.open = false
  app.unmount()
  vi.useRealTimers()
})

async function open(hasPassword: boolean) {
  Object.assign(props, { open: true, hasPassword })
  await vi.advanceTimersByTimeAsync(1)
}
async function type(...passwords: string[]) {
  const fields = [...document.querySelectorAll<HTMLInputElement>('input[type=password]')]
  // Two fields without a password, three with one, the current password first.
  expect(fields).toHaveLength(passwords.length)
  fields.forEach((field, index) => {
    field.value = passwords[index]!
    field.dispatchEvent(new Event('input'))
  })
  await nextTick()
}
async function save() {
  document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  await vi.advanceTimersByTimeAsync(1)
}

// null means that no request goes out: ' five5 ' has seven characters, but only five without its
// blanks.
it.each([
  ['the first one', false, ['secret', 'secret'], { new_password: 'secret' }],
  ['another one', true, ['old', 'secret', 'secret'], { new_password: 'secret', current_password: 'old' }],
  [
    'blanks belong to it',
    true,
    [' old ', ' secret ', ' secret '],
    { new_password: ' secret ', current_password: ' old ' },
  ],
  ['long by its blanks alone', false, [' five5 ', ' five5 '], null],
  ['repeated without its blank', false, ['secret ', 'secret'], null],
  ['no current one', true, ['  ', 'secret', 'secret'], null],
])('sends a password as it was typed: %s', async (_, hasPassword, typed, body) => {
  await open(hasPassword)
  await type(...typed)
  await save()
  expect(log.map((asked) => asked.body)).toEqual(body ? [body] : [])
})

it.each<[Reply, string]>([
  [{ status: 403, body: { code: 'invalid_current_password' } }, 'Current password is incorrect'],
  [{ status: 400, body: { code: 'validation_error' } }, 'too short'],
  [{ status: 500 }, 'Could not save password'],
  [null, 'Could not save password'],
])('says why %o refused it, and keeps what was typed', async (refusal, text) => {
  reply = refusal
  await open(false)
  await type('secret', 'secret')
  await save()
  expect(document.querySelector('[role=alert]')?.textContent).toContain(text)
  expect(document.querySelector('input')!.value).toBe('secret')
  expect(props.onSaved).not.toHaveBeenCalled()
})

it('closes soon after it has saved, but not when it was opened again meanwhile', async () => {
  await open(false)
  await type('secret', 'secret')
  await save()
  expect(props.onSaved).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(300)
  props.open = false
  await nextTick()
  await open(true)
  // The close still pending from the first save would fall due within these two seconds and must
  // not shut the sheet that was opened anew.
  await vi.advanceTimersByTimeAsync(2000)
  expect(props.onClose).not.toHaveBeenCalled()

  await type('secret', 'another', 'another')
  await save()
  await vi.advanceTimersByTimeAsync(700)
  expect(props.onClose).toHaveBeenCalledOnce()
})
