import type { Output, OutputEvents } from './output'

/** Plays through an audio or video element of the page. */
export function elementOutput(element: HTMLMediaElement, events: OutputEvents): Output {
  let frame = 0
  const report = () => {
    const { currentTime, duration } = element
    events.moved(currentTime, Number.isFinite(duration) && duration > 0 ? duration : null)
  }
  const follow = () => {
    report()
    frame = requestAnimationFrame(follow)
  }
  const rest = () => cancelAnimationFrame(frame)

  element.addEventListener('playing', () => {
    rest()
    follow() // first, so that the duration is known to whoever wants to jump at the start
    events.changed('playing')
  })
  element.addEventListener('pause', () => {
    rest()
    // Told late by a stopped element, it would be taken for a pause of the next note.
    if (element.hasAttribute('src')) events.changed('paused')
  })
  element.addEventListener('ended', events.ended)
  element.addEventListener('error', () => events.changed('error'))
  // There are no frames while the page is hidden.
  element.addEventListener('timeupdate', report)

  /** Starting is interrupted when the user pauses at once: that is no failure. */
  const play = () =>
    element.play().catch((error: unknown) => {
      if (!(error instanceof DOMException && error.name === 'AbortError')) throw error
    })

  return {
    async start({ address }, rate) {
      element.defaultPlaybackRate = rate // at which every new source begins
      element.src = address
      await play()
    },
    pause: () => element.pause(),
    resume: () => void play().catch(() => events.changed('paused')),
    stop() {
      element.pause()
      element.removeAttribute('src')
      element.load()
    },
    seek(seconds, thenPlay) {
      element.currentTime = seconds
      if (thenPlay && element.paused) void play().catch(() => {})
    },
    setRate: (rate) => (element.playbackRate = element.defaultPlaybackRate = rate),
  }
}
