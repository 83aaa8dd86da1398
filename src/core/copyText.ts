/** Answers whether the clipboard took it. */
export async function copyText(text: string): Promise<boolean> {
  if (!text.trim()) return true
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch (error) {
    console.warn('[clipboard] copy failed:', error)
    return false
  }
}
