/**
 * What is selected, with its addresses as they were written: long ones are drawn without their middle, and some sites with
 * other letters. A part of an address that is drawn as it was written stays a part.
 */
export function selectedText(): string {
  const selection = document.getSelection()
  let text = selection?.toString() ?? ''
  if (!selection?.rangeCount) return text
  const range = selection.getRangeAt(0)
  let end = 0
  for (const link of document.querySelectorAll('[data-message-text] p a')) {
    if (!range.intersectsNode(link)) continue
    const part = range.cloneRange()
    if (!link.contains(range.startContainer)) part.setStartBefore(link)
    if (!link.contains(range.endContainer)) part.setEndAfter(link)
    const drawn = part.toString()
    const start = text.indexOf(drawn, end)
    if (start < 0) continue
    const address = link.getAttribute('href')!
    const written = address.includes(drawn) ? drawn : address
    text = text.slice(0, start) + written + text.slice(start + drawn.length)
    end = start + written.length
  }
  return text
}
