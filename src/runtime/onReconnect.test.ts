/*
 * Checks when a failed read is repeated by the function that onReconnect answers: after an outage,
 * but neither after a refusal nor once the scope of the screen has stopped.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { ChatApiError } from '@/data/chatTransport'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import { onReconnect } from './onReconnect'

// Mocked, it only records the callbacks. The test runs them itself, after the screen may have
// closed.
vi.mock('@/data/realtime/tryAgain')

it.each([
  ['reads again what an ill service kept back', 503, false, 1],
  ['does not ask again for what was refused', 403, false, 0],
  ['asks no more once its screen has closed', 503, true, 0],
])('%s', (_, status, hasClosed, times) => {
  setActivePinia(createPinia())
  vi.mocked(tryAgainWhileConnected).mockReset()
  const [screen, read] = [effectScope(), vi.fn()]
  const retry = screen.run(() => onReconnect(read))!
  retry(new ChatApiError(status, '', ''))
  if (hasClosed) screen.stop()
  for (const [again] of vi.mocked(tryAgainWhileConnected).mock.calls) again()
  expect(read).toHaveBeenCalledTimes(times)
})
