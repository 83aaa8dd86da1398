// A finger that taps twice means what it hit first, and not what has come under it since: a question's red button, the next
// person's request, the camera of the call that it has just answered.

const quickMs = 400
const nearPx = 24

/**
 * What can't be taken back or reaches others has the attribute `data-own-tap`: a quick second tap counts there only if the
 * first one was there, too, and nowhere else after one there. If an element stays while its subject changes, the
 * attribute's value names the subject.
 */
function ownerOf({ target }: Event) {
  const element = (target as Element).closest<HTMLElement>('[data-own-tap]')
  return { element, subject: element?.dataset.ownTap }
}

export function keepTapsApart(): void {
  let last = { timeStamp: -Infinity, clientX: 0, clientY: 0, owner: {} as ReturnType<typeof ownerOf> }
  const onClick = (event: MouseEvent) => {
    const { timeStamp, clientX, clientY, detail } = event
    if (!detail) return // no tap, but a key
    let owner = ownerOf(event)
    const isSecond =
      timeStamp - last.timeStamp < quickMs &&
      Math.hypot(clientX - last.clientX, clientY - last.clientY) < nearPx
    if (isSecond && (owner.element !== last.owner.element || owner.subject !== last.owner.subject)) {
      event.preventDefault()
      event.stopImmediatePropagation()
      owner = last.owner // a third one would be for it, too
    }
    last = { timeStamp, clientX, clientY, owner }
  }
  addEventListener('click', onClick, { capture: true })
}
