/*
 * Supplies the Belarusian wording for building a poll, showing it in a bubble and reporting a
 * failed creation, as one constant tree of strings.
 */
import type { pollsRu } from './polls.ru'
import type { Translation } from './shape'

/**
 * The annotation turns a missing or extra key into a compile error, but each leaf is just
 * `string`: a placeholder such as `{index}` that is dropped or misspelt here still compiles.
 */
export const pollsBe: Translation<typeof pollsRu> = {
  polls: {
    builder: {
      title: 'Новае апытанне',
      create: 'Стварыць',
      createBusy: 'Ствараем…',
      question: 'Пытанне',
      questionPlaceholder: 'Задайце пытанне',
      option: 'Варыянт {index}',
      addOption: 'Дадаць варыянт',
      removeOption: 'Прыбраць варыянт',
      removePoll: 'Прыбраць апытанне',
      multiple: 'Некалькі адказаў',
      single: 'Адзін адказ',
      pollSettings: 'Налады апытання',
      hideResults: 'Схаваць вынікі да даты',
      anonymous: 'Ананімнае галасаванне',
      emptyError: 'Увядзіце пытанне і хаця б два варыянты',
    },
    bubble: {
      you: 'Вы',
      poll: 'Апытанне',
      voting: 'Прагаласаваць',
      voted: 'Ваш голас улічаны',
      votes: '{count}',
      anonymous: 'Ананімнае',
      resultsHiddenUntil: 'Вынікі схаваныя да {datetime}',
    },
    errors: {
      createFailed: 'Не ўдалося стварыць апытанне',
    },
  },
}
