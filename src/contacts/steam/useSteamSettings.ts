// The linked Steam account and what the user shows of it.
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { TextKey } from '@/catalogue/shape'
import { RequestError } from '@/core/errors'
import { webAddress } from '@/core/openExternal'
import { isPhone } from '@/core/platform/device'
import { holdSession } from '@/core/session/generation'
import type { SteamGame, SteamProfile, SteamShowcaseItem } from '@/data/types'
import { fieldsOf } from '@/data/wireFields'
import * as steam from './steamApi'

export const mostFavorites = 3
export const mostShown = 8
/**
 * One question each two seconds for three minutes makes at most about 90 for one linking.
 */
const pollMs = 2000
const linkMs = 180_000

const reasons: Record<string, TextKey> = {
  steam_disabled: 'messenger.steam.disabled',
  steam_private: 'messenger.steam.errorPrivate',
  steam_rate_limited: 'messenger.steam.errorRateLimited',
  steam_upstream: 'messenger.steam.errorUpstream',
  steam_already_linked: 'messenger.steam.errorAlreadyLinked',
  not_found: 'messenger.steam.errorNotLinked',
}
/**
 * Only a `RequestError` carries the service's code. Anything else, such as a refused window, has
 * none and ends up as the generic message.
 */
const codeOf = (error: unknown): unknown =>
  error instanceof RequestError ? fieldsOf(error.response?.data)?.code : undefined
const steamErrorKey = (error: unknown): TextKey =>
  reasons[String(codeOf(error))] ?? 'messenger.steam.errorGeneric'

/** Opens empty, as browsers refuse a window that comes later than the tap. The page in it must not steer this one. */
function openWindow(): Window {
  const page = window.open('', '_blank')
  if (!page) throw new Error('The sign-in window was refused')
  // Cut by hand because the `noopener` feature would make `window.open` return null, and
  // `startLink` needs the window to send it on or close it.
  page.opener = null
  return page
}

/**
 * Must be called inside an effect scope, since leaving that scope gives up a linking that still
 * waits. The lists and the profile are shallow refs: replace them whole, as a change inside them
 * would not be noticed.
 */
export function useSteamSettings() {
  const profile = shallowRef<SteamProfile | null>(null)
  const library = shallowRef<SteamGame[]>([])
  const inventory = shallowRef<SteamShowcaseItem[]>([])
  const inventoryAppId = ref<number | null>(null)
  const errorKey = ref<TextKey | null>(null)
  const isLoading = ref(false)
  const isLinking = ref(false)
  const isSaving = ref(false)
  const isLibraryLoading = ref(false)
  const isInventoryLoading = ref(false)

  const favorites = computed(() => profile.value?.favorite_games ?? [])
  const isFull = computed(() => favorites.value.length >= mostFavorites)
  // Does nothing while no profile is loaded, so a late answer cannot build one out of a few
  // fields.
  const change = (fields: Partial<SteamProfile>) => {
    if (profile.value) profile.value = { ...profile.value, ...fields }
  }

  /** Answers whether it worked; if not, the error says why, unless it is about something left behind. */
  async function run(
    flag: { value: boolean },
    work: () => Promise<void>,
    isCurrent = holdSession(),
  ): Promise<boolean> {
    flag.value = true
    errorKey.value = null
    try {
      await work()
      return true
    } catch (error) {
      // `isCurrent` was taken when the run began, so work from an earlier session, or for a game
      // no longer chosen, fails without a message here.
      if (isCurrent()) errorKey.value = steamErrorKey(error)
      if (codeOf(error) === 'steam_disabled') profile.value = null
      return false
    } finally {
      // A run that was overtaken leaves the flag alone, because the newer one is still loading
      // under it and will clear it.
      if (isCurrent()) flag.value = false
    }
  }

  // Linking

  /** Changes with each attempt: one that was given up must not end or answer the next. */
  let attempt: symbol | null = null
  // Also stops the polling: `isCurrent` compares with the symbol of its own attempt, and null
  // never matches it.
  function cancelLink(): void {
    attempt = null
    isLinking.value = false
  }
  onScopeDispose(cancelLink)

  async function startLink(): Promise<void> {
    if (isLinking.value) return
    const mine = (attempt = Symbol())
    const isCurrent = () => attempt === mine
    isLinking.value = true
    errorKey.value = null
    let page: Window | undefined
    try {
      // Has to stay ahead of the first `await`, while the browser still counts this as part of the
      // tap.
      if (!isPhone()) page = openWindow()
      const address = webAddress(await steam.startSteamLink())
      if (!address) throw new Error('Not a web address')
      // Closing the window by hand gives up the linking. `cancelLink` makes `isCurrent` false, so
      // the next line returns before any address is opened or polling starts.
      if (page?.closed && isCurrent()) cancelLink()
      if (!isCurrent()) return page?.close()
      // A phone leaves addresses of others to the system's browser.
      ;(page ?? window).location.href = address
      // `waitForLink` answers false both when time runs out and when the attempt was given up;
      // only the first deserves a message.
      if (!(await waitForLink(isCurrent)) && isCurrent()) errorKey.value = 'messenger.steam.linkTimeout'
    } catch (error) {
      page?.close()
      if (isCurrent()) errorKey.value = steamErrorKey(error)
    }
    if (isCurrent()) cancelLink()
  }

  // Asks for the own profile until it has a link. The attempt is checked after each `await`, since
  // it may have been cancelled during the pause or the request.
  async function waitForLink(isCurrent: () => boolean): Promise<boolean> {
    const deadline = Date.now() + linkMs
    while (Date.now() < deadline) {
      await new Promise((resolve) => setTimeout(resolve, pollMs))
      if (!isCurrent()) return false
      // A failed request counts as "not linked yet", so a short loss of connection does not end
      // the wait before the deadline.
      const answer = await steam.fetchSteamProfile().catch(() => null)
      if (!isCurrent()) return false
      if (answer?.link) {
        profile.value = answer
        return true
      }
    }
    return false
  }

  async function setFavorites(appids: number[]): Promise<void> {
    await run(isSaving, async () => change({ favorite_games: await steam.saveSteamFavoriteGames(appids) }))
  }

  return {
    profile,
    link: computed(() => profile.value?.link ?? null),
    showcase: computed(() => profile.value?.showcase ?? []),
    favorites,
    isFull,
    library,
    inventory,
    inventoryAppId,
    errorKey,
    isLoading,
    isLinking,
    isSaving,
    isLibraryLoading,
    isInventoryLoading,

    load: () => run(isLoading, async () => void (profile.value = await steam.fetchSteamProfile())),
    startLink,
    cancelLink,
    unlink: () =>
      run(isSaving, async () => {
        // Comes first: if the service refuses, the throw skips the lines below and what is shown
        // stays as it was.
        await steam.unlinkSteam()
        change({ link: null, showcase: [], favorite_games: [] })
        // `loadLibrary` does not ask again while there are games here, so without this the next
        // account linked would show those of the last one.
        library.value = []
        inventory.value = []
        inventoryAppId.value = null
      }),
    async loadLibrary(): Promise<void> {
      if (isLibraryLoading.value || library.value.length) return
      await run(isLibraryLoading, async () => void (library.value = await steam.fetchSteamLibrary()))
    },
    async loadInventory(appid: number): Promise<void> {
      inventoryAppId.value = appid
      inventory.value = []
      // When game 1 is chosen and then game 2, a late answer or error for game 1 is dropped, and
      // the loading flag waits for game 2.
      const isCurrent = () => inventoryAppId.value === appid
      const load = async () => {
        const items = await steam.fetchSteamInventory(appid)
        if (isCurrent()) inventory.value = items
      }
      await run(isInventoryLoading, load, isCurrent)
    },
    async saveShowcase(items: SteamShowcaseItem[]): Promise<boolean> {
      // Answers false without asking the service and without setting an error, so the caller has
      // to say why.
      if (items.length > mostShown) return false
      return run(isSaving, async () => change({ showcase: await steam.saveSteamShowcase(items) }))
    },
    refreshPrices: () =>
      run(isSaving, async () => change({ showcase: await steam.refreshSteamShowcasePrices() })),
    async toggleFavorite(appid: number): Promise<void> {
      const appids = favorites.value.map((game) => game.appid)
      // Taking one out is handled before the limit, so it works with all three places filled. A
      // fourth is refused with a message and nothing is sent.
      if (appids.includes(appid)) return setFavorites(appids.filter((id) => id !== appid))
      if (isFull.value) errorKey.value = 'messenger.steam.gamesLimit'
      else await setFavorites([...appids, appid])
    },
  }
}
