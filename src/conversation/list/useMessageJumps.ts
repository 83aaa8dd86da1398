// Takes the reader to a message or back to the newest ones.
import { nextTick, onScopeDispose, shallowRef, type Ref } from 'vue'
import type { MessageListProps } from './messageListContext'
import type { useDrawnRows } from './useDrawnRows'
import type { useMessageListScroll } from './useMessageListScroll'

const highlightMs = 1800
const glideMs = 240

interface List {
  props: Readonly<Pick<MessageListProps, 'topInset' | 'bottomInset'>>
  scroller: Readonly<Ref<HTMLElement | null>>
  content: Readonly<Ref<HTMLElement | null>>
  /** Has one element for each drawn row. */
  box: Readonly<Ref<HTMLElement | null>>
  scroll: Pick<ReturnType<typeof useMessageListScroll>, 'distance' | 'moveBy' | 'scrollToBottom'>
  drawing: Pick<ReturnType<typeof useDrawnRows>, 'reveal' | 'showNewest'>
  isNewestDrawn: () => boolean
}

export function useMessageJumps({ props, scroller, content, box, scroll, drawing, isNewestDrawn }: List) {
  const highlightedId = shallowRef<number | null>(null)
  let highlightEnd: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(highlightEnd))

  const rowOf = (messageId: number) =>
    box.value?.querySelector<HTMLElement>(`[data-message-id="${messageId}"]`) ?? null

  /**
   * Shows the list moving to where it already is. Browsers break off a scroll of their own when rows come in meanwhile.
   */
  function glide(px: number): void {
    if (Math.abs(px) < 1 || matchMedia('(prefers-reduced-motion: reduce)').matches) return
    const most = innerHeight / 3
    const from = Math.max(-most, Math.min(most, px))
    content.value?.animate([{ transform: `translateY(${from}px)` }, { transform: 'none' }], {
      duration: glideMs,
      easing: 'cubic-bezier(0.2, 0.8, 0.25, 1)',
    })
  }

  /** Brings the message to the middle of what is free of bars; a long one starts at the top. */
  function centre(messageId: number, instant: boolean): void {
    const row = rowOf(messageId)?.getBoundingClientRect()
    const view = scroller.value?.getBoundingClientRect()
    if (!row || !view) return
    const { topInset = 0, bottomInset = 0 } = props
    const space = Math.max(0, (view.height - topInset - bottomInset - row.height) / 2)
    const moved = scroll.moveBy(view.top + topInset + space - row.top)
    if (!instant) glide(-moved)
  }

  /** Answers whether the list has the message. */
  function scrollToMessage(messageId: number, instant = false): boolean {
    if (!drawing.reveal(messageId)) return false
    if (rowOf(messageId)) centre(messageId, instant)
    else void nextTick(() => centre(messageId, instant))
    highlightedId.value = messageId
    clearTimeout(highlightEnd)
    highlightEnd = setTimeout(() => (highlightedId.value = null), highlightMs)
    return true
  }

  const nextFrame = () => new Promise(requestAnimationFrame)

  /** For a message that is just being loaded. */
  async function scrollToMessageWhenRendered(messageId: number, frames = 30): Promise<boolean> {
    for (let left = frames; left > 0; left -= 1) {
      await nextFrame()
      if (!scrollToMessage(messageId, true)) continue
      await nextFrame()
      return scrollToMessage(messageId, true)
    }
    return false
  }

  function scrollToBottom(smooth = false): void {
    if (!isNewestDrawn()) drawing.showNewest()
    if (smooth) glide(scroll.distance())
    scroll.scrollToBottom()
  }

  return { highlightedId, glide, rowOf, scrollToMessage, scrollToMessageWhenRendered, scrollToBottom }
}
