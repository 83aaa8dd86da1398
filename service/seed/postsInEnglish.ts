// Seeded posts in English.
import type { SeededPost } from './posts'

/**
 * Feeds the seed with posts by ben and grace, as plain data listed from newest to oldest: hoursAgo
 * climbs from 1.2 to 366. Reactions and poll options map a label to nicknames parted by spaces,
 * and one person may stand under several emoji, as anna does on the post of 30 hours ago. Inside a
 * thread, "as" gives a comment a handle and a later comment points back with "to": "five" answers
 * "feed" and is itself answered by tamara. A handle therefore has to be set before its first "to"
 * and spelled the same way. The posts with a poll carry no text.
 */
export const postsInEnglish: SeededPost[] = [
  {
    by: 'ben',
    hoursAgo: 1.2,
    text: 'He has been sitting there since the sunset started. I asked if he wanted dinner. He said "shh".',
    photos: ['photo-cat'],
    as: 'sunset',
    reactions: { '❤️': 'grace anna alesya tamara', '😂': 'maxim', '🐈': 'yanka grace' },
    comments: [
      [
        'grace',
        'He is waiting for the pigeons to apologise',
        { as: 'pigeons', reactions: { '😂': 'ben anna' } },
      ],
      ['ben', 'They know what they did', { to: 'pigeons' }],
      ['tamara', 'Кормить надо вовремя, тогда и на закат смотреть не будет', { as: 'feed' }],
      ['ben', 'Tamara, he eats five times a day', { to: 'feed', as: 'five' }],
      ['tamara', 'Значит, мало', { to: 'five', reactions: { '❤️': 'anna maxim', '🔥': 'grace' } }],
      ['alesya', 'Які ў яго профіль! Хоць на манету', { reactions: { '❤️': 'ben' } }],
    ],
  },
  {
    by: 'grace',
    hoursAgo: 3.4,
    text: 'Meet Mr. Prickle. He delivers letters in the foggy forest, and he has never lost one.\n\nHe has lost four caps.',
    photos: ['photo-hedgehog'],
    as: 'prickle',
    reactions: { '❤️': 'anna ben alesya yanka', '😍': 'tamara alesya', '📮': 'ben' },
    comments: [
      ['anna', 'He is on duty! I can see it in the cap', { reactions: { '❤️': 'grace' } }],
      ['yanka', 'А ці возіць ён пасылкі? Мне трэба перадаць насос', { as: 'pump' }],
      [
        'grace',
        'Only if the pump fits between the needles',
        { to: 'pump', reactions: { '😂': 'yanka alesya' } },
      ],
    ],
  },
  {
    by: 'ben',
    hoursAgo: 9,
    poll: {
      question: 'It is 18:00 on a Friday and the build is green. Do we release?',
      options: {
        'Of course, it is green': 'maxim yanka',
        'Never on a Friday': 'grace harriet priya',
        'Release, then turn the phone off': '',
        'Ask the cat': 'alesya',
      },
      anonymous: true,
    },
    reactions: { '😂': 'anna grace maxim' },
    comments: [
      ['anna', 'You would not be asking if you had not already pressed it', { as: 'pressed' }],
      [
        'ben',
        'I would like to speak to a lawyer',
        { to: 'pressed', reactions: { '😂': 'anna maxim grace' } },
      ],
    ],
  },
  {
    by: 'grace',
    hoursAgo: 21,
    text: 'Thursday is at my place. Bring a game, a snack, or a good excuse.',
    on: 'Board games on Thursday',
    as: 'thursday',
    reactions: { '🎲': 'ben anna yanka', '❤️': 'alesya' },
    comments: [
      ['ben', 'I bring the excuse, just in case', { reactions: { '😂': 'grace' } }],
      ['grace', 'New rule: whoever wins does the washing-up', { as: 'rule' }],
      ['ben', 'I have never been so calm about losing', { to: 'rule', reactions: { '😂': 'grace anna' } }],
      ['yanka', 'I bring the trains'],
      ['anna', 'And I bring the cherry pie. Half of it. It is complicated'],
    ],
  },
  {
    by: 'ben',
    hoursAgo: 22.5,
    on: 'Board games on Thursday',
    poll: {
      question: 'What do we play first?',
      options: { 'The one with the trains': 'yanka alesya', 'The one with the sheep': 'grace', Cards: '' },
      multiple: true,
    },
  },
  {
    by: 'ben',
    hoursAgo: 30,
    text: 'Today I deleted 400 lines and everything still works. I have never been so worried.',
    reactions: { '😂': 'anna maxim', '🔥': 'anna grace' },
    comments: [['maxim', 'Верни на место и никому не говори', { reactions: { '😂': 'anna ben' } }]],
  },
  {
    by: 'grace',
    hoursAgo: 41,
    text: 'It rained all day, so I drew the rain.',
    photos: ['photo-rain'],
    reactions: { '❤️': 'alesya anna', '☔': 'ben' },
  },
  {
    by: 'ben',
    hoursAgo: 52,
    text: 'The light on the bridge this morning. I was late for work, and I regret nothing.',
    photos: ['photo-bridge', 'photo-city'],
    as: 'bridge',
    reactions: { '❤️': 'grace anna tamara', '🌉': 'yanka' },
    comments: [
      ['anna', 'So that is why the meeting started at 9:40'],
      ['grace', 'Worth it. I want to paint this one'],
    ],
  },
  {
    by: 'grace',
    hoursAgo: 66,
    text: 'Plant report. Eleven alive, one pretending.',
    reactions: { '🌿': 'alesya tamara', '😂': 'ben' },
    comments: [['ben', 'You said a reasonable number', { reactions: { '😂': 'grace anna' } }]],
  },
  {
    by: 'ben',
    hoursAgo: 80,
    text: `A small guide to living with a cat who thinks he is the landlord:

1. The warm chair is his. All chairs are warm chairs.
2. A closed door is an insult. So is an open one.
3. If you sit down, you are furniture. Behave accordingly.
4. Meetings are public. He will attend.
5. You may sleep in the bed, in the shape that is left.

Rent is paid in tuna, on the first of every hour.`,
    reactions: { '😂': 'grace anna maxim yanka alesya', '❤️': 'tamara' },
    comments: [
      ['anna', 'Number 5 is physics'],
      ['grace', 'Can confirm, I have been furniture'],
    ],
  },
  {
    by: 'grace',
    hoursAgo: 97,
    text: 'Things I learned at the market: you can pay for apples with a drawing of apples.',
    photos: ['photo-market'],
    reactions: { '🍎': 'tamara anna', '❤️': 'ben' },
    comments: [['tamara', 'Это у Галины? Она мне сдачу орехами даёт', { reactions: { '❤️': 'grace' } }]],
  },
  {
    by: 'ben',
    hoursAgo: 118,
    text: 'Is it still a short walk if you got lost twice?',
    reactions: { '😂': 'grace' },
  },
  {
    by: 'grace',
    hoursAgo: 131,
    text: 'Page one and page two, side by side for the first time.',
    photos: ['photo-forest', 'photo-hedgehog'],
    reactions: { '❤️': 'anna ben alesya', '📚': 'alesya' },
  },
  { by: 'ben', hoursAgo: 150, text: 'Fixed the kitchen tap with a video and two towels. Mostly towels.' },
  {
    by: 'grace',
    hoursAgo: 171,
    poll: {
      question: 'Which cap should Mr. Prickle wear in winter?',
      options: { 'Red with a pompom': 'tamara', 'Blue, official': 'maxim', Both: 'alesya yanka' },
    },
    reactions: { '❤️': 'alesya' },
  },
  {
    by: 'ben',
    hoursAgo: 200,
    text: 'My dad has discovered stickers. Please send help.',
    reactions: { '😂': 'anna grace', '🙏': 'maxim' },
  },
  {
    by: 'grace',
    hoursAgo: 226,
    text: 'A blank page is just fog with good posture.',
    reactions: { '❤️': 'alesya' },
  },
  {
    by: 'ben',
    hoursAgo: 251,
    text: 'First ride on the old bike. It has one gear and it is the wrong one.',
    photos: ['photo-bicycle'],
    reactions: { '🚲': 'yanka maxim', '🔥': 'yanka' },
    comments: [
      ['yanka', 'One gear is enough when the heart has three', { reactions: { '❤️': 'alesya ben' } }],
    ],
  },
  { by: 'grace', hoursAgo: 290, text: 'Does anybody have a spare umbrella and a story about it?' },
  {
    by: 'ben',
    hoursAgo: 322,
    text: 'Only friends see this: I do not actually like the pizza from the good place.',
    visibility: 'friends',
    reactions: { '😮': 'grace anna' },
    comments: [['grace', 'Who are you', { reactions: { '😂': 'anna' } }]],
  },
  { by: 'ben', hoursAgo: 340, text: 'Presents: Grace, fern. Dad, larger letters.', visibility: 'nobody' },
  {
    by: 'grace',
    hoursAgo: 366,
    text: 'Hello, town. I brought pencils.',
    reactions: { '👋': 'ben anna alesya' },
  },
]
