/*
 * Feeds the capture real console calls and window events and reads back what it kept. The entries
 * live in the module and are shared by the tests, so the list is emptied before each of them,
 * while the ids go on counting.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, watchEffect } from 'vue'
import { useLogCapture } from './logCapture'

// The capture wraps what it finds: nothing of this test reaches the terminal.
vi.hoisted(() => {
  // Hoisted above the imports, because the capture binds the console functions it finds while it
  // is being loaded.
  for (const level of ['log', 'info', 'warn', 'error'] as const) console[level] = () => {}
})

const { logs, clear, toggle, copyToClipboard } = useLogCapture()
const latest = () => logs.value.at(-1)?.message

beforeEach(clear)

it('keeps the last 300 lines and never uses an id twice', () => {
  console.log('first')
  const first = logs.value[0]!.id
  for (let line = 2; line <= 301; line += 1) console.log(line)
  expect(logs.value).toHaveLength(300)
  expect(logs.value[0]).toMatchObject({ id: first + 1, message: '2' })
  clear()
  console.log('after clearing')
  expect(logs.value.map(({ id }) => id)).toEqual([first + 301])
})

it('writes down records, errors and what cannot be written down', () => {
  const error = new Error('no answer')
  error.stack = 'Error: no answer\n    at send'
  console.warn('failed', { chat: 7 }, error, null, undefined)
  expect(latest()).toBe('failed {"chat":7} Error: no answer\n    at send null undefined')
  // This stack lacks the message, which is therefore put in front of it.
  error.stack = 'send@app.js:1'
  console.warn(error)
  expect(latest()).toBe('no answer\nsend@app.js:1')
  const loop: { self?: unknown } = {}
  loop.self = loop
  console.error(loop)
  expect(latest()).toBe('[object Object]')
  window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: 'offline' }))
  expect(latest()).toBe('Unhandled rejection: offline')
})

it('copies one line for each entry', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  console.info('[Push] ready')
  console.warn('late')
  await copyToClipboard()
  expect(writeText.mock.calls[0]![0]).toMatch(
    /^\d\d:\d\d:\d\d \[INFO] \[Push] ready\n\d\d:\d\d:\d\d \[WARN] late$/,
  )
})

it('follows new lines only while somebody looks', () => {
  const seen: number[] = []
  const view = effectScope()
  // Runs inside the trigger itself, so no tick is needed. The unwatched line triggers nothing;
  // `toggle` then shows it as 1, and the next line makes 2.
  view.run(() => watchEffect(() => seen.push(logs.value.length), { flush: 'sync' }))
  console.log('nobody looks')
  expect(seen).toEqual([0])
  toggle()
  console.log('somebody looks')
  expect(seen).toEqual([0, 1, 2])
  toggle()
  view.stop()
})
