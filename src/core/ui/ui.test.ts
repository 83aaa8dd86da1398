/*
 * Tries the shared dialog, the field, the toast and the helpers for focus and keys against a real
 * document tree. Components are mounted through `show`; the other tests write their markup into
 * the body and look at `document.activeElement` or at which events get through. `afterEach`
 * unmounts and empties the body, so that no test finds the elements of another.
 */
import { createApp, effectScope, h, nextTick, ref, type Component } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import AppDialog from './AppDialog.vue'
import AppField from './AppField.vue'
import { leaveKeysToInputMethods } from './composing'
import {
  bringLettersHome,
  keepFocusFromMenus,
  keepFocusThrough,
  rememberFocus,
  returnFocusAfterWaiting,
  useTypingPlace,
} from './focusReturn'
import { currentToast, toast } from './toast'

let unmount = () => {}
/**
 * `props` is a function so that it is called during rendering: a ref read in it, such as `busy`,
 * then renders the component anew when it changes.
 */
function show(component: Component, props: () => Record<string, unknown>) {
  const app = createApp(() => h(component, props()))
  app.mount(document.body.appendChild(document.createElement('div')))
  unmount = () => app.unmount()
}
afterEach(() => {
  // Comes before the body is emptied, so that Vue still finds the nodes it has to remove.
  unmount()
  document.body.replaceChildren()
})
const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(selector)!

it('hands attributes to the input, keeps the class, and names the error as its description', async () => {
  const typed = vi.fn()
  show(AppField, () => ({
    class: 'wide',
    label: 'Имя',
    error: 'Занято',
    maxlength: 5,
    'onUpdate:modelValue': typed,
  }))
  const input = find<HTMLInputElement>('input')
  expect(input.maxLength).toBe(5)
  expect(input.className).not.toContain('wide')
  expect(find('.wide').contains(input)).toBe(true)
  // Goes by way of the id, which shows that the description leads to an element that exists and
  // holds the error.
  expect(find(`#${input.getAttribute('aria-describedby')}`).textContent).toBe('Занято')

  // A phone keyboard is still composing the word.
  input.dispatchEvent(new Event('compositionstart'))
  // Vue's own `v-model` on a text input holds the value back until the composition ends; here it
  // has to arrive at once.
  input.value = 'Ан'
  input.dispatchEvent(new Event('input'))
  expect(typed).toHaveBeenLastCalledWith('Ан')

  // Some password managers fill fields in without `input`.
  input.value = 'anna'
  input.dispatchEvent(new Event('change'))
  expect(typed).toHaveBeenLastCalledWith('anna')
})

it('closes a dialog by Escape or a tap beside it, but not while its work is under way', async () => {
  const close = vi.fn()
  const busy = ref(true)
  show(AppDialog, () => ({
    open: true,
    title: 'Удалить чат?',
    confirm: 'Удалить',
    busy: busy.value,
    onClose: close,
  }))
  await nextTick()
  // The click goes to the element just before the panel, so this leans on their order in the
  // dialog's markup. Each round makes two attempts, one by key and one by tap, hence two calls
  // once the dialog is free.
  const tryBoth = () => {
    const panel = find('[role=alertdialog]')
    panel.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
    panel.previousElementSibling!.dispatchEvent(new MouseEvent('click'))
  }
  tryBoth()
  expect(close).not.toHaveBeenCalled()
  busy.value = false
  // The dialog learns that it is no longer busy only with the next render.
  await nextTick()
  tryBoth()
  expect(close).toHaveBeenCalledTimes(2)
})

it('has the focus in a dialog before another key can be pressed', async () => {
  show(AppDialog, () => ({ open: true, title: 'Удалить чат?', confirm: 'Удалить' }))
  await nextTick()
  // `contains` is true for the panel itself, too, so the focus may be on it or on anything inside.
  expect(find('[role=alertdialog]').contains(document.activeElement)).toBe(true)
})

it('gives a button that waited its focus back, unless its user has gone on', async () => {
  returnFocusAfterWaiting()
  const [button, field] = [document.createElement('button'), document.createElement('input')]
  document.body.append(button, field)
  // Plays one wait: the button has the focus, is disabled and loses it, and is enabled a tick
  // later. `goOn` runs in between, as a user who moves to another field meanwhile.
  async function wait(goOn = () => {}) {
    button.focus()
    button.disabled = true
    button.blur() // as browsers do
    goOn()
    await nextTick()
    button.disabled = false
    // Lets a whole task pass, so that whatever was queued when the button was enabled has run
    // before the look.
    await new Promise((resolve) => setTimeout(resolve))
    return document.activeElement
  }
  expect(await wait()).toBe(button)
  expect(await wait(() => field.focus())).toBe(field)
})

it('gives a newer notice its whole time', () => {
  vi.useFakeTimers()
  toast('Скопировано')
  vi.advanceTimersByTime(2_000)
  toast('Отправлено')
  vi.advanceTimersByTime(2_000)
  // The first notice would have ended at 2.2 s. At 4 s the second is 2 s old and still on show,
  // which holds only if `toast` has cleared the first one's timer; it ends at 4.2 s.
  expect(currentToast.value?.text).toBe('Отправлено')
  vi.advanceTimersByTime(1_000)
  expect(currentToast.value).toBeNull()
  vi.useRealTimers()
})

it('leads the keys on when a button has taken itself and its neighbours away, unless their user has gone on', async () => {
  async function remove(meanwhile = () => {}) {
    document.body.innerHTML =
      '<button>1</button><p><input /><button>2</button></p><button>3</button><input />'
    find('p button').focus()
    // The focused button goes together with the input beside it, so the next place left is button
    // 3, neither button 1 before it nor the input at the end.
    await keepFocusThrough(async () => {
      meanwhile()
      await nextTick()
      find('p').remove()
    })
    return document.activeElement
  }
  expect((await remove())?.textContent).toBe('3')
  const goOn = () => {
    document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }))
    find('body > input').focus()
  }
  // The input in the paragraph has been removed, so this can only be the last one, where the user
  // went.
  expect((await remove(goOn))?.tagName).toBe('INPUT')
})

it('leads the keys out of a bar that is still fading away', async () => {
  document.body.innerHTML = '<button>1</button><p><button>2</button><button>3</button></p><button>4</button>'
  find('p button').focus()
  // The paragraph stays in the document and only gets the class of a Vue leave transition. Button
  // 3 could still take the focus, but it fades with the rest, so 4 is the right one.
  await keepFocusThrough(() => find('p').classList.add('bar-leave-active'))
  expect(document.activeElement?.textContent).toBe('4')
})

it('leaves the keys to a layer below that keeps them, and tries nothing else', () => {
  document.body.innerHTML =
    '<button>1</button><button>2</button><button>3</button><p><button>below</button></p>'
  find('button').focus()
  const layer = document.body.appendChild(document.createElement('button'))
  // Has to be called while button 1 still has the focus. That button is then removed, so
  // `giveBack` must find another place.
  const giveBack = rememberFocus(layer)
  layer.focus()
  find('button').remove()
  const below = find('p button')
  // Acts as a layer that holds the focus: whatever else gets it, `below` takes it over. That focus
  // calls the listener again from within, so the record reads 2, then below; button 3 does not
  // appear because nothing more was tried.
  const keep = vi.fn(({ target }: Event) => target === below || below.focus())
  document.addEventListener('focusin', keep)
  expect(giveBack()).toBe(true)
  document.removeEventListener('focusin', keep)
  expect(document.activeElement).toBe(below)
  expect(keep.mock.calls.map(([{ target }]) => (target as Element).textContent)).toEqual(['2', 'below'])
})

it('takes the focus for a menu only where it pastes', () => {
  keepFocusFromMenus()
  document.body.innerHTML = '<button></button><textarea></textarea>'
  // `dispatchEvent` answers false when the default was prevented, which for `mousedown` is taking
  // the focus. Button 2 is the right one: it is held back on a button but not in a text area, and
  // the left one stays as it is.
  const takesFocus = (selector: string, button: number) =>
    find(selector).dispatchEvent(new MouseEvent('mousedown', { button, bubbles: true, cancelable: true }))
  expect([takesFocus('button', 2), takesFocus('button', 0), takesFocus('textarea', 2)]).toEqual([
    false,
    true,
    true,
  ])
})

it('hears no key that an input method takes, nor what a browser presses to fill in a password', () => {
  leaveKeysToInputMethods()
  const heard = vi.fn()
  document.addEventListener('keydown', heard)
  const enter = new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13 })
  // Browsers report key code 229 for a key that an input method is handling. The plain `Event` has
  // no `key` at all, so a listener that reads one would stumble over it.
  const presses = [new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229 }), new Event('keydown'), enter]
  for (const press of presses) document.dispatchEvent(press)
  document.removeEventListener('keydown', heard)
  expect(heard.mock.calls).toEqual([[enter]])
})

it('brings what is typed after a click to the field that it is meant for', () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  document.body.innerHTML = `<button id="button"></button> <input id="search" /> <textarea id="message"></textarea>
    <section role="dialog"><button id="close"></button><textarea id="comment"></textarea></section>
    <div role="menu" id="menu" tabindex="-1"><button id="item"></button></div>`
  // Stopping this scope later takes the typing place away, as leaving the page would.
  const page = effectScope()
  page.run(() => useTypingPlace(() => find('#message').focus()))
  bringLettersHome()
  // A made-up key writes nothing, so what counts is which element has the focus afterwards. The
  // body has no id and gives ''.
  const typed = (at: string, init: KeyboardEventInit) => {
    find(`#${at}`).focus()
    find(`#${at}`).dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, ...init }))
    return document.activeElement?.id
  }
  const click = () => document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  // A screen reader has led there.
  expect(typed('button', { key: ' ' })).toBe('button')
  click()
  // Ctrl with Alt is how AltGr may arrive, and it writes a letter. Ctrl with key code 86 is paste,
  // whatever letter the layout has there, while copying writes nothing and stays. Letters in the
  // dialog go to its own field, and those on a menu item to the menu.
  const cases: [string, KeyboardEventInit, string][] = [
    ['button', { key: 'ё' }, 'message'],
    ['button', { key: 'ę', ctrlKey: true, altKey: true }, 'message'],
    ['button', { key: 'м', keyCode: 86, ctrlKey: true }, 'message'],
    ['button', { key: 'c', keyCode: 67, metaKey: true }, 'button'],
    ['button', { key: 'Enter' }, 'button'],
    ['button', { key: ' ' }, 'message'],
    ['search', { key: 's' }, 'search'],
    ['close', { key: 's' }, 'comment'],
    ['item', { key: ' ' }, 'item'],
    ['item', { key: 's' }, 'menu'],
  ]
  // All rows run after a single click, so none of their keys may count as the keyboard having led
  // to the button.
  expect(cases.map(([at, init]) => typed(at, init))).toEqual(cases.map(([, , field]) => field))
  // The keyboard has led there.
  typed('button', { key: 'Tab' })
  // The same space went to the message after a click; after Tab it belongs to the button.
  expect(typed('button', { key: ' ' })).toBe('button')
  click()
  // The message field is still in the document, but no longer offered as a place to write.
  page.stop()
  // Nowhere to write: the next space must not press it.
  expect(typed('button', { key: 's' })).toBe('')
  typed('button', { key: 'Tab' })
  // After Tab the button keeps the focus even with nowhere to write, unlike after the click.
  expect(typed('button', { key: 's' })).toBe('button')
})
