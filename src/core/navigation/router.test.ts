import { expect, it, onTestFinished, vi } from 'vitest'
import { START_LOCATION } from 'vue-router'
import { router } from './router'
import { providePages, type Pages } from './routes'

const blank = async () => ({ default: { render: () => null } })
const missing = () => Promise.reject(new TypeError('Failed to fetch dynamically imported module'))
let isLineUp = false
const late = () => (isLineUp ? blank() : missing())
providePages(
  new Proxy({} as Pages, {
    get: (_, name) => (name === 'RulesPage' ? missing : name === 'AboutPage' ? late : blank),
  }),
)

it('the first page comes by itself when the line is back', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  await expect(router.push('/about')).rejects.toThrow('Failed to fetch')
  await vi.advanceTimersByTimeAsync(2000)
  expect(router.currentRoute.value).toBe(START_LOCATION)
  isLineUp = true
  await vi.advanceTimersByTimeAsync(2000)
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/about'))
})

it.each([
  ['has no other version', undefined, []],
  ['has a new version', 'new', [`${location.origin}/rules?from=login`]],
])('a page whose file is missing, while the server %s', async (_, entry, expected) => {
  vi.stubGlobal(
    'fetch',
    async () => new Response(entry && `<script type="module" src="${entry}.js"></script>`),
  )
  const assign = vi.spyOn(location, 'assign').mockReturnValue()
  await router.push('/login')
  await expect(router.push('/rules?from=login')).rejects.toThrow('Failed to fetch')
  await new Promise((resolve) => setTimeout(resolve))
  expect(assign.mock.calls.flat()).toEqual(expected)
  expect(router.currentRoute.value.path).toBe('/login')
})
