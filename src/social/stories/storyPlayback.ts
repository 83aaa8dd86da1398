// Plays a list of stories one after another: photos for eight seconds, films for as long as they are.
import { computed, onScopeDispose, ref, shallowReactive, shallowRef } from 'vue'
import type { Story } from './storiesApi'

const photoMs = 8000
/** So long the others wait for a file that does not come. */
const patienceMs = 30_000

/** Why a story stands still: a finger holds it, a sheet lies over it, something else sounds, nobody looks. */
export type PauseReason = 'hold' | 'sheet' | 'sound' | 'away'

interface Screen {
  /** The film of the running story; nothing until it has an address */
  film: () => HTMLVideoElement | null
  /** The running story's file, or the rest of its film, is on the way: its time stands still. */
  isLoading: () => boolean
  /** It has been on the way for too long. */
  giveUp: () => void
  /** Shows which share of the story is over. Called for every frame: whatever it changes, nothing else may redraw. */
  draw: (share: number) => void
  started: (story: Story) => void
  close: () => void
}

async function playFilm(film: HTMLVideoElement): Promise<void> {
  try {
    await film.play()
  } catch (error) {
    // Paused again before it began, it must stay still.
    if (!(error instanceof DOMException) || error.name !== 'NotAllowedError') return
    film.muted = true
    await film.play().catch(() => {})
  }
}

export const isFilm = (story: Story | undefined): boolean => story?.media.kind === 'video'

export function useStoryPlayback({ film, isLoading, giveUp, draw, started, close }: Screen) {
  const list = shallowRef<readonly Story[]>([])
  const index = ref(0)
  const current = computed(() => list.value[Math.min(index.value, list.value.length - 1)])
  const pauses = shallowReactive(new Set<PauseReason>())
  /** The running story has asked for the next one: its end, a tap and a failure may all come at once. */
  let hasAdvanced = false
  let hasFailed = false
  let elapsedMs = 0
  let waitedMs = 0
  let frame = 0

  const halt = () => cancelAnimationFrame(frame)

  function run(): void {
    halt()
    if (hasFailed) return next()
    const playing = film()
    if (playing) void playFilm(playing)
    let last = performance.now()
    const tick = () => {
      frame = requestAnimationFrame(tick)
      const now = performance.now()
      const passed = now - last
      last = now
      if (isLoading()) {
        waitedMs += passed
        if (waitedMs > patienceMs) giveUp()
        return
      }
      waitedMs = 0
      elapsedMs += passed
      const share = shareOver()
      draw(share)
      if (share === 1) next()
    }
    frame = requestAnimationFrame(tick)
  }

  function shareOver(): number {
    if (!isFilm(current.value)) return Math.min(1, elapsedMs / photoMs)
    const playing = film()
    if (!playing) return 0
    if (playing.ended) return 1
    // What a browser has recorded does not know its own length.
    const known = Number.isFinite(playing.duration) ? playing.duration : 0
    const length = known || current.value?.media.duration_seconds || 0
    // A film is over when it says so.
    return length ? Math.min(0.9999, playing.currentTime / length) : 0
  }

  function start(): void {
    halt()
    const story = current.value
    if (!story?.id) return close()
    hasAdvanced = hasFailed = false
    elapsedMs = waitedMs = 0
    const shown = film()
    if (shown) shown.currentTime = 0 // the same story once more
    pauses.delete('hold')
    draw(0)
    started(story)
    if (!pauses.size) run()
  }

  function go(to: number): void {
    index.value = to
    start()
  }

  function next(): void {
    if (hasAdvanced) return
    hasAdvanced = true
    halt()
    if (index.value >= list.value.length - 1) close()
    else go(index.value + 1)
  }

  /** The first one starts again. */
  const previous = (): void => go(Math.max(0, index.value - 1))

  function pause(reason: PauseReason): void {
    pauses.add(reason)
    halt()
    film()?.pause()
  }

  function resume(reason: PauseReason): void {
    if (pauses.delete(reason) && !pauses.size && current.value) run()
  }

  onScopeDispose(halt)

  return {
    list,
    current,
    pauses,
    next,
    previous,
    pause,
    resume,
    halt,
    begin(stories: readonly Story[], at: number): void {
      list.value = [...stories]
      pauses.clear()
      go(Math.min(at, Math.max(0, stories.length - 1)))
    },
    /** Another list takes the place of this one, and the story on screen starts again. */
    replace(stories: readonly Story[]): void {
      list.value = [...stories]
      go(Math.min(index.value, Math.max(0, stories.length - 1)))
    },
    /** It was deleted or filed, perhaps while a later one was already playing. */
    drop(storyId: string): void {
      const at = list.value.findIndex(({ id }) => id === storyId)
      if (at < 0) return
      const isShown = storyId === current.value?.id
      list.value = list.value.filter(({ id }) => id !== storyId)
      if (isShown) go(Math.min(at, Math.max(0, list.value.length - 1)))
      else if (at < index.value) index.value -= 1
    },
    /** The film has come on screen. */
    showFilm: (playing: HTMLVideoElement): void => void (pauses.size || playFilm(playing)),
    /** The film of this story cannot be played. */
    fail(storyId: string | undefined): void {
      if (storyId !== current.value?.id) return
      halt()
      hasFailed = true
      if (!pauses.size) next()
    },
  }
}
