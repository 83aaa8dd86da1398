// How much of the screen's bottom the software keyboard covers, or a panel that takes its place.
import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import {
  keyboardAnimMs,
  moveInset,
  setInset,
  setKeyboardAnimMs,
  setRootVariable,
  settleInset,
} from './keyboardMotion'
import { readLocal, writeLocal } from '../localStore'
import { isPhone, platform } from '../platform/device'
import { hideNativeKeyboard, listenToKeyboard } from '../platform/keyboard'

export { keyboardAnimMs, onKeyboardPhase } from './keyboardMotion'

const durationKey = 'parlivo.kbAnimMs'
const panelKey = 'parlivo.kbPanelPx'

/** A browser's own bars cover some of the screen too; only what is taller is a keyboard. */
const browserKeyboardPx = 80
/** A keyboard that comes up a little lower than before (no suggestions yet) keeps its old height, or the page jumps. */
const snapPx = 64
/** A keyboard of an upright phone would cover all of one that was turned sideways. */
const largestPanelShare = 0.6
/** Android reports each height on the way to the last one. */
const quietMs = 120
const quietWhileShowingMs = 60
/** A panel keeps its place for this long when the keyboard is about to take it. */
const handOverMs = 450

const visible = ref(false)
const inset = ref(0)

let keyboardHeight = 0
let settledKeyboardHeight = 0
let panelHeight = 300
let openPanelHeight = 0
/** Learned under an open panel, which keeps its height until it closes. */
let nextPanelHeight: number | null = null
/** The window's height without the keyboard. */
let baseline = 0
let showStartedAt = 0
let hiddenByApp = false
let started = false

const dismissedCallbacks = new Set<() => void>()

/** Chromium's keyboard. Asked to lie over the page, it no longer shrinks the visible part but tells what it covers. */
interface VirtualKeyboard extends EventTarget {
  overlaysContent: boolean
  readonly boundingRect: DOMRectReadOnly
}
const virtualKeyboard = () => (navigator as { virtualKeyboard?: VirtualKeyboard }).virtualKeyboard

/** One timer for one purpose: starting it again replaces what was planned. */
function createTimer() {
  let id: ReturnType<typeof setTimeout> | undefined
  const cancel = () => clearTimeout(id)
  const start = (ms: number, run: () => void) => {
    cancel()
    id = setTimeout(run, ms)
  }
  return { start, cancel }
}
const reportTimer = createTimer()
const rotationTimer = createTimer()
const handOverTimer = createTimer()

function readNumber(key: string): number | null {
  const value = Number(readLocal(key))
  return value > 0 ? value : null
}

function log(label: string, detail?: string): void {
  const view = window.visualViewport
  const round = (value: number | undefined) => (value === undefined ? '—' : Math.round(value))
  console.log(
    `[KB] ${label}${detail ? ` (${detail})` : ''}: inner=${innerHeight} vv=${round(view?.height)}` +
      ` vvTop=${round(view?.offsetTop)} pageTop=${Math.round(scrollY)} inset=${inset.value}` +
      ` kb=${keyboardHeight} vkApi=${virtualKeyboard() ? 'да' : 'нет'}`,
  )
}

function learnPanelHeight(height: number): void {
  if (height <= 0 || height === panelHeight) return
  if (openPanelHeight > 0) {
    nextPanelHeight = height
    return
  }
  panelHeight = Math.round(height)
  setRootVariable('--kb-panel-h', `${panelHeight}px`)
  writeLocal(panelKey, String(panelHeight))
}

function learnDuration(ms: number): void {
  setKeyboardAnimMs(ms)
  writeLocal(durationKey, String(keyboardAnimMs()))
}

function applyInset({ animated, hiding = false }: { animated: boolean; hiding?: boolean }): void {
  const shrunk = Math.max(0, baseline - innerHeight)
  const next = Math.max(0, Math.round(Math.max(keyboardHeight, openPanelHeight) - shrunk))
  if (next === inset.value) return
  const previous = inset.value
  inset.value = next
  const settled = () => {
    if (keyboardHeight > 0) settledKeyboardHeight = keyboardHeight
  }
  if (animated) return moveInset(previous, next, hiding, settled)
  setRootVariable('--kb-reserve-anim', '0s')
  settled()
  settleInset(next)
}

/** It leaves the chat in sight, also once the phone is turned. */
function fitPanel(isOpen: boolean): void {
  openPanelHeight = isOpen ? Math.min(panelHeight, Math.round(largestPanelShare * baseline)) : 0
  if (isOpen) setRootVariable('--kb-panel-h', `${openPanelHeight}px`)
}

function setKeyboardHeight(height: number): void {
  keyboardHeight = height
  visible.value = height > 0
  if (height <= 0) return
  learnPanelHeight(height)
  hiddenByApp = false
}

const movement = (height?: number, duration?: number) => `h=${height ?? '—'} d=${duration ?? '—'}`

function willShow(height = 0, duration = 0): void {
  handOverTimer.cancel()
  showStartedAt = Date.now()
  if (height <= 0) return
  reportTimer.cancel()
  if (duration > 0) learnDuration(duration)
  const rounded = Math.round(height)
  const isSettledOne = rounded < settledKeyboardHeight && settledKeyboardHeight - rounded <= snapPx
  setKeyboardHeight(isSettledOne ? settledKeyboardHeight : rounded)
  applyInset({ animated: true })
}

function didShow(): void {
  // Only iOS leaves the duration out.
  if (showStartedAt && platform() === 'ios') learnDuration(Date.now() - showStartedAt)
  showStartedAt = 0
}

function willHide(duration = 0): void {
  reportTimer.cancel()
  if (duration > 0) setKeyboardAnimMs(duration)
  if (visible.value && !hiddenByApp) dismissedCallbacks.forEach((callback) => callback())
  setKeyboardHeight(0)
  applyInset({ animated: true, hiding: true })
}

function didHide(): void {
  setKeyboardHeight(0)
  applyInset({ animated: false })
}

function takeReport(reported: number): void {
  const height = Math.max(0, Math.round(reported))
  if (height === keyboardHeight) return
  log('высота IME из вставок', `${height}px`)
  const hiding = height === 0
  if (hiding)
    keyboardHeight = 0 // "will hide" tells whether the keyboard still counts as shown
  else setKeyboardHeight(height)
  if (openPanelHeight === 0) applyInset({ animated: true, hiding })
}

function onReport(height: number): void {
  if (height <= 0 && keyboardHeight > 0) {
    reportTimer.cancel()
    return takeReport(0)
  }
  const quiet = showStartedAt ? keyboardAnimMs() + quietWhileShowingMs : quietMs
  reportTimer.start(quiet, () => takeReport(height))
}

function refreshBaseline(): void {
  if (!visible.value) baseline = innerHeight
}

function trackPhone(): void {
  const onRotation = () =>
    rotationTimer.start(quietMs, () => {
      baseline = innerHeight
      fitPanel(openPanelHeight > 0)
      applyInset({ animated: false })
    })
  window.addEventListener('resize', refreshBaseline)
  if (screen.orientation) screen.orientation.addEventListener('change', onRotation)
  else window.addEventListener('orientationchange', onRotation)
  listenToKeyboard({
    willShow: (height, duration) => {
      log('клавиатура показана', movement(height, duration))
      willShow(height, duration)
    },
    didShow,
    willHide: (height, duration) => {
      log('клавиатура убрана', movement(height, duration))
      willHide(duration)
    },
    didHide,
    inset: onReport,
  })
}

/** Others tell nothing about their keyboard, but what it covers is missing from the visible part of the page. */
function measureInBrowser(): void {
  refreshBaseline()
  fitPanel(openPanelHeight > 0)
  const view = window.visualViewport
  // Zoomed in, the view is smaller as well: its size at scale 1 counts.
  const missing = view ? innerHeight - view.height * view.scale - view.offsetTop : 0
  keyboardHeight = Math.round(Math.max(0, missing, virtualKeyboard()?.boundingRect.height ?? 0))
  visible.value = keyboardHeight > browserKeyboardPx
  const next = Math.max(keyboardHeight, openPanelHeight)
  if (next === inset.value) return
  setRootVariable('--kb-reserve-anim', next > inset.value ? 'var(--kb-anim)' : '0s')
  inset.value = next
  setInset(next)
}

function startTracking(): void {
  if (started || typeof window === 'undefined') return
  started = true
  baseline = innerHeight
  setKeyboardAnimMs(readNumber(durationKey) ?? keyboardAnimMs())
  panelHeight = readNumber(panelKey) ?? panelHeight
  setRootVariable('--kb-panel-h', `${panelHeight}px`)
  const chromium = virtualKeyboard()
  if (chromium) chromium.overlaysContent = true
  window.visualViewport?.addEventListener('scroll', () => log('панорамирование'))
  if (isPhone()) return trackPhone()
  chromium?.addEventListener('geometrychange', measureInBrowser)
  window.visualViewport?.addEventListener('resize', measureInBrowser)
  window.visualViewport?.addEventListener('scroll', measureInBrowser)
  window.addEventListener('resize', measureInBrowser)
}

export function useKeyboardVisible(): Readonly<Ref<boolean>> {
  startTracking()
  return readonly(visible)
}

/** Pixels at the bottom of the screen that are covered. */
export function useKeyboardInset(): Readonly<Ref<number>> {
  startTracking()
  return readonly(inset)
}

/**
 * The keyboard lies over the page. Once it has arrived, the field in this part of the page comes up from under it, with
 * its button where there is room, and stays in sight while it grows.
 */
export function useFieldInSight(part: () => Element | null): void {
  const isVisible = useKeyboardVisible()
  const show = () => {
    const field = document.activeElement
    if (!isVisible.value || !field || !part()?.contains(field)) return
    if (document.querySelector('.kb-shifted .kb-shift')) return void requestAnimationFrame(show) // it is still moving
    const form = field.closest('form')
    // A longer one would leave the place to which somebody has scrolled.
    if (form && form.clientHeight < innerHeight - inset.value) form.scrollIntoView({ block: 'nearest' })
    // What is found stands below the field.
    field.scrollIntoView({ block: field.matches('[type=search]') ? 'start' : 'nearest' })
  }
  watch(isVisible, () => setTimeout(show, keyboardAnimMs()))
  document.addEventListener('input', show)
  onScopeDispose(() => document.removeEventListener('input', show))
}

/** When the user, and not `hideKeyboard`, puts the keyboard away. Ends with the calling component. */
export function onKeyboardDismissed(callback: () => void): void {
  dismissedCallbacks.add(callback)
  onScopeDispose(() => dismissedCallbacks.delete(callback))
}

/**
 * A panel takes the keyboard's place, or leaves it. `keepUntilKeyboard`: the keyboard comes up where the panel was, so
 * that nothing may move in between.
 */
export function setKeyboardPanelOpen(open: boolean, { keepUntilKeyboard = false } = {}): void {
  startTracking()
  if (!open && nextPanelHeight !== null) {
    const learned = nextPanelHeight
    nextPanelHeight = null
    openPanelHeight = 0
    learnPanelHeight(learned)
  }
  fitPanel(open)
  handOverTimer.cancel()
  if (!open && keepUntilKeyboard) handOverTimer.start(handOverMs, () => applyInset({ animated: true }))
  else applyInset({ animated: true })
}

export function hideKeyboard(): void {
  hiddenByApp = true
  const field = document.activeElement // anything else may keep the focus
  if (field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement) field.blur()
  void hideNativeKeyboard()
}
