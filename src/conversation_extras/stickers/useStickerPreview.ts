// A sticker that is held is shown large, with a chip beside it: lifting the finger there makes it a favourite, or none.
import { onScopeDispose, shallowRef, type Ref } from 'vue'
import { triggerHaptic } from '@/core/haptics'
import type { Sticker } from './stickerApi'
import { toggleStickerFavorite } from './stickerFavorites'

const holdMs = 350
const slackPx = 10
/** A finger hides what it is over. */
const chipMarginPx = 28

export function useStickerPreview(chip: Readonly<Ref<HTMLElement | null | undefined>>) {
  const held = shallowRef<Sticker | null>(null)
  const isOverChip = shallowRef(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  let start = { x: 0, y: 0 }
  /** The tap that ends the hold sends nothing. */
  let wasHeld = false
  onScopeDispose(() => clearTimeout(timer))

  function onPointerDown(sticker: Sticker, event: PointerEvent): void {
    if (!event.isPrimary || event.button !== 0) return
    clearTimeout(timer)
    wasHeld = false
    start = { x: event.clientX, y: event.clientY }
    const { currentTarget, pointerId } = event
    timer = setTimeout(() => {
      wasHeld = true
      held.value = sticker
      isOverChip.value = false
      if (currentTarget instanceof HTMLElement) currentTarget.setPointerCapture(pointerId)
      triggerHaptic('light')
    }, holdMs)
  }

  function onPointerMove({ clientX: x, clientY: y }: PointerEvent): void {
    if (!held.value) {
      if (Math.hypot(x - start.x, y - start.y) > slackPx) clearTimeout(timer)
      return
    }
    const place = chip.value?.getBoundingClientRect()
    isOverChip.value =
      place !== undefined &&
      x >= place.left - chipMarginPx &&
      x <= place.right + chipMarginPx &&
      y >= place.top - chipMarginPx &&
      y <= place.bottom + chipMarginPx
  }

  async function onPointerUp(): Promise<void> {
    clearTimeout(timer)
    const sticker = held.value
    held.value = null
    if (!sticker || !isOverChip.value) return
    const { mediaId, emoji, width, height } = sticker
    const result = await toggleStickerFavorite({ mediaId, emoji, width, height })
    if (result === 'added' || result === 'removed') triggerHaptic('light')
    else console.warn('[Stickers] стикер не добавлен в избранное:', result)
  }

  return {
    held,
    isOverChip,
    onPointerDown,
    onPointerMove,
    onPointerUp,
    /** The list must not scroll under the finger. */
    onTouchMove: (event: TouchEvent): void => void (held.value && event.cancelable && event.preventDefault()),
    /** Whether a tap is meant as one. */
    isTap(): boolean {
      const isMeant = !wasHeld
      wasHeld = false
      return isMeant
    },
  }
}
