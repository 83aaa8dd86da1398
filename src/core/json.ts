/** What a text says as JSON, or null. It may have been written elsewhere, or long ago: look at the value before using it. */
export function parsed(json: string | null): unknown {
  try {
    return JSON.parse(json ?? 'null')
  } catch {
    return null
  }
}
