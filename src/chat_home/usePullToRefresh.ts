// Pulling the list down from its very top asks for it anew.
import { ref, type Ref } from 'vue'

const highestPx = 36
const longestPullPx = 220
/**
 * Compared with the curved height, not the finger's travel: about 99 px of pulling. It must stay
 * below highestPx, or no pull could refresh.
 */
const refreshPx = 30
const refreshingPx = 44

/** Rises fast at first, and flattens towards the highest. */
export const pullDistanceCurve = (travel: number): number =>
  travel <= 0 ? 0 : (1 - (1 - Math.min(travel, longestPullPx) / longestPullPx) ** 3) * highestPx

export function usePullToRefresh(
  scroller: Readonly<Ref<HTMLElement | null>>,
  refresh: () => Promise<unknown>,
) {
  const height = ref(0)
  const isPulling = ref(false)
  const isRefreshing = ref(false)
  // Where the finger came down; null means that no pull is being followed, and moves and ends are
  // ignored.
  let start: number | null = null

  // Elastic scrolling can make scrollTop negative, which still counts as the top.
  const isAtTop = () => scroller.value !== null && scroller.value.scrollTop <= 0

  async function end(): Promise<void> {
    if (start === null) return
    start = null
    isPulling.value = false
    if (isRefreshing.value) return
    const isFarEnough = height.value > refreshPx
    height.value = isFarEnough ? refreshingPx : 0
    if (!isFarEnough) return
    isRefreshing.value = true
    // A rejection must not get through, or isRefreshing would stay true and block each later pull.
    await refresh().catch(() => {}) // the list says what is wrong
    isRefreshing.value = false
    height.value = 0
  }

  return {
    height,
    isPulling,
    isRefreshing,
    on: {
      touchstart({ touches }: TouchEvent): void {
        if (isRefreshing.value || !isAtTop()) return
        start = touches[0]!.clientY
        isPulling.value = true
      },
      touchmove({ touches }: TouchEvent): void {
        if (start !== null && !isRefreshing.value && isAtTop())
          height.value = pullDistanceCurve(touches[0]!.clientY - start)
      },
      touchend: end,
      touchcancel(): void {
        start = null
        isPulling.value = false
        // During a refresh the height belongs to end(), which sets it back itself.
        if (!isRefreshing.value) height.value = 0
      },
    },
  }
}
