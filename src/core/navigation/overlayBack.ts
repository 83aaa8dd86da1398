// Back closes the topmost open overlay instead of leaving the page. For that the browser's history holds one step for
// each open overlay, with the page's own address. The steps are counted, not tied to an overlay: a menu that closes
// while a sheet opens hands its step on, and the history does not move at all.
import { nextTick, onScopeDispose, watch, type Ref } from 'vue'
import { isNavigationFailure, NavigationFailureType, START_LOCATION, type Router } from 'vue-router'
import { waitAtMost } from '../async'

interface Overlay {
  isOpen: () => boolean
  close: () => void
  /** Holds what nobody has done with: only its user closes it. */
  isKept: boolean
}

interface Marker {
  steps: number
  /** A page that replaces another inherits its history state, and with it a marker that is not its own. */
  page: string
}

/** Slow phones take over a second for a step. If a browser never takes it, a navigation goes ahead after this time. */
export const longestStepMs = 5000

const overlays: Overlay[] = []
/** Those that were open when another page was asked for. What is still open then lies over that page. */
const aside: Overlay[] = []

/** The steps that the history held when we last looked */
let held = 0
/** How many of them the browser still has to take back for us. Until then the history is left alone. */
let owed = 0
const whenTaken: (() => void)[] = []
/** Where Back or Forward leads to. What that page has open, and how many steps it needs, shows once it is there. */
let arrivingAt: string | null = null
/** When the page last began to unload; the browser may have stayed all the same. */
let leftAt = -Infinity

const markerOf = (state: unknown): Marker | undefined =>
  (state as { __overlayBack?: Marker } | null)?.__overlayBack

function stepsHere(): number {
  const marker = markerOf(history.state)
  return marker?.page === location.href ? marker.steps : 0
}

/** Gives the history as many steps as there are open overlays. */
function settleHistory(): void {
  if (arrivingAt) return
  held = stepsHere()
  if (owed) return
  if (held > overlays.length) {
    // In the middle of a reload a step would load the page once more. The next page takes it.
    if (performance.now() < leftAt + longestStepMs) return
    owed = held - overlays.length
    history.go(-owed)
  }
  while (held < overlays.length) {
    held += 1
    const marker: Marker = { steps: held, page: location.href }
    history.pushState({ ...history.state, __overlayBack: marker }, '')
  }
}

function putBack(before: Overlay[], settle = settleHistory): void {
  overlays.push(...before.splice(0).filter((overlay) => overlay.isOpen() && !overlays.includes(overlay)))
  settle()
}

/**
 * What the browser's Back and Forward do to the overlays; `samePage` when only their own steps were taken. It makes no
 * difference whose step arrives first: so many are ours, and each one more closes an overlay.
 */
function onStep(samePage: boolean): void {
  if (samePage && arrivingAt) return // counted once the page is there
  const taken = samePage ? Math.max(0, held - stepsHere()) : Infinity
  const asked = taken > owed ? overlays.splice(-(taken - owed)) : []
  owed = Math.max(0, owed - taken)
  for (const overlay of [...asked].reverse()) overlay.close()
  // One that is busy stays open, and the next Back must not leave the page instead.
  if (samePage) void nextTick(() => putBack(asked))
  else {
    aside.push(...asked)
    held = stepsHere()
    arrivingAt = location.href
  }
  settleHistory()
  if (!owed) for (const go of whenTaken.splice(0)) go()
}

/**
 * Lets Back close the calling overlay, as often as `open` is true, by calling `close`. `isKept`: nobody else does, as
 * something would be lost.
 */
export function useHistoryBackClose(open: Readonly<Ref<boolean>>, close: () => void, isKept = false): void {
  const overlay: Overlay = { close, isOpen: () => open.value, isKept }

  function leave(): void {
    const index = overlays.indexOf(overlay)
    if (index < 0) return
    overlays.splice(index, 1)
    void nextTick(settleHistory)
  }

  watch(
    open,
    (isOpen) => {
      if (!isOpen) return leave()
      overlay.isKept = isKept
      overlays.push(overlay)
      void nextTick(settleHistory)
    },
    { immediate: true },
  )
  onScopeDispose(() => {
    overlay.isOpen = () => false
    leave()
  })
}

/** Completes when no closed overlay has a step left in the history. */
async function overlayStepsTaken(): Promise<void> {
  await nextTick()
  settleHistory()
  if (owed) await waitAtMost(longestStepMs, new Promise<void>((resolve) => whenTaken.push(resolve)))
}

/**
 * For a navigation that takes away the page under what is still open, which stays on screen until then. Otherwise the
 * page's own entry would stay in the history, and Back would lead to it.
 */
export async function withoutOverlaySteps(navigate: () => Promise<unknown>): Promise<void> {
  aside.push(...overlays.splice(0))
  await overlayStepsTaken()
  try {
    await navigate()
  } finally {
    void nextTick(() => putBack(aside)) // it may have been refused
  }
}

/** Escape does what Back does. Whoever takes the key for something of their own prevents its default. */
function onKey(event: KeyboardEvent): void {
  if (event.key === 'Escape' && !event.isComposing && !event.defaultPrevented) overlays.at(-1)?.close()
}

/** Whoever has written or chosen something in an overlay would lose it. */
function onFill({ type, target }: Event): void {
  const top = overlays.at(-1)
  if (top && (type === 'input' || (target as Element).closest('[role=checkbox]'))) top.isKept = true
}

/** For what is asked for from outside the app: it must not open under what was left open. */
export function closeOverlays(): void {
  for (const overlay of [...overlays].reverse()) {
    if (overlay.isKept) return // it may belong to what lies below
    overlay.close()
  }
}

export const hasOpenOverlays = (): boolean => overlays.length > 0

/**
 * Keeps the steps of overlays apart from the router's navigations. Call it right after the router is made: the router
 * takes up its history with the first navigation.
 */
export function keepOverlayStepsFrom(router: Router): void {
  addEventListener('keydown', onKey)
  for (const type of ['input', 'click']) addEventListener(type, onFill, true)
  // iPhones tell of the second one only.
  for (const event of ['beforeunload', 'pagehide'])
    addEventListener(event, () => void (leftAt = performance.now()))
  const { history } = router.options
  const listen = history.listen.bind(history)
  history.listen = (callback) =>
    listen((to, from, step) => {
      const samePage = to === from && step.delta === 0
      onStep(samePage)
      // For the page it is on the router would run its guards again and drop a navigation that is under way.
      if (!samePage) callback(to, from, step)
    })

  // "Close the menu and go to a page" in one tap: the menu's step back, arriving late, would take the page away again. So
  // would that of a menu closed while the page loads: this is the last moment before the page is entered.
  router.beforeResolve(async (_to, from) => {
    if (from !== START_LOCATION) await overlayStepsTaken()
  })
  router.afterEach((_to, _from, failure) => {
    if (isNavigationFailure(failure, NavigationFailureType.cancelled)) return // for the next one, which is under way
    if (failure) return void (arrivingAt = null)
    owed = 0
    void nextTick(() => {
      const hasArrived = arrivingAt === location.href
      arrivingAt = null
      // A page that was reloaded under an open overlay has a step too many.
      putBack(aside, hasArrived ? () => onStep(true) : settleHistory)
    })
  })
  router.onError(() => void (arrivingAt = null))
}
