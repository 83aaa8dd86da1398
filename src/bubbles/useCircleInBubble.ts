// Lends a bubble to the player for the one video of all circles, and keeps the grown circle in sight.
import { computed, nextTick, onMounted, ref, type ShallowRef, watch } from 'vue'
import type { Message } from '@/data/types'
import { voicePlaybackStore as player } from '@/messages/voicePlaybackStore'

const growMs = 320
const gap = 8

type ElementRef = Readonly<ShallowRef<HTMLElement | null>>

/**
 * `message` is a getter, so the watchers follow a bubble whose message changes. `seen` is only
 * read here: whoever uses this writes the measured share into it.
 */
export function useCircleInBubble(message: () => Message, circle: ElementRef, host: ElementRef) {
  const isActive = computed(() => player.isActiveMessage(message().id))
  const isExpanded = computed(() => isActive.value && player.hasLoaded)
  /** The player's video has something to show here. */
  const isShown = ref(false)
  /** The share of the circle that can be seen */
  const seen = ref<number | null>(null)
  // The active circle counts as visible down to 0.3, another only from 0.6. At 0.5 a circle that
  // is already playing stays visible, while one at rest does not count.
  const isVisible = computed(() => (seen.value ?? 0) >= (isActive.value ? 0.3 : 0.6))

  // The watchers start here because they hand over and measure elements, which exist only once
  // mounted.
  onMounted(() => {
    watch(
      () => (isActive.value ? message().id : null),
      (id, _, onCleanup) => {
        if (id === null) return
        // Until a share has been measured, the position is taken from the layout directly.
        player.registerCircleBubbleHost(id, host.value!, seen.value === null ? isOnScreen() : isVisible.value)
        // Runs with the old id when the message changes, stops being active or is unmounted.
        onCleanup(() => player.unregisterCircleBubbleHost(id))
      },
      { immediate: true },
    )
    watch(isVisible, (now) => player.setCircleBubbleVisible(message().id, now))
    watch(
      () => player.circleInBubbleFor === message().id && player.playing,
      (isRunning, _, onCleanup) => {
        // A pause leaves the picture shown; only the player's leaving this bubble hides it.
        if (player.circleInBubbleFor !== message().id) isShown.value = false
        if (!isRunning) return
        // A frame callback or timeout may come after playback has stopped or moved on, and must
        // then do nothing.
        let isCurrent = true
        onCleanup(() => (isCurrent = false))
        const show = () => isCurrent && (isShown.value = true)
        const video = host.value?.querySelector('video')
        // Waits for a frame that is really drawn, so that no empty video is shown; browsers
        // without this callback get a short delay.
        if (video?.requestVideoFrameCallback) video.requestVideoFrameCallback(show)
        else setTimeout(show, 120)
      },
      { immediate: true, flush: 'post' },
    )
    watch(isExpanded, async (now) => {
      if (!now) return
      await nextTick()
      // Once as the circle begins to grow and again when it should have its full size, as the
      // first measurement is too early for that.
      requestAnimationFrame(keepInSight)
      setTimeout(keepInSight, growMs)
    })
  })

  function isOnScreen(): boolean {
    const { top, bottom, height } = circle.value!.getBoundingClientRect()
    // With a height of 200 and a top of -150, 50 px are in the window, less than the 60 needed.
    return Math.min(bottom, innerHeight) - Math.max(top, 0) >= height * 0.3
  }

  function keepInSight(): void {
    let list = circle.value?.parentElement
    // Climbs to the nearest ancestor that scrolls vertically.
    while (list && !/auto|scroll/.test(getComputedStyle(list).overflowY)) list = list.parentElement
    if (!list || !circle.value) return
    const bottom =
      list.getBoundingClientRect().bottom - parseFloat(getComputedStyle(list).scrollPaddingBottom)
    // With a list ending at 800, a padding of 60 and a circle ending at 760, 20 px are hidden and
    // the list scrolls by 28.
    const hidden = circle.value.getBoundingClientRect().bottom - bottom
    if (hidden > 0) list.scrollBy({ top: hidden + gap, behavior: 'smooth' })
  }

  return { isActive, isExpanded, isShown, isVisible, seen }
}
