import { expect, it, vi } from 'vitest'
import { router } from './router'
import { providePages, type Pages } from './routes'

const blank = async () => ({ default: { render: () => null } })
const missing = () => Promise.reject(new TypeError('Failed to fetch dynamically imported module'))
providePages(new Proxy({} as Pages, { get: (_, name) => (name === 'RulesPage' ? missing : blank) }))

it.each([
  ['answers', 200, [`${location.origin}/rules?from=login`]],
  ['is down', 502, []],
])('a page whose file has gone, while the service %s', async (_, status, expected) => {
  vi.stubGlobal('fetch', async () => ({ status }))
  const assign = vi.spyOn(location, 'assign').mockReturnValue()
  await router.push('/login')
  await expect(router.push('/rules?from=login')).rejects.toThrow('Failed to fetch')
  await new Promise((resolve) => setTimeout(resolve))
  expect(assign.mock.calls.flat()).toEqual(expected)
  expect(router.currentRoute.value.path).toBe('/login')
})
