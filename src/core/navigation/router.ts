import { createRouter, createWebHistory, START_LOCATION } from 'vue-router'
import { installAuthGuard, loginRedirectQuery } from './guard'
import { loadTexts, t } from '../i18n'
import { loadNewVersion } from '../newVersion'
import { keepOverlayStepsFrom } from './overlayBack'
import { routes } from './routes'
import { getAuthProfileCompletionState } from '../session/useAuth'
import { toast } from '../ui/toast'

const retryMs = 2000

export const router = createRouter({ history: createWebHistory(), routes })
keepOverlayStepsFrom(router)
installAuthGuard(router)
// Behind the sign-in page, so that the next page opens at once. If it fails, that page asks again.
// Not before it is painted: that would hold it up.
const loadTextsAhead = () => void loadTexts().catch(() => undefined)
router.afterEach(() => requestAnimationFrame(() => setTimeout(loadTextsAhead)))

router.onError(async (_error, to) => {
  if (router.currentRoute.value === START_LOCATION) return void setTimeout(startAgain, retryMs, to.fullPath)
  if (!(await loadNewVersion(to.fullPath))) toast(t('messenger.connectivity.noNetwork'))
})

/** The line broke off while the first page was loading: nobody else would ever ask for it again. */
function startAgain(path: string): void {
  if (router.currentRoute.value === START_LOCATION) router.replace(path).catch(() => {}) // told above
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
