/** A browser takes dots for steps through the path, however they are encoded. */
export const canStandInPath = (id: string): boolean => !['', '.', '..'].includes(id)

/** An id as one segment of a request's path. Ids come from addresses, codes and other people. */
export function pathSegment(id: string): string {
  if (!canStandInPath(id)) throw new Error(`Not an id: "${id}"`)
  return encodeURIComponent(id)
}
