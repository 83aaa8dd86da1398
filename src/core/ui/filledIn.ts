/**
 * Some password managers tell of what they fill in with `change` alone. Whoever listens to the field hears it as if it was
 * typed: <input :value="text" @change="hearFilledIn($event, text)">.
 */
export function hearFilledIn({ target }: Event, known: unknown): void {
  const field = target as HTMLInputElement
  if (field.value !== known) field.dispatchEvent(new Event('input', { bubbles: true }))
}
