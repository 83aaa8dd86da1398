// Picture and title fly from the header of a chat or a community into its info panel, and back.
import { onScopeDispose } from 'vue'

/** Where they stand in the header */
export interface InfoPanelOrigin {
  avatar: DOMRect | null
  title: DOMRect | null
}

const inMs = 320
const outMs = 260
/** Then the header shows its own again. */
const landedShare = 0.4

/** Draws an element as wide, or as high, as the rectangle and around the same centre. */
function onto(from: DOMRect, { left, top, width, height }: DOMRect, by: 'width' | 'height'): string {
  const x = from.left + from.width / 2 - (left + width / 2)
  const y = from.top + from.height / 2 - (top + height / 2)
  const scale = by === 'width' ? from.width / width : from.height / height
  return `translate(${x.toFixed(1)}px, ${y.toFixed(1)}px) scale(${scale.toFixed(4)})`
}

/** `onFlying` tells when the header has to hide its own. */
export function useHeroFlight(
  parts: () => { avatar: HTMLElement | null; title: HTMLElement | null },
  origin: () => InfoPanelOrigin | null,
  onFlying: (isFlying: boolean) => void,
) {
  let flights: Animation[] = []
  let landing: ReturnType<typeof setTimeout> | undefined

  function rest(): void {
    clearTimeout(landing)
    for (const flight of flights) flight.cancel()
    flights = []
    onFlying(false)
  }
  onScopeDispose(rest)

  function startFlights(isIn: boolean): void {
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
    const { avatar, title } = parts()
    const from = origin()
    const fly = (element: HTMLElement | null, start: DOMRect | null, by: 'width' | 'height') =>
      element && start?.width
        ? element.animate(
            [{ transform: onto(start, element.getBoundingClientRect(), by) }, { transform: 'none' }],
            {
              duration: isIn ? inMs : outMs,
              easing: isIn ? 'cubic-bezier(0.16, 1, 0.3, 1)' : 'cubic-bezier(0.4, 0, 0.6, 1)',
              direction: isIn ? 'normal' : 'reverse',
              fill: 'both',
            },
          )
        : []
    flights = [fly(avatar, from?.avatar ?? null, 'width'), fly(title, from?.title ?? null, 'height')].flat()
  }

  return {
    flyIn(): void {
      rest()
      startFlights(true)
      if (!flights.length) return
      onFlying(true)
      landing = setTimeout(rest, inMs)
    },
    /** Also from the middle of the way in */
    flyOut(): void {
      clearTimeout(landing)
      if (flights.length) for (const flight of flights) flight.reverse()
      else startFlights(false)
      if (!flights.length) return
      onFlying(true)
      landing = setTimeout(() => onFlying(false), outMs * landedShare)
    },
  }
}
