/** Lets the arrow keys go from message to message, and Enter do what a tap does. For the `keydown` of what scrolls. */
export function onMessageKey(event: KeyboardEvent): void {
  const { key, target, currentTarget } = event
  if (!(target instanceof HTMLElement) || !(currentTarget instanceof HTMLElement)) return
  if (target.matches('input, [role="slider"]')) return
  const rows = [...currentTarget.querySelectorAll<HTMLElement>('[data-message-id]')]
  const at = rows.findIndex((row) => row.contains(target))

  if (key === 'ArrowUp' || key === 'ArrowDown')
    focusRow(at < 0 ? lastVisible(rows) : rows[key === 'ArrowUp' ? at - 1 : at + 1])
  // A link or a button inside the message answers for itself.
  else if ((key === 'Enter' || key === ' ') && target === rows[at]) tap(target)
  else return
  event.preventDefault()
}

const lastVisible = (rows: HTMLElement[]) =>
  rows.findLast((row) => row.getBoundingClientRect().top < innerHeight)

function focusRow(row: HTMLElement | undefined): void {
  if (!row) return
  row.tabIndex = -1
  row.focus({ preventScroll: true })
  row.scrollIntoView({ block: 'nearest' })
}

function tap(row: HTMLElement): void {
  const { left, bottom } = (row.querySelector('[data-bubble]') ?? row).getBoundingClientRect()
  row.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: left, clientY: bottom }))
}
