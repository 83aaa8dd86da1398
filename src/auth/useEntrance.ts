// The last steps of every way in: from the tokens to the page that somebody wanted to see.
import { onActivated, onBeforeUnmount, onDeactivated, shallowRef } from 'vue'
import { useRoute, useRouter, type RouteLocationNormalized } from 'vue-router'
import { safeRedirectPath } from '@/core/navigation/guard'
import { withoutOverlaySteps } from '@/core/navigation/overlayBack'
import { canReload } from '@/core/lateFiles'
import { useMessenger } from '@/core/messenger'
import type { AuthTokens } from '@/core/session/authApi'
import { isPageUsed } from '@/core/session/generation'
import { clearAuthState } from '@/core/session/signOut'
import { signInWith } from '@/core/session/useAuth'
import { startUserSession } from '@/core/session/userSession'

const home = '/messenger'

function loadAnew(address: string): Promise<never> {
  location.replace(address)
  return new Promise(() => {}) // the button stays busy until the page goes
}

/** This page cannot get a file of the client; one that is loaded anew can. */
const lacks = (file: Promise<unknown>) => file.then(() => false, canReload)

/** Hands the wanted page on to the next screen of the sign-in. */
export function redirectQuery({ query }: RouteLocationNormalized): { redirect: string } | undefined {
  const wanted = safeRedirectPath(query.redirect)
  return wanted === home ? undefined : { redirect: wanted }
}

export function useEntrance() {
  const route = useRoute()
  const router = useRouter()

  /** Signed in, but not inside yet: the next try goes on from here. */
  const halfway = shallowRef(false)
  let needsProfile = false

  let here = true
  onActivated(() => (here = true))
  onDeactivated(leave)
  onBeforeUnmount(leave)

  /** Turning back halfway signs out: the guard would let the user into a messenger that has not started. */
  async function turnBack(): Promise<void> {
    if (!halfway.value) return
    halfway.value = false
    await clearAuthState()
  }
  function leave(): void {
    here = false
    void turnBack()
  }

  /** For somebody whose tokens are stored. Fails when it does not work; the same call then tries again. */
  async function enter(setUpFirst = needsProfile): Promise<void> {
    needsProfile = setUpFirst
    halfway.value = true
    if (!here) return turnBack()
    const query = redirectQuery(route)
    const next = needsProfile ? { path: '/setup/profile', query } : (query?.redirect ?? home)
    const mustLoadAnew = isPageUsed() || (!needsProfile && (await lacks(useMessenger())))
    if (!here) return
    if (mustLoadAnew) return withoutOverlaySteps(() => loadAnew(router.resolve(next).href))
    if (!needsProfile && !(await startUserSession())) throw new Error('The session did not start')
    if (!here) return
    halfway.value = false // or leaving this screen would count as turning back
    try {
      await withoutOverlaySteps(() => router.replace(next))
    } catch (error) {
      halfway.value = here // the next page could not be loaded
      throw error
    }
  }

  /** Fails with the failure of `askForTokens`, or as `enter` does. */
  async function signIn(askForTokens: () => Promise<AuthTokens>): Promise<void> {
    if (halfway.value) return enter()
    // No request would ever leave this page.
    if (await lacks(import('axios'))) return withoutOverlaySteps(() => loadAnew(location.href))
    const tokens = await askForTokens()
    if (!here) return
    await signInWith(tokens)
    await enter(tokens.profile_required === true)
  }

  return { halfway, turnBack, enter, signIn }
}
