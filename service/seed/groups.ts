// Seeded groups. What their members say stands on their walls, with the other posts.
import type { Chat } from './chats'

/**
 * A month is taken as 30 days, 43,200 minutes, so `2 * minutesInMonth` is 86,400 minutes before
 * now.
 */
const minutesInMonth = 30 * 24 * 60

/**
 * Each has a name, which is what makes `addChat` create a group owned by the first nickname. The
 * lines are events with an empty text. `unread` may exceed the lines written here: unless other
 * messages have joined by then, it simply means that nothing was read.
 */
export const groups: Chat[] = [
  {
    between: ['alesya', 'yanka', 'anna', 'maxim'],
    name: 'Браслаў 2.0',
    picture: 'picture-canoe',
    isPublic: true,
    ended: 2 * minutesInMonth,
    unread: { anna: 3, maxim: 1 },
    lines: [
      ['alesya', '', { event: 'group_created' }],
      ['alesya', '', { event: 'member_added', targets: ['yanka', 'anna', 'maxim'] }],
      ['alesya', '', { event: 'chat_renamed', params: { name: 'Браслаў 2.0' }, after: 90 }],
    ],
  },
  {
    between: ['grace', 'ben', 'anna', 'alesya', 'yanka'],
    name: 'Board games on Thursday',
    picture: 'picture-dice',
    isPublic: true,
    ended: 5 * minutesInMonth,
    mutedFor: ['ben'],
    unread: { ben: 2 },
    lines: [['grace', '', { event: 'group_created' }]],
  },
  {
    between: ['maxim', 'tamara', 'anna'],
    name: 'Подъезд 2',
    picture: 'picture-house',
    ended: 9 * minutesInMonth,
    mutedFor: ['anna', 'maxim'],
    lines: [['maxim', '', { event: 'group_created' }]],
  },
]
