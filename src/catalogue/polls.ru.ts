/**
 * Holds the Russian poll texts and, through `typeof pollsRu`, sets the keys that the Belarusian
 * and English trees must have. `TextKey` takes its dotted keys from here too, such as
 * `polls.builder.title`, so a renamed key breaks compilation wherever the old one is used.
 */
export const pollsRu = {
  polls: {
    builder: {
      title: 'Новый опрос',
      create: 'Создать',
      createBusy: 'Создаём…',
      question: 'Вопрос',
      questionPlaceholder: 'Задайте вопрос',
      option: 'Вариант {index}',
      addOption: 'Добавить вариант',
      removeOption: 'Убрать вариант',
      removePoll: 'Убрать опрос',
      multiple: 'Несколько ответов',
      single: 'Один ответ',
      pollSettings: 'Настройки опроса',
      hideResults: 'Скрыть результаты до даты',
      anonymous: 'Анонимное голосование',
      emptyError: 'Введите вопрос и хотя бы два варианта',
    },
    bubble: {
      you: 'Вы',
      poll: 'Опрос',
      voting: 'Проголосовать',
      voted: 'Ваш голос учтён',
      votes: '{count}',
      anonymous: 'Анонимный',
      resultsHiddenUntil: 'Результаты скрыты до {datetime}',
    },
    errors: {
      createFailed: 'Не удалось создать опрос',
    },
  },
}
