/** "512 B", "1.5 KB", "3.0 MB"; nothing for a size that is not known. */
export function formatFileSize(bytes: number): string {
  if (!(bytes > 0)) return ''
  if (bytes < 1024) return `${bytes} B`
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`
}
