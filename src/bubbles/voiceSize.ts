/** "9.0 KB", "10 KB", "2.4 MB"; nothing for a size that is not known. */
export function voiceSizeLabel(bytes: number | null | undefined): string {
  if (!bytes || !Number.isFinite(bytes) || bytes < 0) return ''
  const written = (amount: number) => (amount < 10 ? amount.toFixed(1) : String(Math.round(amount)))
  const kilobytes = bytes / 1024
  return kilobytes < 1024 ? `${written(kilobytes)} KB` : `${written(kilobytes / 1024)} MB`
}
