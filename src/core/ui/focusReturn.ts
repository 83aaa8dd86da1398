// Keys must always reach something: when what had the focus is gone, it goes to what stands in its place.
import { nextTick, onScopeDispose } from 'vue'

/** Answers false to leave the keys to the field that was there before. */
type Focus = (isWriting: boolean) => unknown
/** The newest first */
const typingPlaces: Focus[] = []

/** The calling component has the text field of the page: where its user goes on who has done with everything else, or is
 * writing already. */
export function useTypingPlace(focus: Focus): void {
  typingPlaces.unshift(focus)
  onScopeDispose(() => typingPlaces.splice(typingPlaces.indexOf(focus), 1))
}

export const goToTypingPlace = (isWriting = false): void =>
  void typingPlaces.some((focus) => focus(isWriting) !== false)

/** Is still seen while it goes, and would take the keys along. */
const isLeaving = (element: Element | null): boolean => !!element?.closest('[class*="-leave-active"]')

/** Answers whether the keys have a place now: a layer that covers the element keeps them for itself. */
function take(element: Element | null): boolean {
  if (isLeaving(element)) return false
  const before = document.activeElement
  if (element instanceof HTMLElement) element.focus({ preventScroll: true })
  const { activeElement, body } = document
  return activeElement !== body && (activeElement === element || activeElement !== before)
}

/** On a phone a field would bring up a keyboard that nobody asked for. */
const takeIfCheap = (element: Element): boolean =>
  (!element.matches('input, textarea') || matchMedia('(hover: hover)').matches) && take(element)

/** For a layer that takes the focus: answers what gives it back, or says that nothing has taken it. */
export function rememberFocus(layer?: Element | null): () => boolean {
  const opener = document.activeElement
  /** Stays open: what it covers has no part in the keys. */
  const dialog = opener?.closest('[role=dialog]')
  const stops = () => {
    const all = (dialog ?? document).querySelectorAll('a[href], button, input, textarea, [tabindex]')
    return [...all].filter((element) => !layer?.contains(element) && !isLeaving(element))
  }
  const all = stops()
  const place = all.findIndex((element) => element === opener)

  return () => {
    if (take(opener)) return true
    const before = document.activeElement
    if (!dialog) goToTypingPlace()
    if (document.activeElement !== before) return true
    if (place < 0) return false
    const left = stops()
    const next = all.slice(0, place).findLast((element) => left.includes(element))
    const start = next ? left.indexOf(next) + 1 : 0
    return [...left.slice(start), ...left.slice(0, start).reverse()].some(takeIfCheap)
  }
}

/** For what may take away the button that asked for it: the keys go on from what comes to stand in its place. */
export async function keepFocusThrough(change: () => unknown): Promise<void> {
  const giveBack = rememberFocus()
  const watching = new AbortController()
  let hasGoneOn = false
  for (const type of ['keydown', 'pointerdown'])
    addEventListener(type, () => (hasGoneOn = true), { capture: true, signal: watching.signal })
  try {
    await change()
    await nextTick()
  } finally {
    watching.abort()
  }
  if (!hasGoneOn) giveBack()
}

/** What was pressed has gone with its page: the next one is read, and walked, from its heading. */
export function startAtHeading(page: ParentNode): void {
  const heading = page.querySelector('h1')
  if (!heading || document.activeElement !== document.body) return
  heading.tabIndex = -1
  heading.focus({ preventScroll: true })
}

/** The browser takes the focus from a button that waits for an answer. With the answer it comes back: whoever pressed it may
 * want to press it again. */
export function returnFocusAfterWaiting(): void {
  let last: EventTarget | null = null
  document.addEventListener('focusin', ({ target }) => (last = target))
  new MutationObserver((changes) => {
    const isBack = changes.some(({ target }) => target === last && target instanceof HTMLButtonElement)
    if (isBack && document.activeElement === document.body) take(last as HTMLButtonElement)
  }).observe(document, { subtree: true, attributeFilter: ['disabled'] })
}

/** Writes or pastes */
export function isWriting({ key, keyCode, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  const isCommand = metaKey || (ctrlKey && !altKey) // both together are AltGr
  return isCommand ? keyCode === 86 : key.length === 1 // V, whatever the keyboard's language
}

/** A press that opens a menu takes the focus from nobody. Only a field has it before its menu pastes there. */
export function keepFocusFromMenus(): void {
  const keep = (event: MouseEvent) => {
    if (event.button === 2 && !(event.target as Element).matches('input, textarea')) event.preventDefault()
  }
  document.addEventListener('mousedown', keep, true)
}

const layers = '[role=dialog], [role=alertdialog], [role=menu]'

/** Whoever has clicked something writes on: what reaches no field goes to the one beside it, or to that of the page. */
export function bringLettersHome(): void {
  /**
   * From one thing to the next by key, or by a screen reader, whose keys don't come here: what has the focus is what is
   * meant, and the space presses it.
   */
  let isStepping = true
  document.addEventListener('pointerdown', () => (isStepping = false), true)
  document.addEventListener('keydown', (event) => {
    const { target, key, defaultPrevented } = event
    const isSpace = key === ' '
    if (key === 'Tab' || key.startsWith('Arrow')) isStepping = true
    if (defaultPrevented || !isWriting(event) || !(target instanceof HTMLElement)) return
    if (target.matches('input, textarea, select, audio, video') || (isSpace && isStepping)) return
    const layer = target.closest(`form, ${layers}`)
    const field = layer?.querySelector('textarea')
    if (field) takeIfCheap(field)
    else if (!layer) goToTypingPlace(!isSpace)
    else if (isSpace) return // nobody writes there
    if (isStepping || document.activeElement !== target || !target.matches('a, button')) return
    // The spaces that follow would press what was clicked.
    target.blur()
    target.closest<HTMLElement>(layers)?.focus({ preventScroll: true })
  })
}
