/*
 * Runs the monitor on a fake clock, with `fetch`, `document.hidden` and the settings replaced, and
 * reads the state after exact stretches of time. `reachable` decides which sites answer, and
 * `asked` records the addresses requested. The monitor starts once and its state carries over from
 * test to test, so the setup first brings each test to the same point in the ten-second rhythm.
 */
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { connectivityState as state, startConnectivityMonitor } from './connectivity'

type Site = 'service' | 'home' | 'abroad'
/** Statuses of the sites that answer. */
let reachable: Partial<Record<Site, number>>
let asked: string[] = []
let hidden = false

vi.mock('./settings', () => ({
  settings: {
    chatApiBase: 'https://service.test/api/',
    domesticProbeUrl: 'https://home.test/',
    foreignProbeUrl: 'https://abroad.test/',
  },
}))

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** The browser says that it is online again: that is a probe at once. */
async function probe() {
  dispatchEvent(new Event('online'))
  await pass(0)
}

// Starting at 0 puts the interval's probes on multiples of 10,000, which the setup relies on to
// find the next one.
vi.useFakeTimers({ now: 0 }) // for the whole file: the monitor runs for the life of its page
afterAll(() => vi.useRealTimers())

beforeEach(async () => {
  reachable = { service: 200 }
  hidden = false
  vi.spyOn(document, 'hidden', 'get').mockImplementation(() => hidden)
  vi.stubGlobal('fetch', async (address: string | URL) => {
    asked.push(String(address))
    const status = reachable[new URL(address).hostname.split('.')[0] as Site]
    if (!status) throw new TypeError('Failed to fetch')
    return { status }
  })
  // Takes effect only the first time; later calls return at once. The wait below then runs to the
  // next probe: from 12,000 it takes 8000 ms, and from an exact multiple a full 10,000.
  startConnectivityMonitor()
  // Every test begins right after a probe that went well.
  await pass(10_000 - (Date.now() % 10_000))
  // Emptied after the aligning probe, so that its request is not counted in the test.
  asked = []
})

it('shows nothing for one lost probe, a failure for two, and nothing again once the service answers', async () => {
  reachable = {}
  await pass(10_000)
  expect(state.value).toBe('ok')
  // Any status below 500 counts as up, so the follow-up probe after 2000 ms clears the first
  // failure.
  reachable = { service: 404 }
  await pass(2000)
  expect(state.value).toBe('ok')
  reachable = {}
  // 8000 ms reach the next regular probe, which fails first, and 2000 more its follow-up, the
  // second equal failure.
  await pass(8000 + 2000)
  expect(state.value).toBe('no_network')
  reachable = { service: 200 }
  await pass(10_000)
  expect(state.value).toBe('ok')
})

it.each([
  [{ service: 502 }, 'service_down', 1],
  [{ home: 200, abroad: 200 }, 'service_down', 3],
  [{ abroad: 200 }, 'vpn', 3],
  [{}, 'no_network', 3],
])('with answers from %o says %s after %i questions a time', async (sites, expected, questions) => {
  // A 502 settles the matter with one request. When the service does not answer at all, both
  // outside sites are asked too, which makes three.
  reachable = sites
  await probe()
  expect(asked).toHaveLength(questions)
  expect(asked[0]).toBe('https://service.test/health')
  expect(state.value).toBe('ok')
  await pass(2000)
  expect(state.value).toBe(expected)
})

it('counts anew when the cause changes', async () => {
  reachable = { home: 200 }
  await probe()
  // The first failure was 'service_down'. The follow-up finds 'vpn', which starts again at one, so
  // a further 2000 ms are needed before it shows.
  reachable = { abroad: 200 }
  await pass(2000)
  expect(state.value).toBe('ok')
  await pass(2000)
  expect(state.value).toBe('vpn')
})

it('takes the word of the browser that the network is gone, and asks at once when it is back', async () => {
  dispatchEvent(new Event('offline'))
  expect(state.value).toBe('no_network')
  await probe()
  expect(state.value).toBe('ok')
})

it('asks nothing while the page is hidden, and soon after it is seen again', async () => {
  hidden = true
  // The interval goes on ticking, but each probe returns before its first request.
  await pass(60_000)
  expect(asked).toHaveLength(0)
  hidden = false
  document.dispatchEvent(new Event('visibilitychange'))
  await pass(1500)
  expect(asked).toHaveLength(1)
})
