/*
 * Checks when a window makes way for a newer client. Every test gets a fresh copy of the module,
 * fake timers and a document whose entry script is "old", while `serve` decides what the server's
 * page contains. Spies on `reload` and `assign` show whether the window would have gone, and to
 * where.
 */
import { beforeEach, expect, it, vi } from 'vitest'

const pageOf = (entry: string) =>
  `<script type="module" src="/assets/${entry}.js"></script><div id="app"></div>`
let reload: ReturnType<typeof vi.fn>
let open: ReturnType<typeof vi.fn>
let loadNewVersion: (page?: string) => Promise<boolean>

/** A window that runs "old", while the server has what `answer` says. */
beforeEach(async () => {
  vi.useFakeTimers()
  // `found`, `timer` and `works` live in the module, so a kept copy would carry one test's
  // discovery or waiting interval into the next.
  vi.resetModules()
  sessionStorage.clear()
  document.body.innerHTML = pageOf('old').replace('module', 'none') // nothing is there to be loaded
  // The type is put back because the current entry is looked up as `script[type=module]`; without
  // one, even the same version would look new.
  document.querySelector('script')!.type = 'module'
  reload = vi.spyOn(location, 'reload').mockReturnValue()
  open = vi.spyOn(location, 'assign').mockReturnValue()
  loadNewVersion = (await import('./newVersion')).loadNewVersion
  return () => void vi.useRealTimers()
})
const serve = (answer: () => Promise<Response>) => vi.stubGlobal('fetch', answer)

it.each([
  ['has a new version', async () => new Response(pageOf('new')), true],
  ['has the same version', async () => new Response(pageOf('old')), false],
  ['is being repaired', async () => new Response('<p>Back soon</p>', { status: 503 }), false],
  ['cannot be reached', () => Promise.reject(new TypeError('Failed to fetch')), false],
])('when a file is missing and the server %s', async (_, answer, isNew) => {
  serve(answer)
  expect(await loadNewVersion()).toBe(isNew)
  expect(reload).toHaveBeenCalledTimes(isNew ? 1 : 0)
})

it('opens the wanted page with it', async () => {
  serve(async () => new Response(pageOf('new')))
  await loadNewVersion('/contacts?from=chats')
  expect(open).toHaveBeenCalledExactlyOnceWith(`${location.origin}/contacts?from=chats`)
})

it('comes only once where the old page is handed out again', async () => {
  serve(async () => new Response(pageOf('new')))
  await loadNewVersion()
  vi.resetModules()
  expect(await (await import('./newVersion')).loadNewVersion()).toBe(false)
  expect(reload).toHaveBeenCalledOnce()
})

it.each<[string, () => Promise<() => void>]>([
  ['a call', async () => (await import('./onCall')).beginCall()],
  [
    'a half-written form',
    async () => {
      const field = document.body.appendChild(document.createElement('input'))
      field.value = 'Anna'
      return () => field.remove()
    },
  ],
])('waits for the end of %s, and for a network', async (_, begin) => {
  serve(async () => new Response(pageOf('new')))
  const end = await begin()
  // True although nothing is reloaded: the new version is known, and an interval now looks every
  // 1000 ms whether the window is still busy.
  expect(await loadNewVersion()).toBe(true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(reload).not.toHaveBeenCalled()

  // What is wanted without a tap is asked for again and again.
  const { followNewVersions } = await import('./newVersion')
  const { currentToast } = await import('./ui/toast')
  followNewVersions()
  dispatchEvent(new Event('vite:preloadError'))
  // The interval is already running, so the event starts no second check and brings no second
  // toast.
  await vi.advanceTimersByTimeAsync(0)
  expect(currentToast.value).toBeNull()

  serve(() => Promise.reject(new TypeError('Failed to fetch')))
  end()
  // No longer busy, each tick asks the server again. The rejected fetch counts as no new version,
  // but the interval stays, so one more second is enough once the server answers.
  await vi.advanceTimersByTimeAsync(5000)
  expect(reload).not.toHaveBeenCalled()
  serve(async () => new Response(pageOf('new')))
  await vi.advanceTimersByTimeAsync(1000)
  expect(reload).toHaveBeenCalled()
})
