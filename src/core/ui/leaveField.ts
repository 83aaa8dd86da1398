import { isForInputMethod } from './composing'

/** Enter ends the writing: a phone's keyboard goes, and the keys go on in the dialog around it. */
export function leaveField(event: KeyboardEvent): void {
  const { target } = event
  if (!isForInputMethod(event) && target instanceof Element)
    target.closest<HTMLElement>('[role=dialog]')?.focus()
}
