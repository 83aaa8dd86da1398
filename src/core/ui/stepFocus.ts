/** For the arrow keys in a list: the focus goes from one item's button to the next one's, or to the one before. */
export function stepFocus(event: KeyboardEvent, to: 'nextElementSibling' | 'previousElementSibling'): void {
  const item = event.target instanceof Element && event.target.closest('li')?.[to]
  const button = item && item.querySelector('button')
  if (!button) return
  event.preventDefault()
  button.focus()
}
