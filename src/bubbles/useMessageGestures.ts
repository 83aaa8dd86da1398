// What fingers and a mouse do to a message: a tap or a right click opens its menu, a swipe answers it, a long press chooses
// it, and once messages are being chosen a tap does that too.
import { triggerHaptic } from '@/core/haptics'
import { useLongPress } from '@/core/ui/useLongPress'
import { useSwipeToReply } from './useSwipeToReply'

interface State {
  /** Messages are being chosen. */
  selectionMode?: boolean
  selected?: boolean
  /** Parts of this one's text are being chosen. */
  textSelecting?: boolean
  message: { status: string }
}

interface Outcomes {
  reply: () => void
  enterSelection: () => void
  toggleSelect: () => void
  textSelect: () => void
  openMenu: (x: number, y: number) => void
}

/** The mouse was dragged over some of the text. */
function holdsSelection(message: Node): boolean {
  const selection = document.getSelection()
  return !!selection && !selection.isCollapsed && message.contains(selection.anchorNode)
}

/** Releasing the mouse counts as a click, also on a link whose words it has marked. A press in a text unmarks all others. */
const endsMarking = ({ detail, target, currentTarget }: MouseEvent): boolean =>
  detail > 0 && !!(target as Element).closest('p') && holdsSelection(currentTarget as Node)

/** The mouse was dragged over the text of several messages, this one among them. */
function isMarkedWithOthers(message: Node): boolean {
  const selection = document.getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  return !!range?.intersectsNode(message) && !message.contains(range.commonAncestorContainer)
}

/** `state` is read at each event. */
export function useMessageGestures(state: State, hasText: () => boolean, outcomes: Outcomes) {
  /** A gesture has just been answered: the click that some browsers send after it means nothing more. */
  let isAnswered = false
  let isTouched = false

  const isSelectable = () =>
    state.textSelecting || (state.selectionMode && state.selected && hasText()) || false
  const isSent = () => state.message.status !== 'sending'

  const swipe = useSwipeToReply({
    enabled: () => !state.selectionMode && !state.textSelecting && isSent(),
    onReply() {
      isAnswered = true
      outcomes.reply()
    },
  })
  const longPress = useLongPress({
    enabled: () => !state.textSelecting && isSent() && (!state.selectionMode || isSelectable()),
    onLongPress() {
      isAnswered = true
      triggerHaptic('light')
      if (state.selectionMode) outcomes.textSelect()
      else outcomes.enterSelection()
    },
  })

  const isChoosing = () => state.selectionMode && !state.textSelecting

  /** The wave of a voice note plays at a press, without a click. */
  function onPressCapture(event: PointerEvent): void {
    isAnswered = false
    if (isChoosing()) event.stopPropagation()
  }

  /** And at a key */
  function onKeyCapture(event: KeyboardEvent): void {
    const isOnWave = (event.target as Element).matches('[role=slider]')
    if (!isChoosing() || !isOnWave || !['Enter', ' '].includes(event.key)) return
    event.preventDefault()
    event.stopPropagation()
    outcomes.toggleSelect()
  }

  function onTouchStart(event: TouchEvent): void {
    isTouched = true
    swipe.onSwipeTouchStart(event)
    longPress.onTouchStart(event)
  }

  function onTouchEnd(event: TouchEvent): void {
    isTouched = false
    swipe.onSwipeTouchEnd()
    // Choosing messages has moved the rows: the click would meet the message that is under the finger now.
    if (isAnswered && event.cancelable) event.preventDefault()
  }

  /** While messages are being chosen, a tap chooses: also one on a picture or a link, which would open otherwise. */
  function onClickCapture(event: MouseEvent): void {
    if (!isChoosing() && !endsMarking(event)) return
    event.preventDefault()
    event.stopPropagation()
    if (!isChoosing()) return onClick(event)
    if (!isAnswered) outcomes.toggleSelect()
    isAnswered = false
  }

  function onClick({ clientX, clientY, currentTarget }: MouseEvent): void {
    if (!isAnswered && !state.textSelecting) {
      if (holdsSelection(currentTarget as Node)) outcomes.textSelect()
      else outcomes.openMenu(clientX, clientY)
    }
    isAnswered = false
  }

  /** A right click. Phones send the same for a finger that rests, which has a meaning of its own here. */
  function onContextMenu(event: PointerEvent): void {
    if (isSelectable() || isMarkedWithOthers(event.currentTarget as Node)) return
    event.preventDefault()
    if (!isTouched && event.pointerType !== 'touch') outcomes.openMenu(event.clientX, event.clientY)
  }

  return {
    isSelectable,
    swipeTransformStyle: swipe.swipeTransformStyle,
    swipeReplyOpacity: swipe.swipeReplyOpacity,
    /** For the whole row */
    on: {
      touchmove: swipe.onSwipeTouchMove,
      touchend: onTouchEnd,
      touchcancel: onTouchEnd,
      contextmenu: onContextMenu,
      click: onClick,
    },
    onTouchStart,
    onPressCapture,
    onKeyCapture,
    onClickCapture,
  }
}
