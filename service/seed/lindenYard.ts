// The neighbours around one yard, in Russian.
import { may } from '../communityRights'
import type { CommunitySeed } from './communities'

/**
 * Parts refer to each other by exact text: a channel's `category` and `posters` must repeat the
 * names in `categories` and `roles`, so rename them together. An unmatched category leaves the
 * channel outside all of them, as the news channel is by having none. `tamara` comes first in
 * `members` and is therefore the owner. Rights are flags joined with `|`; the last role is
 * everybody's and lists no members. A line named with `as` has to stand before the one that
 * replies to it. The voice channel has no lines, so its read marks are 0.
 */
export const lindenYard: CommunitySeed = {
  id: 'c-linden-yard',
  name: 'Липовый двор',
  description: 'Три дома, одна липа, один кот на всех.\nСначала здороваемся, потом про парковку.',
  icon: 'picture-linden',
  isPublic: false,
  members: ['tamara', 'maxim', 'anna', 'lidia', 'gleb'],
  neighbours: { ru: 38, en: 2, be: 4 },
  roles: [
    {
      name: 'Старшие по подъездам',
      color: 0x4f8a4d,
      rights: may.edit | may.remove | may.channels | may.messages,
      members: ['maxim', 'lidia'],
    },
    { name: 'Садовники', rights: 0, color: 0xd9566b, members: ['anna'] },
    { name: 'Соседи', rights: may.post },
  ],
  nicknames: { tamara: 'Тамара Ильинична, 2-й подъезд', gleb: 'Глеб с третьего этажа' },
  mutedFor: ['anna'],
  categories: ['Двор', 'Дом'],
  inviteCode: 'lipovy-dvor',
  channels: [
    {
      key: 'news',
      name: 'Объявления',
      type: 'announcement',
      posters: ['Старшие по подъездам'],
      ended: 1300,
      unread: { anna: 1 },
      lines: [
        ['maxim', 'Во вторник с 10 до 16 не будет горячей воды. Холодная будет, она никогда не подводит.'],
        [
          'tamara',
          'В субботу в одиннадцать сажаем цветы у липы. Лопаты у меня, перчатки свои. После посадки пирог',
          { after: 4000, photos: ['photo-yard'], reactions: { heart: 'anna maxim lidia' } },
        ],
      ],
      comments: {
        ended: 900,
        lines: [
          ['lidia', 'Пирог с чем?'],
          ['tamara', 'С вишней', { after: 2 }],
          ['lidia', 'Тогда нас будет двенадцать', { after: 1, reactions: { squinting: 'tamara anna' } }],
        ],
      },
    },
    {
      key: 'bench',
      name: 'Скамейка',
      category: 'Двор',
      ended: 35,
      unread: { anna: 2, tamara: 1 },
      lines: [
        ['lidia', 'Кто вчера в полночь играл на гитаре?', { as: 'guitar' }],
        ['maxim', 'Это был не я', { after: 3 }],
        ['lidia', 'Жаль. Хорошо играли', { after: 1, reactions: { squinting: 'anna tamara' } }],
        ['maxim', 'Это был я', { replyTo: 'guitar' }],
        [
          'anna',
          'Липа зацвела! Откройте окна',
          { after: 700, photos: ['photo-yard'], reactions: { heart: 'tamara lidia maxim' } },
        ],
        [
          'tamara',
          'Собираем когда сухо и не у дороги. Сушить на газете, в темноте',
          { after: 20, pinnedBy: 'maxim' },
        ],
        ['gleb', 'Можно я залезу?', { after: 15 }],
        ['lidia', 'Нет', { after: 1 }],
        ['tamara', 'Нет'],
        ['gleb', 'Я уже', { after: 1, reactions: { squinting: 'anna maxim' } }],
      ],
    },
    {
      key: 'cat',
      name: 'Где кот',
      category: 'Двор',
      ended: 220,
      unread: { maxim: 1 },
      lines: [
        ['anna', 'На нашей скамейке. Занял всю'],
        ['lidia', 'Ел у меня в семь', { after: 50, as: 'seven' }],
        ['tamara', 'Странно, в семь он ел у меня', { replyTo: 'seven' }],
        ['maxim', 'И у меня. Это талант', { after: 2 }],
        [
          'anna',
          'Посмотрите на это лицо. Он голодал неделю',
          { after: 600, photos: ['photo-cat'], reactions: { heart: 'lidia tamara' } },
        ],
      ],
    },
    {
      key: 'repairs',
      name: 'Лифт и трубы',
      category: 'Дом',
      ended: 3100,
      lines: [
        ['lidia', 'Лифт в первом подъезде опять разговаривает'],
        ['maxim', 'Что говорит?', { after: 8 }],
        ['lidia', 'Скрипит. Но с выражением', { after: 1 }],
        [
          'maxim',
          'Мастер будет в четверг, с девяти до «ждите»',
          { after: 90, reactions: { 'thumbs-up': 'lidia anna' } },
        ],
      ],
    },
    { key: 'tea', name: 'Чай на лавочке', type: 'voice', category: 'Двор', ended: 90_000, lines: [] },
  ],
}
