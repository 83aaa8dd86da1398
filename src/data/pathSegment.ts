/** An id as one segment of a request's path. Ids come from addresses, codes and other people. */
export function pathSegment(id: string): string {
  // A browser takes these for steps through the path, however they are encoded.
  if (['', '.', '..'].includes(id)) throw new Error(`Not an id: "${id}"`)
  return encodeURIComponent(id)
}
