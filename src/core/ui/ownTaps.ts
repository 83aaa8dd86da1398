// A finger that taps twice means what it hit first, and not what has come under it since: a question's red button, the next
// person's request, the camera of the call that it has just answered.

const quickMs = 400
const nearPx = 24

/**
 * What can't be taken back or reaches others has the attribute `data-own-tap`, and so has what closes over it: a quick
 * second tap counts there only if the first one was there, too, and nowhere else after one there. If an element stays
 * while its subject changes, the attribute's value names the subject.
 */
function ownerOf({ target }: Event) {
  const element = (target as Element).closest<HTMLElement>('[data-own-tap]')
  return { element, subject: element?.dataset.ownTap }
}

export function keepTapsApart(): void {
  const none = {
    timeStamp: -Infinity,
    clientX: 0,
    clientY: 0,
    isStray: false,
    countedAt: -Infinity,
    owner: {} as ReturnType<typeof ownerOf>,
  }
  let last = none
  const onTap = (event: MouseEvent) => {
    const { type, timeStamp, clientX, clientY, button, detail } = event
    const isPress = type === 'pointerdown' // some things act on it, and may be gone before there is a click
    if (isPress ? button : !detail) return // no tap, but a mouse that asks for a menu, or a key
    const owner = ownerOf(event)
    // Whoever goes on tapping means what is there now, unless it can't be taken back.
    const since = isPress && !owner.element ? last.countedAt : last.timeStamp
    const isStray =
      timeStamp - since < quickMs &&
      Math.hypot(clientX - last.clientX, clientY - last.clientY) < nearPx &&
      // The click of a press counts though its subject has changed meanwhile: one hangs up while the other answers.
      (owner.element !== last.owner.element ||
        (isPress ? owner.subject !== last.owner.subject : last.isStray))
    if (isStray) {
      event.preventDefault()
      // A press beside the controls may begin a swipe, which is meant for what is there now.
      if (!isPress || (event.target as Element).closest('button, [role=slider]'))
        event.stopImmediatePropagation()
    }
    if (!isPress) return
    // A third one after a stray one would be for the first one's owner, too.
    const counted = isStray ? last : { owner, countedAt: timeStamp }
    last = { ...counted, timeStamp, clientX, clientY, isStray }
  }
  addEventListener('pointerdown', onTap, { capture: true })
  addEventListener('click', onTap, { capture: true })
  addEventListener('pointercancel', () => (last = none), { capture: true }) // a finger that scrolls
}
