// Follows the reader through the list: loads the next page before they reach its end, and offers the way back down. The
// position of the list is 0 at the newest message and falls away from it. At the very end it may rest a little above 0, where
// heights have a fraction.
import { ref, type Ref } from 'vue'

const newerWithinPx = 400
const olderWithinPx = 560
const nearPx = 140
const buttonBeyondPx = 120
/** A list that is hardly taller than its view cannot be scrolled on purpose. */
const leastOverflowPx = 8

interface Pages {
  /** Room above the oldest message that has nothing in it */
  emptyPx: () => number
  loadOlder: () => Promise<void>
  canLoadOlder: () => boolean
  /** There are some: where the list does not fill its window, nobody can scroll to them. */
  hasOlder: () => boolean
  loadNewer: () => Promise<void>
  canLoadNewer: () => boolean
}

type Scroller = Pick<HTMLElement, 'scrollTop' | 'scrollHeight' | 'clientHeight'>

export function useMessageListScroll(scroller: Readonly<Ref<Scroller | null>>, pages: Pages) {
  const showScrollDown = ref(false)
  const loadingOlder = ref(false)
  const loadingNewer = ref(false)
  let lastDistance = 0

  const distance = (): number => Math.max(0, -(scroller.value?.scrollTop ?? 0))

  async function load(isLoading: Ref<boolean>, loadPage: () => Promise<void>): Promise<void> {
    if (isLoading.value) return
    isLoading.value = true
    try {
      await loadPage()
    } catch (error) {
      console.warn('[MessengerMessageList] page not loaded:', error) // the next scroll tries again
    } finally {
      isLoading.value = false
    }
  }

  /** To be called in the frame after a scroll. */
  function check(): void {
    const list = scroller.value
    if (!list) return
    const now = distance()
    const moved = now - lastDistance
    lastDistance = now
    if (now <= buttonBeyondPx || moved > 1) showScrollDown.value = false
    else if (moved < -1) showScrollDown.value = true

    if (now <= newerWithinPx && pages.canLoadNewer()) void load(loadingNewer, pages.loadNewer)
    const overflow = list.scrollHeight - list.clientHeight - pages.emptyPx()
    const isWanted = overflow > leastOverflowPx ? overflow - now <= olderWithinPx : pages.hasOlder()
    if (isWanted && pages.canLoadOlder()) void load(loadingOlder, pages.loadOlder)
  }

  /** Moves the list away from the newest message. Answers how far it went. */
  function moveBy(px: number): number {
    const list = scroller.value
    if (!list) return 0
    const before = list.scrollTop
    list.scrollTop -= px
    lastDistance = distance()
    return before - list.scrollTop
  }

  function scrollToBottom(): void {
    if (scroller.value) scroller.value.scrollTop = 0
    lastDistance = 0
    showScrollDown.value = false
  }

  return {
    showScrollDown,
    loadingOlder,
    loadingNewer,
    distance,
    check,
    moveBy,
    scrollToBottom,
    isNearBottom: (): boolean => distance() < nearPx,
  }
}
