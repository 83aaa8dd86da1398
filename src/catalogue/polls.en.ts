/*
 * Supplies the English wording for the poll builder, the poll bubble and the failed creation, in a
 * constant tree that takes its keys from the Russian one.
 */
import type { pollsRu } from './polls.ru'
import type { Translation } from './shape'

/**
 * Placeholders such as `{count}` and `{datetime}` have to be spelt as in the Russian texts,
 * because the type compares keys and not what the strings contain.
 */
export const pollsEn: Translation<typeof pollsRu> = {
  polls: {
    builder: {
      title: 'New poll',
      create: 'Create',
      createBusy: 'Creating…',
      question: 'Question',
      questionPlaceholder: 'Ask a question',
      option: 'Option {index}',
      addOption: 'Add option',
      removeOption: 'Remove option',
      removePoll: 'Remove poll',
      multiple: 'Multiple choice',
      single: 'Single choice',
      pollSettings: 'Poll settings',
      hideResults: 'Hide results until date',
      anonymous: 'Anonymous voting',
      emptyError: 'Enter a question and at least two options',
    },
    bubble: {
      you: 'You',
      poll: 'Poll',
      voting: 'Vote',
      voted: 'Your vote is counted',
      votes: '{count}',
      anonymous: 'Anonymous',
      resultsHiddenUntil: 'Results hidden until {datetime}',
    },
    errors: {
      createFailed: 'Could not create the poll',
    },
  },
}
