/*
 * Runs checks for updates against a stubbed fetch and a made-up installed version, and looks at
 * the refs they leave behind. start() loads the updater module anew, since its channel is read
 * from localStorage at import and its refs live as long as the module. A channel that a test wants
 * stored therefore has to be there before start().
 */
import { beforeEach, expect, it, vi } from 'vitest'

/**
 * vi.mock is moved above the other code, so what its factories use is hoisted with it. start()
 * changes this object in place, and the mocked installedVersion answers with it.
 */
const installed = vi.hoisted(() => ({ version: '1.4.0', build: '99' }))
const downloadAndInstall = vi.hoisted(() => vi.fn())
vi.mock('../platform/appUpdater', async (original) => ({
  ...(await original<object>()),
  canUpdateItself: () => true,
  downloadAndInstall,
}))
vi.mock('../platform/lifecycle', () => ({ installedVersion: async () => installed }))

type Answer = Record<string, unknown> | number | Error

const answer = (version_code: number, more = {}) => ({
  version_code,
  version_name: `build ${version_code}`,
  min_version_code: 1,
  release_notes: '',
  history: [],
  download_url: 'https://updates.test/app.apk',
  ...more,
})

/** A fresh start of the app with what each channel answers. */
async function start(answers: { stable?: Answer; dev?: Answer }, version = '1.4.0', build = '99') {
  Object.assign(installed, { version, build })
  const ask = vi.fn(async (url: URL) => {
    // Looked up with each request, so a test may change an answer between two checks. A channel
    // without one gives 404, which askLatest turns into null.
    const reply = answers[url.searchParams.get('channel') as 'stable' | 'dev'] ?? 404
    if (reply instanceof Error) throw reply
    return typeof reply === 'number' ? new Response('', { status: reply }) : Response.json(reply)
  })
  vi.stubGlobal('fetch', ask)
  vi.resetModules()
  return { ask, ...(await import('./updater')) }
}

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(console, 'warn').mockReturnValue()
})

// Stable wins with 121 over 120, but a tie at 121 stays with dev, as stable has to be strictly
// newer. When one channel fails, the other's answer is taken.
it.each([
  { dev: answer(120), stable: answer(121), chosen: 121 },
  { dev: answer(121), stable: answer(121, { version_name: 'not this one' }), chosen: 121 },
  { dev: new Error('offline'), stable: answer(110), chosen: 110 },
  { dev: answer(120), stable: 500, chosen: 120 },
])('takes the better of what both channels offer: $chosen', async ({ chosen, ...answers }) => {
  localStorage.setItem('app_update_channel_v1', 'dev')
  const { checkForUpdates, appUpdateInfo, appUpdateAvailable } = await start(answers)
  await checkForUpdates()
  expect(appUpdateInfo.value).toMatchObject({
    latestVersionCode: chosen,
    latestVersionName: `build ${chosen}`,
  })
  expect(appUpdateAvailable.value).toBe(true)
})

it.each([
  { version: '1.4.0', build: '99', channel: 'stable', required: true },
  { version: '1.4.0', build: '100', channel: 'stable', required: false },
  { version: '1.4.0', build: '99', channel: 'dev', required: false },
  { version: '1.4.0-DEV', build: '99', channel: 'stable', required: false },
])(
  '$version ($build) on $channel must be replaced: $required',
  async ({ version, build, channel, required }) => {
    localStorage.setItem('app_update_channel_v1', channel)
    const history = [
      { version_name: null, release_notes: 'New' },
      { version_name: '1.3.0', release_notes: null },
    ]
    const { checkForUpdates, appUpdateRequired, appUpdateInfo, appUpdateChecking } = await start(
      { stable: answer(120, { min_version_code: 100, history }) },
      version,
      build,
    )
    await checkForUpdates()
    // For the -DEV build the awaited check merely switches the channel and starts a second one
    // that nobody awaits. The counter goes up for that one before the first ends, so checking
    // stays true until both are done.
    await vi.waitFor(() => expect(appUpdateChecking.value).toBe(false))
    expect(appUpdateInfo.value?.history).toEqual([{ versionName: '', releaseNotes: 'New' }])
    expect(appUpdateRequired.value).toBe(required)
  },
)

it('takes a dev build to its channel, once', async () => {
  const { checkForUpdates, appUpdateChannel, appUpdateChecking, ask } = await start({}, '1.4.0-Dev')
  await checkForUpdates()
  await vi.waitFor(() => expect(appUpdateChecking.value).toBe(false))
  expect([appUpdateChannel.value, localStorage.getItem('app_update_channel_v1')]).toEqual(['dev', 'dev'])
  // One request for dev and one for stable, both from the second check: the first turned back
  // before asking.
  expect(ask).toHaveBeenCalledTimes(2)
})

it('keeps what it knew when the next check fails', async () => {
  const answers: { stable: Answer } = { stable: answer(120, { min_version_code: 100 }) }
  const { checkForUpdates, appUpdateInfo, appUpdateRequired } = await start(answers)
  await checkForUpdates()
  const known = appUpdateInfo.value
  answers.stable = new Error('offline')
  await checkForUpdates()
  expect(appUpdateInfo.value).toBe(known)
  expect(appUpdateRequired.value).toBe(true)
})

it('keeps the package inside the folder for downloads', async () => {
  const { useAppUpdater } = await start({})
  // The slashes and the space become "_", while dots, the hyphen and the Cyrillic letter stay.
  await useAppUpdater().downloadAndInstall('https://updates.test/app.apk', '../../1.5.0-rc_1 б')
  expect(downloadAndInstall).toHaveBeenCalledWith(expect.anything(), 'parlivo-.._.._1.5.0-rc_1_б.apk')
})
