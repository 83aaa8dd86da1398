// What a phone tells about its software keyboard: through the app's own plugin, which only Android has, or through the
// stock one.
import { Capacitor, registerPlugin, type PluginListenerHandle } from '@capacitor/core'
import { isFramedBySystem, isPhone, platform } from './device'
import { listenTo } from './listener'

export interface KeyboardEvents {
  willShow: (height: number | undefined, duration: number | undefined) => void
  didShow: () => void
  willHide: (height: number | undefined, duration: number | undefined) => void
  didHide: () => void
  /** The own plugin alone: what the system says the keyboard covers, also when it only changes its height. */
  inset: (height: number) => void
}

interface Movement {
  height?: number
  duration?: number
}

interface KeyboardInsetPlugin {
  getInset: () => Promise<{ height: number }>
  addListener: ((
    event: 'inset',
    callback: (event: { height: number }) => void,
  ) => Promise<PluginListenerHandle>) &
    ((
      event: 'imeWillShow' | 'imeDidShow' | 'imeWillHide' | 'imeDidHide',
      callback: (event: Movement | undefined) => void,
    ) => Promise<PluginListenerHandle>)
}

const KeyboardInset = registerPlugin<KeyboardInsetPlugin>('KeyboardInset')

// The module and not the plugin itself: a plugin answers to every name, "then" too, and awaiting it never ends.
const loadStock = () => import('@capacitor/keyboard')

/** Listens for as long as the app runs. */
export function listenToKeyboard(events: KeyboardEvents): void {
  if (Capacitor.isPluginAvailable('KeyboardInset')) {
    listenTo(() => KeyboardInset.addListener('imeWillShow', (e) => events.willShow(e?.height, e?.duration)))
    listenTo(() => KeyboardInset.addListener('imeDidShow', events.didShow))
    listenTo(() => KeyboardInset.addListener('imeWillHide', (e) => events.willHide(e?.height, e?.duration)))
    listenTo(() => KeyboardInset.addListener('imeDidHide', events.didHide))
    listenTo(() => KeyboardInset.addListener('inset', ({ height }) => events.inset(height)))
    KeyboardInset.getInset().then(
      ({ height }) => events.inset(height),
      () => {},
    )
  } else if (isPhone()) listenToStock(events).catch(() => {})
}

async function listenToStock({ willShow, didShow, willHide, didHide }: KeyboardEvents): Promise<void> {
  if (await isFramedBySystem()) return // the page gets smaller by itself
  const { Keyboard } = await loadStock()
  listenTo(() => Keyboard.addListener('keyboardWillShow', (e) => willShow(e.keyboardHeight, undefined)))
  listenTo(() => Keyboard.addListener('keyboardDidShow', didShow))
  listenTo(() => Keyboard.addListener('keyboardWillHide', () => willHide(undefined, undefined)))
  listenTo(() => Keyboard.addListener('keyboardDidHide', didHide))
}

export async function hideNativeKeyboard(): Promise<void> {
  if (!isPhone()) return
  try {
    await (await loadStock()).Keyboard.hide()
  } catch {
    // without the plugin, taking the focus away has to do
  }
}

/** Lets the page scroll under the keyboard and shows the bar above it, which holds "Done". */
export async function configureIosKeyboard(): Promise<void> {
  if (platform() !== 'ios') return
  try {
    const { Keyboard } = await loadStock()
    await Keyboard.setScroll({ isDisabled: false })
    await Keyboard.setAccessoryBarVisible({ isVisible: true })
  } catch {
    // the keyboard then behaves as the system has it
  }
}
