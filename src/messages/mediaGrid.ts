// How several pictures and videos stand together: one or two side by side, of three a large one beside two small ones,
// from four on a wide one before squares.

export function mediaGridColsClass(count: number): string {
  if (count <= 1) return 'grid-cols-1'
  if (count === 2) return 'grid-cols-2'
  return count === 3 ? 'grid-cols-3 grid-rows-2' : 'grid-cols-3'
}

export function mediaGridItemClass(count: number, index: number, kind = 'image'): string {
  const isLarge = index === 0 && count >= 3
  return [
    isLarge && 'col-span-2',
    isLarge && count === 3 && 'row-span-2',
    // The wide one takes the height of its row.
    !(isLarge && count > 3) && (kind === 'video' ? 'aspect-video' : 'aspect-square'),
  ]
    .filter(Boolean)
    .join(' ')
}
