/** Opens an address that came from outside in a new window. Anything but a web address does nothing. */
export function openExternal(address: string | null | undefined): void {
  const url = webAddress(address)
  if (url) window.open(url, '_blank', 'noopener,noreferrer')
}

/** The address as a browser would load it, or null unless it is http or https. */
export function webAddress(address: string | null | undefined): string | null {
  try {
    const url = new URL((address ?? '').trim())
    return url.protocol === 'http:' || url.protocol === 'https:' ? url.href : null
  } catch {
    return null
  }
}
