// A short buzz under the finger: the phone's own haptics where there are any, else the vibration interface.
import { readLocal } from './localStore'
import { isPhone } from './platform/device'
import { hasNativeHaptics, nativeImpact, nativeVibration } from './platform/haptics'

export type HapticKind = 'light' | 'medium' | 'heavy'

export interface HapticResult {
  ok: boolean
  reason: 'vibrated' | 'no_api'
  kind: HapticKind
  /** Milliseconds of vibration and pause in turn. */
  pattern: number | number[]
  native: boolean
  engine: 'native' | 'web-vibrate'
}

const strengths: Record<
  HapticKind,
  { phone: number | number[]; browser: number | number[]; extraMs?: number }
> = {
  // Many phones barely show an impact: the two stronger kinds add a vibration that is felt in a pocket, too.
  heavy: { phone: [0, 80, 40, 80], browser: [0, 32, 48, 32], extraMs: 140 },
  medium: { phone: [0, 60, 35, 60], browser: 40, extraMs: 90 },
  light: { phone: 35, browser: 18 },
}

const isDebugging = (): boolean => readLocal('parlivo.hapticsDebug') === '1'

function trace(event: string, details: Record<string, unknown>): void {
  if (isDebugging()) console.warn(`[haptics] ${event}`, details)
}

const vibrate = (pattern: number | number[]): boolean =>
  typeof navigator.vibrate === 'function' && navigator.vibrate(pattern)

async function playNatively(kind: HapticKind): Promise<void> {
  const { phone, extraMs } = strengths[kind]
  try {
    await nativeImpact(kind)
    trace('impact', { kind, style: kind })
    if (extraMs === undefined) return
    await nativeVibration(extraMs)
    trace('vibrate', { kind, durationMs: extraMs })
  } catch (error) {
    trace('fallback', { kind, error: error instanceof Error ? error.message : String(error) })
    vibrate(phone)
  }
}

/** Answers at once; the buzz itself runs on. */
export function triggerHaptic(kind: HapticKind = 'light'): HapticResult {
  const native = isPhone()
  const pattern = strengths[kind][native ? 'phone' : 'browser']
  if (native && hasNativeHaptics()) {
    trace('trigger', { kind, engine: 'native', style: kind })
    void playNatively(kind)
    return { ok: true, reason: 'vibrated', kind, pattern, native, engine: 'native' }
  }
  if (vibrate(pattern)) {
    trace('trigger', { kind, engine: 'web-vibrate', pattern })
    return { ok: true, reason: 'vibrated', kind, pattern, native, engine: 'web-vibrate' }
  }
  trace('skip', { kind, reason: 'no_api' })
  return { ok: false, reason: 'no_api', kind, pattern, native, engine: 'web-vibrate' }
}

/** Two functions for the console of a connected phone, when the debug switch is on. */
export function installHapticTestHooks(): void {
  if (!isDebugging()) return
  Object.assign(window, {
    __parlivoHapticTest: () => triggerHaptic('heavy'),
    __parlivoHapticTestMotor: async () => {
      if (!isPhone() || !hasNativeHaptics()) return void vibrate([0, 100, 50, 100])
      await nativeVibration(250)
      console.warn('[haptics] motor-only test: vibrate 250ms')
    },
  })
}
