// What fingers and mouse do to a message.
import { createPinia } from 'pinia'
import { createApp, h, nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { sampleMessage } from '@/data/sampleRecords'
import { hiddenUserNameMarker } from '@/data/specialUsers'
import { voicePlaybackStore as player } from '@/messages/voicePlaybackStore'
import MessengerMessageBubble from './MessengerMessageBubble.vue'

/**
 * Names of the events the bubble has emitted, in order. show() starts a new list, so a test
 * compares everything since its last show().
 */
let happened: string[]
let unmount = () => {}
const row = () => document.querySelector<HTMLElement>('.message')!

/**
 * Mounts one bubble. The props come last and can replace or add handlers, while the fields go into
 * the message itself.
 */
function show(props: object = {}, fields: object = {}) {
  happened = []
  const note = (name: string) => () => happened.push(name)
  const app = createApp(() =>
    h(MessengerMessageBubble, {
      message: sampleMessage(fields),
      isOwn: false,
      currentUserId: 'ben',
      onOpenMenu: note('menu'),
      onReply: note('reply'),
      onToggleSelect: note('select'),
      onOpenStickerPack: note('pack'),
      onEnterSelection: note('selection'),
      onTextSelect: note('text'),
      ...props,
    }),
  )
  app.use(createPinia()).mount(document.body.appendChild(document.createElement('div')))
  unmount = () => app.unmount()
  vi.advanceTimersByTime(1) // Vue takes no notice of a click in the moment of drawing
}
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  unmount()
  document.body.replaceChildren()
  vi.useRealTimers()
})

/**
 * Imitates one finger. A touchstart is preceded by a pointerdown, as in a browser, and a touchend
 * carries no touches because the finger has left.
 */
function touch(type: string, x = 0, y = 0) {
  if (type === 'touchstart') row().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  const event = new Event(type, { bubbles: true, cancelable: true })
  row().dispatchEvent(
    Object.assign(event, { touches: type === 'touchend' ? [] : [{ clientX: x, clientY: y }] }),
  )
}
/**
 * The points are positions, not steps. The finger starts at 0, 0, so they equal the distance
 * moved.
 */
function drag(...path: [x: number, y: number][]) {
  touch('touchstart')
  for (const [x, y] of path) touch('touchmove', x, y)
  touch('touchend')
}
function press(ms: number) {
  touch('touchstart')
  vi.advanceTimersByTime(ms)
  touch('touchend')
}
const tap = () => row().click()
const rightClick = () =>
  row().dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))

// A reply needs 45 px to the left, and 44 are too few. The position at release counts, so -60
// followed by -10 gives nothing. The first move settles the direction: once it went right, down or
// too steeply, as with 14 across and 11 down, a later -60 no longer helps.
it.each<[string, [number, number][], string[]]>([
  ['far enough to the left', [[-45, 0]], ['reply']],
  ['a little too short', [[-44, 0]], []],
  [
    'there and back',
    [
      [-60, 0],
      [-10, 0],
    ],
    [],
  ],
  [
    'first to the right',
    [
      [5, 0],
      [-60, 0],
    ],
    [],
  ],
  [
    'first down',
    [
      [0, 11],
      [-60, 11],
    ],
    [],
  ],
  [
    'too steep',
    [
      [-14, 11],
      [-60, 11],
    ],
    [],
  ],
])('answers a message that is dragged %s: %j', (_how, path, expected) => {
  show()
  drag(...path)
  expect(happened).toEqual(expected)
})

it('takes the tap after a gesture, whether or not the browser sent a click for the gesture', () => {
  show()
  drag([-60, 0])
  tap() // sent by the browser for the same finger
  // No click follows this drag. The bubble must not go on waiting for one, or it would swallow the
  // real tap after the next touch.
  drag([-60, 0])
  touch('touchstart')
  touch('touchend')
  tap()
  expect(happened).toEqual(['reply', 'reply', 'menu'])
})

it('leaves the resting finger to the long press, and the right click to the menu', () => {
  show()
  touch('touchstart')
  // While the finger rests, a contextmenu event must not open the menu, and it must not stop the
  // long press from firing at 500 ms either.
  rightClick() // a phone's own menu
  vi.advanceTimersByTime(500)
  touch('touchend')
  expect(happened).toEqual(['selection'])
  rightClick()
  expect(happened).toEqual(['selection', 'menu'])
})

// A long press marks text only in a text message that is already chosen. Outside selection mode it
// starts one, even for a failed message, but not for one that is still being sent.
it.each<[string, object, object, string[]]>([
  ['a chosen text', { selectionMode: true, selected: true }, {}, ['text']],
  ['one that is not chosen', { selectionMode: true }, {}, []],
  ['a chosen picture', { selectionMode: true, selected: true }, { type: 'image' }, []],
  ['one on its way', {}, { status: 'sending' }, []],
  ['one that failed', {}, { status: 'failed' }, ['selection']],
])('answers a long press on %s', (_what, props, fields, expected) => {
  show(props, fields)
  // One millisecond short must do nothing, and lifting the finger has to end the wait before the
  // second press begins.
  press(499)
  expect(happened).toEqual([])
  press(500)
  expect(happened).toEqual(expected)
})

it('chooses by a tap while others are chosen, whatever the tap would open otherwise', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  // The content is a link, so without selection mode a click on it would open a window. Both the
  // row and the link have to select instead.
  show({ selectionMode: true }, { content: 'https://a.b' })
  tap()
  document.querySelector('a')!.click()
  expect(happened).toEqual(['select', 'select'])
  expect(open).not.toHaveBeenCalled()
})

it('chooses a voice note whose wave is pressed while others are chosen, and plays nothing', () => {
  const play = vi.spyOn(player, 'play').mockResolvedValue()
  show({ selectionMode: true }, { type: 'voice' })
  const wave = document.querySelector<HTMLElement>('.wave')!
  // No real pointer stands behind these dispatched events, so capturing it is replaced by a
  // function that does nothing.
  wave.setPointerCapture = () => {}
  for (const type of ['pointerdown', 'pointerup'])
    wave.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true }))
  wave.click()
  wave.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
  // Pointer down, pointer up, click and Enter must add up to exactly two choices.
  expect(happened).toEqual(['select', 'select'])
  expect(play).not.toHaveBeenCalled()
})

it('opens no link whose words the mouse has just marked', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  show({}, { content: 'See https://a.b' })
  const link = document.querySelector('a')!
  // A detail of 1 is what a mouse click carries, whereas a click made by the keyboard has 0.
  const release = () => link.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  document.getSelection()!.selectAllChildren(link)
  release()
  expect(happened).toEqual(['text'])
  expect(open).not.toHaveBeenCalled()
  document.getSelection()!.removeAllRanges()
  release()
  expect(open).toHaveBeenCalledOnce()
})

it('leaves a right click to the browser where text of several messages is marked', () => {
  show()
  const other = document.body.appendChild(document.createElement('p'))
  other.textContent = 'Another message'
  const [text] = document.querySelectorAll('p')
  const selection = document.getSelection()!
  // The selection first reaches into the other paragraph, then stays within the message.
  // dispatchEvent returns false once the default is prevented, so true means that the browser
  // keeps its own menu.
  for (const end of [other, text!]) {
    selection.setBaseAndExtent(text!, 0, end, 1)
    expect(rightClick()).toBe(end === other)
  }
  selection.removeAllRanges()
  expect(happened).toEqual(['menu'])
})

it('opens the pack of a sticker, not its menu', () => {
  const sticker = { id: null, mediaId: 'm', type: 'image' }
  show({}, { type: 'sticker', attachments: [sticker] })
  document.querySelector<HTMLElement>('.sticker')!.click()
  // The single entry also shows that the click did not go on to open the message menu.
  expect(happened).toEqual(['pack'])
})

it('has a name for the ears when the service hides it', () => {
  show({}, { senderName: hiddenUserNameMarker })
  expect(document.querySelector('.visually-hidden')!.textContent.trim()).toBe('anonymous:')
})

it('draws no more of a book than its chat can bear', () => {
  show({}, { content: 'a'.repeat(200_000) })
  expect(document.querySelector('[data-message-text] p')!.textContent.length).toBeLessThan(30_000)
})

it('opens only web addresses, whatever a preview leads to', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  // Neither address of the preview is a web address, so the card gets no href and no picture is
  // drawn. The link in the text still opens, in normalised form with a trailing slash.
  const linkPreview = {
    url: 'javascript:alert(1)',
    title: 'Prize',
    image: 'javascript:alert(2)',
    telegram: null,
  }
  show({}, { content: 'https://a.b', linkPreview })
  await nextTick()
  const [link, card] = document.querySelectorAll('a')
  card!.click()
  expect(card!.hasAttribute('href')).toBe(false)
  expect(document.querySelector('img')).toBeNull()
  expect(open).not.toHaveBeenCalled()
  link!.click()
  expect(open).toHaveBeenCalledExactlyOnceWith('https://a.b/', '_blank', 'noopener,noreferrer')
  // A click on a link or card must not count as a tap on the message.
  expect(happened).toEqual([])
})

it('names the site that a preview leads to, not the one it claims to be', () => {
  // What stands before the @ in an address is user information, and the host comes after it. The
  // host is shown even though the domain field says otherwise.
  const linkPreview = {
    url: 'https://bank.example@evil.example/login',
    domain: 'bank.example',
    telegram: null,
  }
  show({}, { content: 'Look', linkPreview })
  expect(document.querySelector('.domain')!.textContent).toBe('evil.example')
})

it('pauses an unsent voice note that plays, and sends it only with the next tap', async () => {
  show({ isOwn: true, onRetry: () => happened.push('retry') }, { type: 'voice', status: 'failed' })
  // Puts the shared player straight into the playing state, without any sound being loaded.
  Object.assign(player, { message: sampleMessage(), playing: true })
  for (const expected of [[], ['retry']]) {
    // Lets the bubble redraw after the player has changed, before the button is pressed.
    await nextTick()
    document.querySelector<HTMLElement>('.play')!.click()
    expect([player.playing, happened]).toEqual([false, expected])
  }
  // The player is shared by the whole module, so its state would otherwise reach later tests.
  player.stop()
})
