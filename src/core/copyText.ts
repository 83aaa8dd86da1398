/** For pages that the browser keeps from the clipboard: through a field, as if the user had copied it. */
function copyThroughField(text: string): boolean {
  const focused = document.activeElement as HTMLElement | null
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true // no keyboard comes up
  field.style.cssText = 'position: fixed; opacity: 0'
  // Inside an open dialog, which would take the focus back
  ;(focused?.closest('[aria-modal]') ?? document.body).append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  focused?.focus({ preventScroll: true })
  return isCopied
}

/** Answers whether the clipboard took it. */
export async function copyText(text: string): Promise<boolean> {
  if (!text.trim()) return true
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch (error) {
    if (copyThroughField(text)) return true
    console.warn('[clipboard] copy failed:', error)
    return false
  }
}
