/** Enter ends the writing: a phone's keyboard goes, and the keys go on in the dialog around it. */
export function leaveField({ target }: KeyboardEvent): void {
  if (target instanceof Element) target.closest<HTMLElement>('[role=dialog]')?.focus()
}
