/** Whether a mouse can choose words of it. WebKit knows the style under its own name alone, and the others know that, too. */
export const isSelectable = (text: Element): boolean => getComputedStyle(text).webkitUserSelect === 'text'

/**
 * The part of a message that is selected, with its addresses as they were written: long ones are drawn without their middle,
 * and some sites with other letters. A part of an address that is drawn as it was written stays a part.
 */
function selectedIn(piece: Node, range: Range): string {
  if (!range.intersectsNode(piece)) return ''
  const part = range.cloneRange()
  if (!piece.contains(range.startContainer)) part.setStartBefore(piece)
  if (!piece.contains(range.endContainer)) part.setEndAfter(piece)
  const drawn = part.toString()
  const address = piece instanceof HTMLAnchorElement ? piece.getAttribute('href')! : drawn
  return address.includes(drawn) ? drawn : address
}

/** What is selected of the messages, each on a line of its own: browsers differ in what they make of several. */
export function selectedText(): string {
  const selection = document.getSelection()
  const ranges = Array.from({ length: selection?.rangeCount ?? 0 }, (_, index) =>
    selection!.getRangeAt(index),
  )
  return [...document.querySelectorAll('[data-message-id] p')]
    .filter((text) => ranges.some((range) => range.intersectsNode(text)) && isSelectable(text))
    .map((text) =>
      ranges.flatMap((range) => [...text.childNodes].map((piece) => selectedIn(piece, range))).join(''),
    )
    .filter(Boolean)
    .join('\n')
}

/** The message in which the selection begins, if anything is selected */
export function markedMessageId(): number | null {
  const selection = document.getSelection()
  const row = selection?.anchorNode?.parentElement?.closest<HTMLElement>('[data-message-id]')
  return row && !selection!.isCollapsed ? Number(row.dataset.messageId) : null
}
