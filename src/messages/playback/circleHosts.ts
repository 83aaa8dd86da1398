// Where the one video element of all circles is shown: in the message's own bubble while that is in sight, else in the
// floating player. It moves with picture and sound running.
import { ref } from 'vue'

/** A bubble that is just being drawn takes the video before the floating player would flash up. */
const floatAfterMs = 250

function createVideo(): HTMLVideoElement {
  const video = document.createElement('video')
  Object.assign(video, { playsInline: true, disablePictureInPicture: true, preload: 'auto' })
  Object.assign(video.style, { width: '100%', height: '100%', objectFit: 'cover' })
  return video
}

/** Outside the page the video would stop: between two hosts it waits here. */
function createLobby(): HTMLElement {
  const lobby = document.createElement('div')
  lobby.hidden = true
  return document.body.appendChild(lobby)
}

export function createCircleHosts() {
  const isFloating = ref(false)
  const inBubbleFor = ref<number | null>(null)
  let video: HTMLVideoElement | undefined
  let lobby: HTMLElement | undefined
  let shownId: number | null = null
  let bubble: { element: HTMLElement; isVisible: boolean } | null = null
  let floating: HTMLElement | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  function place(): void {
    const isInBubble = bubble?.isVisible ?? false
    const host = isInBubble ? bubble?.element : floating
    inBubbleFor.value = isInBubble ? shownId : null
    if (shownId !== null && floating && !isInBubble) {
      timer ??= setTimeout(() => (isFloating.value = true), floatAfterMs)
    } else {
      clearTimeout(timer)
      timer = undefined
      isFloating.value = false
    }
    if (shownId === null) return video?.remove()
    const parent = host ?? (lobby ??= createLobby())
    video ??= createVideo()
    if (video.parentElement !== parent) parent.append(video)
  }

  /** Only the bubble of the playing circle counts. */
  function setBubble(messageId: number, next: typeof bubble): void {
    if (messageId !== shownId) return
    bubble = next
    place()
  }

  return {
    isFloating,
    inBubbleFor,
    video: () => (video ??= createVideo()),
    /** Shows the circle of a message, or none. */
    show(messageId: number | null) {
      if (messageId !== shownId) bubble = null
      shownId = messageId
      place()
    },
    register: (messageId: number, element: HTMLElement, isVisible: boolean) =>
      setBubble(messageId, { element, isVisible }),
    setVisible: (messageId: number, isVisible: boolean) =>
      setBubble(messageId, bubble && { ...bubble, isVisible }),
    unregister: (messageId: number) => setBubble(messageId, null),
    setFloatingHost(element: HTMLElement | null) {
      floating = element
      place()
    },
  }
}
