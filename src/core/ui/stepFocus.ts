/** For the arrow keys in a list, or in several under one heading each: the focus goes to the next item's button, or to the
 * one before. */
export function stepFocus(event: KeyboardEvent, by: 1 | -1): void {
  const { currentTarget: list, target } = event
  if (!(list instanceof Element && target instanceof Element)) return
  const items = [...list.querySelectorAll('li:has(button)')]
  const place = items.findIndex((item) => item.contains(target))
  const button = place < 0 ? null : items[place + by]?.querySelector('button')
  if (!button) return
  event.preventDefault()
  button.focus()
}
