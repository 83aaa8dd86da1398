// Keeps the latest console lines, so that somebody with a phone in hand can read and copy them. Must be the first import
// of the entry file: what is written before it is lost.
import { customRef, readonly, ref } from 'vue'

export type LogLevel = 'log' | 'info' | 'warn' | 'error'

export interface LogEntry {
  id: number
  /** Local time, 14:05:09. */
  time: string
  level: LogLevel
  message: string
}

const levels: LogLevel[] = ['log', 'info', 'warn', 'error']
const capacity = 300

const entries: { id: number; at: number; level: LogLevel; message: string }[] = []
let lastId = 0

const visible = ref(false)
/** Beside `visible`: reading that one would tie the view that happens to write a line to the overlay. */
let isWatched = false
let refresh = () => {}

/** A formatter of the browser's would cost the start several milliseconds. */
const clock = (at: number): string => new Date(at).toTimeString().slice(0, 8)

/** Made when somebody looks: hardly any line is ever read. */
const logs = customRef<readonly LogEntry[]>((track, trigger) => {
  refresh = trigger
  return {
    get() {
      track()
      return entries.map(({ at, ...entry }) => ({ ...entry, time: clock(at) }))
    },
    set() {},
  }
})

function errorText({ stack, message }: Error): string {
  if (!stack) return message
  // Not every browser puts the message into the stack.
  return stack.includes(message) ? stack : `${message}\n${stack}`
}

function toText(value: unknown): string {
  if (value instanceof Error) return errorText(value)
  if (typeof value !== 'object' || value === null) return String(value)
  try {
    return JSON.stringify(value)
  } catch {
    return String(value) // refers to itself
  }
}

function add(level: LogLevel, values: unknown[]): void {
  lastId += 1
  entries.push({ id: lastId, at: Date.now(), level, message: values.map(toText).join(' ') })
  if (entries.length > capacity) entries.shift()
  if (isWatched) refresh()
}

for (const level of levels) {
  const write = console[level].bind(console)
  console[level] = (...values: unknown[]) => {
    write(...values)
    add(level, values)
  }
}
window.addEventListener('error', ({ message, filename, lineno, colno }) =>
  add('error', ['Unhandled error:', message, filename, `${lineno}:${colno}`]),
)
window.addEventListener('unhandledrejection', ({ reason }) => add('error', ['Unhandled rejection:', reason]))

function toggle(): void {
  visible.value = !visible.value
  isWatched = visible.value
  refresh()
}

function clear(): void {
  entries.length = 0
  refresh()
}

async function copyToClipboard(): Promise<void> {
  const lines = logs.value.map(({ time, level, message }) => `${time} [${level.toUpperCase()}] ${message}`)
  try {
    await navigator.clipboard.writeText(lines.join('\n'))
  } catch {
    // not allowed: the lines can still be selected by hand
  }
}

/** `logs` follows new lines while the overlay is shown; read at any other time it is up to date, too. */
export const useLogCapture = () => ({
  logs: readonly(logs),
  visible: readonly(visible),
  toggle,
  clear,
  copyToClipboard,
})
