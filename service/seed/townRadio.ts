// The radio station of the town, in Belarusian.
import { may } from '../communityRights'
import type { CommunitySeed } from './communities'

/**
 * Describes one whole community as data: its people, roles, channels and the talk in them. The
 * parts refer to each other by plain text, so a renamed role must also change in the posters of
 * "air", and a renamed category in each channel that carries it. Everyone who speaks, reacts,
 * holds a listed role or has unread messages is among the members. Rights are bit flags joined
 * with |, so the hosts get both edit and roles. A line is author, text and optional details, and
 * the comments under "air" form a second conversation with their own ended and unread.
 */
export const townRadio: CommunitySeed = {
  id: 'c-town-radio',
  name: 'Радыё «Ліпа»',
  description:
    'Гарадское радыё з бібліятэкі: гарбата, старыя пласцінкі і навіны, якія можна расказаць бабулі. Эфір штодня з сямі вечара.',
  icon: 'picture-radio',
  isPublic: true,
  members: ['alesya', 'yanka', 'maxim', 'viktar', 'zosia'],
  neighbours: { ru: 6, en: 3, be: 17 },
  roles: [
    { name: 'Вядучыя', color: 0xd1495b, rights: may.edit | may.roles, members: ['yanka', 'viktar'] },
    { name: 'Слухачы', rights: may.post },
  ],
  nicknames: { yanka: '@nachny_rovar', viktar: 'Пан Віктар' },
  categories: ['Студыя', 'За сцяной'],
  inviteCode: 'radyjo-lipa',
  channels: [
    {
      key: 'air',
      name: 'Сёння ў эфіры',
      type: 'announcement',
      posters: ['Вядучыя'],
      ended: 260,
      unread: { maxim: 1 },
      lines: [
        [
          'viktar',
          'Расклад аўтобусаў за 1978 год, частка другая. Прыпынкі «Млын» і «Старая ліпа». Хусцінкі з сабой.',
        ],
        [
          'yanka',
          'Сёння «Начны ровар» з берага возера: жабы ўжывую, хвіліна цішыні і адна песня пра дарогу. Мікрафон у вадзе быў толькі раз.',
          { after: 2700, photos: ['photo-lake'], reactions: { fire: 'alesya zosia' } },
        ],
      ],
      comments: {
        ended: 200,
        unread: { yanka: 1 },
        lines: [
          ['zosia', 'Якая жаба спявала першай? Вельмі чысты голас'],
          ['yanka', 'Гэта быў Максім', { after: 5, reactions: { squinting: 'alesya zosia maxim' } }],
          ['maxim', 'Я готов к сольной программе', { after: 12 }],
        ],
      },
    },
    {
      key: 'requests',
      name: 'Заяўкі на песні',
      category: 'Студыя',
      ended: 60,
      unread: { yanka: 2, alesya: 1 },
      lines: [
        ['zosia', 'Пастаўце, калі ласка, нешта для тых, хто мые посуд'],
        ['yanka', 'Вальс падыдзе?', { after: 6 }],
        ['zosia', 'Я ж разаб’ю ўсе талеркі!', { after: 1, reactions: { squinting: 'yanka viktar' } }],
        ['maxim', 'Можно песню для бабушки? Она слушает, но стесняется написать', { after: 900 }],
        [
          'viktar',
          'Для Тамары Ільінічны ў мяне ёсць пласцінка. Яна ведае, якая',
          { after: 30, reactions: { heart: 'maxim alesya' } },
        ],
        ['alesya', 'Пан Віктар!', { after: 1 }],
      ],
    },
    {
      key: 'stories',
      name: 'Гісторыі для эфіру',
      category: 'Студыя',
      ended: 1900,
      lines: [
        [
          'alesya',
          'Сябры, збіраем гісторыі пра горад. Трэба няшмат: хто, дзе і чым гэта пахла. Учора пані Марыля расказала, як у 1962 годзе ў кінатэатр прыйшла карова, заняла месца ў апошнім шэрагу і даглядзела фільм да канца. Квітка ў яе не было, але і ніхто не спытаў. Пішыце сюды тэкстам або голасам, я ўсё запішу і прачытаю ў нядзелю.',
          { pinnedBy: 'yanka', reactions: { heart: 'zosia viktar maxim' } },
        ],
        ['viktar', 'Фільм быў пра каўбояў. Карова плакала', { after: 45 }],
        ['zosia', 'Мой дзед пасадзіў тую самую ліпу. Казаў, што гэта яблыня', { after: 200, voice: 6 }],
        ['alesya', 'Гэта адкрыццё перадачы', { after: 3 }],
      ],
    },
    {
      key: 'microphone',
      name: 'Мікрафон уключаны',
      type: 'voice',
      category: 'Студыя',
      ended: 90_000,
      lines: [],
    },
    {
      key: 'kitchen',
      name: 'Кухня',
      category: 'За сцяной',
      ended: 820,
      lines: [
        ['yanka', 'Хто з’еў пірог вядучага?'],
        [
          'viktar',
          'Эфір быў доўгі',
          { after: 2, photos: ['photo-pie'], reactions: { squinting: 'alesya yanka' } },
        ],
      ],
    },
  ],
}
