/*
 * Drives the real router into pages whose files cannot be loaded and watches whether it reloads,
 * opens the address anew or only tells the user. All tests share one router: the first needs it
 * still at its start location, and the later ones begin by opening the login page. The network is
 * a stubbed `fetch` that either answers or rejects.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { beginUserSession } from '../session/generation'
import { currentToast } from '../ui/toast'
import { router } from './router'
import { providePages, type Pages } from './routes'

const blank = async () => ({ default: { render: () => null } })
const missing = () => Promise.reject(new TypeError('Failed to fetch dynamically imported module'))
// Any page name gets a loader, so the routes need no real pages; only names with Rules or About
// fail.
providePages(
  new Proxy({} as Pages, { get: (_, name) => (/Rules|About/.test(String(name)) ? missing : blank) }),
)
const server = {
  answers: async () => new Response(),
  isGone: () => Promise.reject(new TypeError('Failed to fetch')),
}

it('the first page comes by itself when the line is back', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const reload = vi.spyOn(location, 'reload').mockReturnValue()
  vi.stubGlobal('fetch', server.isGone)
  await expect(router.push('/about')).rejects.toThrow('Failed to fetch')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(reload).not.toHaveBeenCalled()
  vi.stubGlobal('fetch', server.answers)
  await vi.advanceTimersByTimeAsync(2000)
  expect(reload).toHaveBeenCalledOnce()
})

it.each<[string, keyof typeof server, string | null, string[], string]>([
  ['opens anew', 'answers', null, [`${location.origin}/rules?from=login`], ''],
  ['waits for the line', 'isGone', null, [], 'No internet access'],
  ['leaves it to somebody who is signed in', 'answers', 'anna', [], 'Reload the page'],
])('a page whose file is missing %s', async (_, line, userId, expected, told) => {
  localStorage.setItem('locale', 'en')
  vi.stubGlobal('fetch', server[line])
  const assign = vi.spyOn(location, 'assign').mockReturnValue()
  await router.push('/login')
  // Only once /login is open, since that page is for guests and sends a signed-in user on.
  if (userId) beginUserSession(userId)
  await expect(router.push('/rules?from=login')).rejects.toThrow('Failed to fetch')
  // The router's error handler is async and goes on after `push` has rejected; a timer turn lets
  // its awaits finish first.
  await new Promise((resolve) => setTimeout(resolve))
  expect(assign.mock.calls.flat()).toEqual(expected)
  expect(currentToast.value?.text ?? '').toContain(told)
  expect(router.currentRoute.value.path).toBe('/login')
})
