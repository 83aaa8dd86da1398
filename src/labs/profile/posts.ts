// What people in the lab have written.
import type { LabPoll, LabPostContent, LabReaction } from './parts/records'

/**
 * Content is spread last, so whatever an entry names wins over the defaults, and a feed states
 * just what differs. The repost, for example, names repostOf and its reactions and so gets an
 * empty text, no pictures and a null poll. The default reactions array is made anew on each call,
 * so posts do not share it.
 */
const post = (id: string, views: number, content: Partial<LabPostContent>): LabPostContent => ({
  id,
  views,
  justNow: false,
  text: '',
  media: 0,
  visibility: 'everyone',
  repostOf: null,
  reactions: [],
  comments: 0,
  poll: null,
  ...content,
})

/**
 * The reader counts as not having reacted unless the third argument says so: hearts(24, true)
 * becomes a count of 24 with me set. The count is kept as given, and me adds nothing to it.
 */
const reaction = (emoji: string, count: number, me = false): LabReaction => ({ emoji, count, me })
const hearts = (count: number, me = false) => reaction('❤️', count, me)

/** `choice` is the option that the reader voted for. */
const poll = (
  question: string,
  total: number,
  options: [text: string, votes?: number][],
  choice?: number,
): LabPoll => ({
  question,
  total,
  options: options.map(([text, votes], index) => ({ id: `option-${index}`, text, votes })),
  myVotes: choice === undefined ? [] : [`option-${choice}`],
})

/**
 * The feed for a state whose key has no entry in ownFeeds. The hint of the state 'full' promises
 * three posts, so a change in length has to reach that text too. Poll totals are written by hand
 * and not summed: here 27 + 10 + 6 gives the 43. The last argument, 1, counts from zero and marks
 * 'option-1', the second answer.
 */
export const defaultFeed: LabPostContent[] = [
  post('harbour', 143, {
    justNow: true,
    text: 'Утро на набережной. Чайки проснулись раньше всех.',
    media: 3,
    reactions: [hearts(24, true), reaction('🔥', 9), reaction('😎', 3)],
    comments: 12,
  }),
  post('weekend', 87, {
    visibility: 'friends',
    reactions: [hearts(8)],
    comments: 4,
    poll: poll(
      'Куда едем в субботу?',
      43,
      [
        ['К озеру', 27],
        ['В старый город', 10],
        ['Остаёмся дома', 6],
      ],
      1,
    ),
  }),
  post('bread', 12, {
    text: 'Первый хлеб в новой печи. Корочка удалась!',
    media: 1,
    reactions: [reaction('👍', 5), hearts(1, true)],
  }),
]

/**
 * Indexed by the key of a LabState, so the two spellings must agree: a key that matches nothing
 * raises no error and shows defaultFeed instead. The nine entries of 'post-types' are counted out
 * in the hint of that state. Its three polls cover three cases: options without votes and no
 * choice, votes with a choice (61 + 33 + 17 + 7 = 118), and no options at all with a total of 0.
 * The paragraphs of 'post-long' are joined by an empty line, so whatever draws the text has to
 * keep line breaks to show them apart.
 */
export const ownFeeds: Partial<Record<string, LabPostContent[]>> = {
  'post-types': [
    post('text', 96, {
      justNow: true,
      text: 'Сегодня весь день идёт дождь, и это прекрасный повод никуда не спешить.',
      reactions: [hearts(7), reaction('😴', 2)],
      comments: 3,
    }),
    post('one-photo', 214, {
      justNow: true,
      text: 'Закат с крыши. Без фильтров.',
      media: 1,
      reactions: [hearts(31, true), reaction('✨', 6)],
      comments: 9,
    }),
    post('two-photos', 68, {
      text: 'До и после ремонта.',
      media: 2,
      reactions: [reaction('👍', 5)],
      comments: 2,
    }),
    post('three-photos', 143, {
      text: 'Три вида из одного окна.',
      media: 3,
      reactions: [hearts(24), reaction('🔥', 9)],
      comments: 12,
    }),
    post('five-photos', 320, {
      text: 'Всё, что осталось от отпуска.',
      media: 5,
      reactions: [hearts(44, true), reaction('🔥', 12), reaction('😍', 5)],
      comments: 18,
    }),
    post('open-poll', 41, {
      reactions: [hearts(3)],
      comments: 6,
      poll: poll('Чай или кофе?', 64, [['Чай'], ['Кофе'], ['Какао с зефиром']]),
    }),
    post('voted-poll', 118, {
      reactions: [hearts(9)],
      comments: 14,
      poll: poll(
        'Во что играем вечером?',
        118,
        [
          ['В настолки', 61],
          ['В шахматы', 33],
          ['В города', 17],
          ['В молчанку', 7],
        ],
        2,
      ),
    }),
    post('bare-poll', 22, {
      visibility: 'friends',
      comments: 1,
      poll: poll('Кто помнит, как называлось то кафе у вокзала?', 0, []),
    }),
    post('repost', 64, { repostOf: 'Тимур Сафин', reactions: [hearts(3)] }),
  ],
  'post-long': [
    post('long', 512, {
      text: [
        'Три года назад я впервые вышла на эту тропу с чужим рюкзаком и картой, на которой не было половины поворотов.',
        'В тот раз мы заблудились через час. Нашли ручей, потом пасеку, потом старика, который молча напоил нас чаем и показал рукой на север.',
        'С тех пор я возвращаюсь сюда каждую осень. Пасека на месте, ручей стал уже, а старик теперь машет мне издалека.',
        'Если соберётесь — берите тёплые носки и не верьте указателю у моста: он смотрит не туда с самого начала.',
      ].join('\n\n'),
      media: 1,
      reactions: [hearts(64, true), reaction('🔥', 18), reaction('😮', 6), reaction('💯', 4)],
      comments: 27,
    }),
  ],
  'post-many-media': [
    post('many-media', 431, {
      justNow: true,
      text: 'Шесть кадров с одной прогулки.',
      media: 6,
      reactions: [hearts(88, true), reaction('🔥', 21)],
      comments: 15,
    }),
  ],
  'post-poll-voted': [
    post('poll-voted', 233, {
      justNow: true,
      text: 'Выбираем имя коту.',
      reactions: [hearts(12), reaction('🤔', 4)],
      comments: 19,
      poll: poll(
        'Как назовём?',
        96,
        [
          ['Барсик', 52],
          ['Кефир', 21],
          ['Граф', 17],
          ['Просто Кот', 6],
        ],
        1,
      ),
    }),
  ],
}
