// A poll while it is being written, for a chat or for a post.

export interface PollForm {
  question: string
  /** Each with a key of its own: one that is removed takes its field along, not the last one's. */
  options: { key: number; text: string }[]
  multiple: boolean
  anonymous: boolean
  hidesResults: boolean
  /** As the field for it writes it, in local time */
  hiddenUntil: string
}

const dayMs = 86_400_000

export const emptyPollForm = (): PollForm => ({
  question: '',
  options: [1, 2].map((key) => ({ key, text: '' })),
  multiple: false,
  anonymous: false,
  hidesResults: false,
  hiddenUntil: '',
})

export function addPollOption({ options }: PollForm): void {
  options.push({ key: Math.max(...options.map(({ key }) => key)) + 1, text: '' })
}

function asWritten(ms: number): string {
  const zoneMs = new Date(ms).getTimezoneOffset() * 60_000
  return new Date(ms - zoneMs).toISOString().slice(0, 16)
}

export function hidePollResults(form: PollForm, on: boolean): void {
  form.hidesResults = on
  if (on) form.hiddenUntil ||= asWritten(Date.now() + dayMs)
}

/** What the service is told, or nothing while there are fewer than two answers to choose from. */
export function pollDraftOf({ question, options, multiple, anonymous, hidesResults, hiddenUntil }: PollForm) {
  const given = options.map(({ text }) => text.trim()).filter(Boolean)
  if (given.length < 2) return null
  const until = hidesResults ? Date.parse(hiddenUntil) : NaN
  return {
    question: question.trim(),
    multiple,
    anonymous,
    hide_results_until: Number.isNaN(until) ? null : new Date(until).toISOString(),
    options: given,
  }
}
