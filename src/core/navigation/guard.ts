import type { LocationQueryRaw, RouteLocationNormalized, RouteLocationRaw, Router } from 'vue-router'
import { checkTokenStatic, getAuthProfileCompletionState } from '../session/useAuth'

/** What takes the user back to the wanted page after signing in or completing the profile. */
export const loginRedirectQuery = (fullPath: string): LocationQueryRaw | undefined =>
  /^\/?$|^\/login($|\?)/.test(fullPath) ? undefined : { redirect: fullPath }

/** Only a path of our own leads back into the app; "//host" would name another site, and browsers read "/\host" alike. */
export const safeRedirectPath = (redirect: unknown): string =>
  typeof redirect === 'string' && /^\/(?!\s*[/\\])/.test(redirect) ? redirect : '/messenger'

async function decide(to: RouteLocationNormalized): Promise<RouteLocationRaw | true> {
  const signedIn = await checkTokenStatic()
  if (to.meta.requiresAuth && !signedIn) return { path: '/login', query: loginRedirectQuery(to.fullPath) }
  if (signedIn && to.path !== '/setup/profile' && (await getAuthProfileCompletionState()) === 'incomplete')
    return { path: '/setup/profile', query: loginRedirectQuery(to.fullPath) }
  if (to.meta.guestOnly && signedIn) return safeRedirectPath(to.query.redirect)
  return true
}

export const installAuthGuard = (router: Router): void => void router.beforeEach((to) => decide(to))
