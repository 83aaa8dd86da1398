/** On a touch screen only those who go from one thing to the next with a keyboard see where they are (base.css). */
export function showRingsAfterTab(): void {
  const onKey = ({ key }: KeyboardEvent) => key === 'Tab' && document.documentElement.classList.add('tabbed')
  addEventListener('keydown', onKey, true)
}
