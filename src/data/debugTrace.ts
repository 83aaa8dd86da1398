// Console lines for whoever looks into one area. They are written only while the switch in local storage holds "1":
// localStorage.setItem('parlivo.mediaDebug', '1')
import { readLocal } from '@/core/localStore'

export type Trace = (scope: string, event: string, details?: Record<string, unknown>) => void

export function createDebugTrace(area: 'media' | 'privacy') {
  const isEnabled = (): boolean => readLocal(`parlivo.${area}Debug`) === '1'
  const writer =
    (channel: 'log' | 'warn'): Trace =>
    (scope, event, details = {}) => {
      if (!isEnabled()) return
      const line = `[${area}:${scope}] ${event}`
      if (Object.keys(details).length) console[channel](line, details)
      else console[channel](line)
    }
  return { isEnabled, log: writer('log'), warn: writer('warn') }
}
