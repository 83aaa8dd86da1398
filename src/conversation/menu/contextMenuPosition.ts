// Where the menu of a message stands, and the bar of reactions above it.

const margin = 12
const gap = 10
const barHeight = 52
const menuMinWidth = 200
/** Counts until the menu has been drawn and measured. */
const unmeasuredHeight = 280
/** A menu with less room than this is no use: it goes over the edge and scrolls. */
const leastHeight = 120

/** The window, without what the phone's own bars and the keyboard cover */
export interface Room {
  width: number
  top: number
  bottom: number
}

export interface Sizes {
  menuWidth?: number
  menuHeight?: number
  barWidth?: number
}

export interface Box {
  left: number
  right: number
  top: number
  bottom: number
}

/** What the two stand by: a point, or a message on its sender's side. */
export type Anchor = { x: number; y: number } | { message: Box; isOwn: boolean }

const clamp = (value: number, low: number, high: number): number =>
  Math.min(Math.max(value, low), Math.max(low, high))
const px = (value: number): string => `${Math.round(value)}px`

/** At a point the menu hangs from it. A message stays in sight between the two, or under both when it lies low. */
export function computeContextMenuPosition(anchor: Anchor, room: Room, sizes: Sizes = {}) {
  const { menuHeight = unmeasuredHeight, barWidth = 280 } = sizes
  const menuWidth = Math.max(sizes.menuWidth ?? 0, menuMinWidth)
  const highest = room.top + margin
  const lowest = room.bottom - margin

  const wanted =
    'x' in anchor ? { menu: anchor.y } : wantedAround(anchor.message, menuHeight, highest, lowest)
  const menuTop = clamp(wanted.menu, highest + barHeight + gap, lowest - menuHeight)
  const barTop = clamp(wanted.bar ?? Infinity, highest, menuTop - gap - barHeight)

  const leftOf = (width: number): number => {
    const left = 'x' in anchor ? anchor.x : anchor.isOwn ? anchor.message.right - width : anchor.message.left
    return clamp(left, margin, room.width - width - margin)
  }
  return {
    reaction: { top: px(barTop), left: px(leftOf(Math.min(barWidth, room.width - 2 * margin))) },
    menu: {
      top: px(menuTop),
      left: px(leftOf(menuWidth)),
      maxHeight: px(Math.max(leastHeight, lowest - menuTop)),
    },
  }
}

function wantedAround(
  message: Box,
  menuHeight: number,
  highest: number,
  lowest: number,
): { menu: number; bar?: number } {
  const under = message.bottom + gap
  const above = message.top - gap - menuHeight
  const fitsUnder = under + menuHeight <= lowest
  if (!fitsUnder && above - gap - barHeight >= highest) return { menu: above }
  return { menu: under, bar: message.top - gap - barHeight }
}
