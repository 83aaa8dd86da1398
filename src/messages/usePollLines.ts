import { nextTick, type Ref } from 'vue'
import { addPollOption, type PollForm } from './pollForm'

/** The question and the answers of a poll that is being written, as the fields in `block`. */
export function usePollLines(poll: () => PollForm, block: Readonly<Ref<HTMLElement | null>>) {
  const fieldsIn = () => [...(block.value?.querySelectorAll('input') ?? [])]

  async function addOption(): Promise<void> {
    addPollOption(poll())
    await nextTick()
    fieldsIn().at(-1)?.focus()
  }

  return {
    addOption,
    /** Leads on to the next answer. By itself it would send what the poll is for, with half a poll or none. */
    onEnter(event: KeyboardEvent): void {
      const field = event.target
      if (!(field instanceof HTMLInputElement) || event.isComposing) return
      event.preventDefault()
      const fields = fieldsIn()
      const next = fields[fields.indexOf(field) + 1]
      if (next) next.focus()
      else if (field.value.trim()) void addOption()
    },
  }
}
