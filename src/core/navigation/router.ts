import { createRouter, createWebHistory, START_LOCATION } from 'vue-router'
import { installAuthGuard, loginRedirectQuery } from './guard'
import { loadTexts } from '../i18n'
import { canReload, tellMissing, waitForLine } from '../lateFiles'
import { readWindow, writeWindow } from '../localStore'
import { keepOverlayStepsFrom } from './overlayBack'
import { routes } from './routes'
import { getSessionUserId } from '../session/generation'
import { getAuthProfileCompletionState } from '../session/useAuth'

const retryMs = 2000
const pauseKey = 'parlivo-start-pause'
const pauseMs = Number(readWindow(pauseKey)) || retryMs

export const router = createRouter({ history: createWebHistory(), routes })
keepOverlayStepsFrom(router)
installAuthGuard(router)
// Behind the sign-in page, so that signing in and the next page need nothing more. What fails is asked for again there.
// Not before the page is painted: that would hold it up.
const loadNext = () => void Promise.all([loadTexts(), import('axios')]).catch(() => undefined)
router.afterEach(() => requestAnimationFrame(() => setTimeout(loadNext)))

router.onError(async (_error, to) => {
  if (router.currentRoute.value === START_LOCATION) return void waitForLine(pauseMs).then(startAgain)
  // Whoever is signed in may be on a call or sending something, which would go with the page.
  if (getSessionUserId() || !(await canReload())) await tellMissing()
  else location.assign(location.origin + to.fullPath)
})

/**
 * The first page did not load: nobody else would ever ask for it again. Where the server lacks a file of it, each page waits
 * twice as long as the one before, until one opens.
 */
async function startAgain(): Promise<void> {
  const isUp = await canReload()
  if (router.currentRoute.value !== START_LOCATION) return // Back has led to a page that opened
  if (!isUp) return void waitForLine(retryMs).then(startAgain)
  writeWindow(pauseKey, Math.min(2 * pauseMs, 60_000))
  location.reload()
}
const forgetPause = () => writeWindow(pauseKey, null)
void router.isReady().then(forgetPause, () => {})

/** The end of a sign-out. `force` also leaves pages that anybody may see. */
export async function leaveForLogin(force: boolean): Promise<void> {
  await router.isReady() // at launch the page that needs a user may still be on its way
  const { meta, path } = router.currentRoute.value
  if ((force || meta.requiresAuth) && path !== '/login') await router.replace('/login')
}

/** Takes a user whose profile turned out unfinished to the page that finishes it. */
export async function redirectIfProfileIncomplete(): Promise<void> {
  await router.isReady()
  const { meta, path, fullPath } = router.currentRoute.value
  if (path === '/setup/profile' || meta.guestOnly) return
  if ((await getAuthProfileCompletionState()) !== 'incomplete') return
  await router.replace({ path: '/setup/profile', query: loginRedirectQuery(fullPath) })
}
