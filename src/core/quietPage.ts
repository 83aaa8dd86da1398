/** What a call plays itself has this mark. */
const isOfCall = (element: Element) => element.hasAttribute('data-livekit-audio')

function hush(element: HTMLMediaElement): void {
  if (!element.muted && !isOfCall(element)) element.pause()
}
const onPlay = ({ target }: Event) => void (target instanceof HTMLMediaElement && hush(target))

/** Nothing in the page sounds any more: not what plays, nor what a late answer or a headset starts. Answers how to end it. */
export function quietPage(): () => void {
  document.querySelectorAll<HTMLMediaElement>('audio, video').forEach(hush)
  document.addEventListener('play', onPlay, true)
  return () => document.removeEventListener('play', onPlay, true)
}
