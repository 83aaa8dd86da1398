// Back closes the topmost open overlay instead of leaving the page. For that the browser's history holds one step for
// each open overlay, with the page's own address. The steps are counted, not tied to an overlay: a menu that closes
// while a sheet opens hands its step on, and the history does not move at all.
import { nextTick, onScopeDispose, watch, type Ref } from 'vue'
import { START_LOCATION, type Router } from 'vue-router'

interface Overlay {
  isOpen: () => boolean
  close: () => void
}

interface Marker {
  steps: number
  /** A page that replaces another inherits its history state, and with it a marker that is not its own. */
  page: string
}

const longestStepMs = 300

const overlays: Overlay[] = []

/** The step back that we asked the browser for and that has not arrived yet. */
let pendingStep: { arrived: Promise<void>; arrive: () => void } | undefined

const markerOf = (state: unknown): Marker | undefined =>
  (state as { __overlayBack?: Marker } | null)?.__overlayBack

function stepsHere(): number {
  const marker = markerOf(history.state)
  return marker?.page === location.href ? marker.steps : 0
}

/** Gives the history as many steps as there are open overlays. */
function settleHistory(): void {
  if (pendingStep) return
  const steps = stepsHere()
  if (steps > overlays.length) stepBack(steps - overlays.length)
  for (let step = steps + 1; step <= overlays.length; step += 1) {
    const marker: Marker = { steps: step, page: location.href }
    history.pushState({ ...history.state, __overlayBack: marker }, '')
  }
}

function stepBack(steps: number): void {
  let arrive = () => {}
  const arrived = new Promise<void>((resolve) => {
    arrive = () => {
      clearTimeout(timer)
      pendingStep = undefined
      resolve()
    }
  })
  const timer = setTimeout(arrive, longestStepMs)
  pendingStep = { arrived, arrive }
  history.go(-steps)
}

/** What the browser's Back and Forward do to the overlays; `samePage` when only their own steps were taken. */
function onStep(samePage: boolean): void {
  if (samePage && pendingStep) pendingStep.arrive()
  else {
    const asked = overlays.splice(samePage ? stepsHere() : 0)
    for (const overlay of asked.toReversed()) overlay.close()
    // One that is busy stays open, and the next Back must not leave the page instead.
    if (samePage)
      void nextTick(() => {
        overlays.push(...asked.filter((overlay) => overlay.isOpen() && !overlays.includes(overlay)))
        settleHistory()
      })
  }
  settleHistory()
}

/** Lets Back close the calling overlay, as often as `open` is true, by calling `close`. */
export function useHistoryBackClose(open: Readonly<Ref<boolean>>, close: () => void): void {
  const overlay: Overlay = { close, isOpen: () => open.value }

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
export async function overlayStepsTaken(): Promise<void> {
  await nextTick()
  settleHistory()
  await pendingStep?.arrived
}

/**
 * For a navigation that replaces the page under what is still open, which stays on screen until then. Otherwise the page's
 * own entry would stay in the history, and Back would lead to it.
 */
export async function withoutOverlaySteps(navigate: () => Promise<unknown>): Promise<void> {
  const open = overlays.splice(0)
  await overlayStepsTaken()
  try {
    await navigate()
  } catch (error) {
    overlays.push(...open)
    settleHistory()
    throw error
  }
}

/** Escape does what Back does. Whoever takes the key for something of their own prevents its default. */
function onKey(event: KeyboardEvent): void {
  if (event.key === 'Escape' && !event.isComposing && !event.defaultPrevented) overlays.at(-1)?.close()
}

export const hasOpenOverlays = (): boolean => overlays.length > 0

/**
 * Keeps the steps of overlays apart from the router's navigations. Call it right after the router is made: the router
 * takes up its history with the first navigation.
 */
export function keepOverlayStepsFrom(router: Router): void {
  addEventListener('keydown', onKey)
  const { history } = router.options
  const listen = history.listen.bind(history)
  history.listen = (callback) =>
    listen((to, from, step) => {
      const samePage = to === from && step.delta === 0
      onStep(samePage)
      // For the page it is on the router would run its guards again and drop a navigation that is under way.
      if (!samePage) callback(to, from, step)
    })

  // "Close the menu and go to a page" in one tap: the menu's step back, arriving late, would take the page away again.
  router.beforeEach(async (_to, from) => {
    if (from !== START_LOCATION) await overlayStepsTaken()
  })
  // A page that was reloaded under an open overlay has a step too many.
  router.isReady().then(settleHistory, () => {})
}
