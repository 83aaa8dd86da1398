// The astronomy club: in English, with everybody in it who likes to look up.
import { may } from '../communityRights'
import type { CommunitySeed } from './communities'

/**
 * Describes one community as plain data: its people, roles, categories and channels with their
 * conversations. The parts are tied together by strings. Posters name roles, channels name
 * categories, and the icon and photos are media ids. Speakers, voters of reactions and pinners are
 * nicknames from the member list, and a reply names an earlier line of the same list. Rights are
 * flags joined with a bitwise or, so 0 adds none. Times run backwards in minutes: in the first
 * channel the gaps 1, 2800 and 2600 and an end of 130 put its start 5531 minutes ago.
 */
export const nightSky: CommunitySeed = {
  id: 'c-night-sky',
  name: 'Night Sky Club',
  description:
    'We look up together. Beginners, sleepyheads and small telescopes are welcome. When the sky is clear we meet at ten on the hill behind the library. Bring a hat.',
  icon: 'picture-telescope',
  isPublic: true,
  members: ['anna', 'ben', 'yanka', 'alesya', 'maxim', 'harriet', 'samuel', 'priya', 'gleb'],
  neighbours: { ru: 97, en: 97, be: 97 },
  roles: [
    {
      name: 'Night watch',
      color: 0x5b7cfa,
      rights: may.remove | may.invite | may.messages,
      members: ['ben'],
    },
    { name: 'Telescope crew', color: 0x2f9e8f, rights: may.channels, members: ['maxim', 'samuel'] },
    { name: 'Sky guides', color: 0xe9a43a, rights: 0, members: ['alesya', 'priya'] },
    { name: 'Members', rights: may.post },
  ],
  nicknames: { ben: '@cloudy_ben', yanka: 'Orion on wheels', samuel: 'Sam (has the keys)' },
  categories: ['On the hill', 'Indoors'],
  inviteCode: 'starry-night',
  channels: [
    {
      key: 'tonight',
      name: 'Clear tonight?',
      type: 'announcement',
      posters: ['Night watch', 'Sky guides'],
      ended: 130,
      unread: { yanka: 1, anna: 1 },
      lines: [
        [
          'priya',
          'Saturn is up at half past nine, left of the water tower. The rings are real, I checked twice.',
        ],
        [
          'ben',
          'Cloudy until Thursday. The hill is closed, the kitchen at my place is open. I have a globe and biscuits (the other kind).',
          { after: 2800, reactions: { heart: 'anna yanka', squinting: 'alesya' } },
        ],
        [
          'alesya',
          'Tonight is the night! Up to sixty shooting stars an hour after eleven, no Moon, no wind. Blankets, tea, and please no torches: your eyes need twenty minutes to get used to the dark and one second to forget it.',
          { after: 2600, photos: ['photo-milkyway'], reactions: { fire: 'anna ben maxim', heart: 'yanka' } },
        ],
      ],
      comments: {
        ended: 48,
        unread: { anna: 2 },
        lines: [
          ['yanka', 'Is a bicycle lamp a torch?'],
          ['alesya', 'Yes, Yanka', { after: 2 }],
          ['yanka', 'And if it is red?', { after: 1 }],
          ['priya', 'Red is fine! Red light does not spoil night vision', { after: 4, as: 'red' }],
          [
            'yanka',
            'I knew it. Science is on my side',
            { replyTo: 'red', reactions: { squinting: 'priya anna' } },
          ],
          ['gleb', 'I am 9 and I am allowed until midnight!!!', { after: 30 }],
          ['anna', 'Then you count, Gleb. We need somebody who does not blink', { after: 3 }],
          ['gleb', 'Last time 41. My sister said 38 but she was eating', { after: 2 }],
        ],
      },
    },
    {
      key: 'campfire',
      name: 'Campfire',
      ended: 12,
      unread: { anna: 3, ben: 1 },
      lines: [
        ['anna', 'Welcome, everybody! Say hello, and tell us the first star you could name'],
        ['harriet', 'Hello! Sirius. I thought it was a plane for two years', { after: 40 }],
        [
          'samuel',
          'The Sun. I am a practical man',
          { after: 9, reactions: { squinting: 'anna ben harriet' } },
        ],
        ['maxim', 'Polaris. Then I got lost anyway, it was cloudy', { after: 14 }],
        ['ben', 'Is it normal that I now say good night to Jupiter?', { after: 900, as: 'jupiter' }],
        ['anna', 'Only if it answers', { replyTo: 'jupiter' }],
        ['priya', 'It does, on 22 MHz. Sounds like waves on a beach', { after: 6, replyTo: 'jupiter' }],
        ['ben', 'Well, now I HAVE to say good night', { reactions: { heart: 'priya anna' } }],
        ['harriet', 'Who left a blue thermos on the hill?', { after: 1100, as: 'thermos' }],
        ['yanka', 'Me! Is there still tea in it?', { after: 25, replyTo: 'thermos' }],
        ['harriet', 'There is something in it'],
      ],
    },
    {
      key: 'seen',
      name: 'What I saw',
      category: 'On the hill',
      ended: 700,
      unread: { yanka: 2 },
      lines: [
        ['samuel', 'Jupiter with four moons, like buttons on a coat. Small telescope, big coat'],
        [
          'maxim',
          'Seen from the lake on Saturday. No tripod, so I held my breath',
          { after: 800, photos: ['photo-lake'] },
        ],
        ['alesya', 'You can hear how quiet it is', { after: 10 }],
        [
          'anna',
          'The Milky Way from our hill! Twenty seconds, and Gleb in the red hat stood still for all of them',
          {
            after: 2100,
            photos: ['photo-milkyway'],
            as: 'way',
            pinnedBy: 'ben',
            reactions: { fire: 'ben yanka maxim', heart: 'gleb' },
          },
        ],
        ['gleb', 'I BREATHED ONCE', { replyTo: 'way', reactions: { squinting: 'anna ben yanka' } }],
        ['yanka', 'I saw a satellite, a hedgehog, and then the same satellite again', { after: 300 }],
        ['harriet', 'The same hedgehog too, probably', { after: 4 }],
        ['ben', 'City lights, zero stars. For science', { after: 900, photos: ['photo-city'] }],
      ],
    },
    {
      key: 'telescopes',
      name: 'Telescope corner',
      category: 'On the hill',
      ended: 2600,
      lines: [
        ['harriet', 'I have 100 to spend and no idea. Which telescope?', { as: 'which' }],
        [
          'samuel',
          'Binoculars, 10 × 50. No, really. You will see the craters of the Moon, four moons of Jupiter and the neighbours’ new curtains, and you will still use them in ten years. Telescopes for a hundred live in cupboards. When you know what you are looking at, borrow ours for a week: the crew has two, the keys are with me, the big one needs two people and no opinions about the finder.',
          {
            after: 20,
            replyTo: 'which',
            pinnedBy: 'anna',
            reactions: { 'thumbs-up': 'harriet maxim priya' },
          },
        ],
        ['maxim', 'The finder is crooked, though', { after: 5 }],
        ['samuel', 'See? Opinions'],
      ],
    },
    {
      key: 'roof',
      name: 'Live from the hill',
      type: 'voice',
      category: 'On the hill',
      ended: 4300,
      lines: [
        ['ben', 'Those who stay at home: we talk here from ten, so you can look at the same thing'],
        ['harriet', 'From my bath I can see exactly one star, and I am very fond of it', { after: 12 }],
      ],
    },
    {
      key: 'beginners',
      name: 'No silly questions',
      category: 'Indoors',
      ended: 1500,
      lines: [
        ['yanka', 'Why is the Moon bigger near the horizon?'],
        [
          'priya',
          'It is not! Hold a coin at arm’s length next to it, then again when it is high. Same coin, same Moon',
          { after: 15 },
        ],
        [
          'yanka',
          'I did it. I feel betrayed by the Moon',
          { after: 400, reactions: { squinting: 'priya alesya' } },
        ],
        ['gleb', 'If I wave a lamp when will somebody on a star see it', { after: 600, as: 'lamp' }],
        [
          'priya',
          'The nearest one: in a bit more than four years. You will be 13. Wave nicely',
          { after: 3, replyTo: 'lamp' },
        ],
      ],
    },
  ],
}
