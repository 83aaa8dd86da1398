// Changes that show before the service has heard of them. Those of one thing are sent one after another, and what the
// service said last is what stays: also when somebody taps faster than it answers, or when it refuses.
import { shallowReactive, toRaw } from 'vue'
import { createTurns } from '@/core/async'
import { t } from '@/core/i18n'
import { toast } from '@/core/ui/toast'

interface Change<Value> {
  read: () => Value
  show: (value: Value) => void
  next: Value
  /** Answers the value as the service has it now. */
  ask: () => Promise<Value>
}

interface Run {
  waiting: number
  shown: unknown
  /** What the service said last, or what stood there before the first change */
  known: unknown
  /** Why the service did not take one of the changes, or did not say so */
  failure?: unknown
}

const longestMs = 30_000

export function createPromptChanges() {
  const runs = shallowReactive(new Map<string, Run>())
  const turns = createTurns<string>(longestMs)

  /** Fails when the service refuses; the refused change is then no longer shown, and its user is told. */
  async function change<Value>(key: string, { read, show, next, ask }: Change<Value>): Promise<void> {
    const run: Run = toRaw(runs).get(key) ?? { waiting: 0, shown: null, known: read() }
    run.waiting += 1
    run.shown = next
    runs.set(key, run)
    show(next)
    let isAnswered = false
    try {
      run.known = await turns.take(key, async () => {
        // It may have been to take back the one that failed. Alone it would give that after all.
        if (run.failure) throw run.failure
        return ask()
      })
      isAnswered = true
    } catch (error) {
      run.failure = error
      if (toRaw(runs).get(key) === run) toast(t('messenger.conversation.info.actionFailed'))
      throw error
    } finally {
      run.waiting -= 1
      if (run.waiting === 0 && toRaw(runs).get(key) === run) {
        runs.delete(key)
        // After a refusal, something newer may have been loaded meanwhile, and stays.
        if (isAnswered || read() === run.shown) show(run.known as Value)
      }
    }
  }

  return {
    change,
    isRunning: (key: string): boolean => runs.has(key),
    clear(): void {
      runs.clear()
      turns.clear()
    },
  }
}
