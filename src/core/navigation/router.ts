import { createRouter, createWebHistory, START_LOCATION } from 'vue-router'
import { installAuthGuard, loginRedirectQuery } from './guard'
import { loadTexts } from '../i18n'
import { canReload, tellMissing } from '../lateFiles'
import { keepOverlayStepsFrom } from './overlayBack'
import { routes } from './routes'
import { getSessionUserId } from '../session/generation'
import { getAuthProfileCompletionState } from '../session/useAuth'

const retryMs = 2000

export const router = createRouter({ history: createWebHistory(), routes })
keepOverlayStepsFrom(router)
installAuthGuard(router)
// Behind the sign-in page, so that signing in and the next page need nothing more. What fails is asked for again there.
// Not before the page is painted: that would hold it up.
const loadNext = () => void Promise.all([loadTexts(), import('axios')]).catch(() => undefined)
router.afterEach(() => requestAnimationFrame(() => setTimeout(loadNext)))

router.onError(async (_error, to) => {
  if (router.currentRoute.value === START_LOCATION) return void setTimeout(startAgain, retryMs)
  // Whoever is signed in may be on a call or sending something, which would go with the page.
  if (getSessionUserId() || !(await canReload())) await tellMissing()
  else location.assign(location.origin + to.fullPath)
})

/** The first page did not load: nobody else would ever ask for it again. */
async function startAgain(): Promise<void> {
  if (await canReload()) location.reload()
  else setTimeout(startAgain, retryMs)
}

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
