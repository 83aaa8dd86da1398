// Seeded groups.
import type { Chat } from './chats'

export const groups: Chat[] = [
  {
    between: ['alesya', 'yanka', 'anna', 'maxim'],
    name: 'Браслаў 2.0',
    picture: 'picture-canoe',
    isPublic: true,
    ended: 38,
    unread: { anna: 3, maxim: 1, yanka: 1 },
    lines: [
      ['alesya', '', { event: 'group_created' }],
      ['alesya', '', { event: 'member_added', targets: ['yanka', 'anna', 'maxim'] }],
      ['alesya', 'Сябры, збіраемся на азёры! Ліпень, чатыры дні, дзве лодкі'],
      ['maxim', 'Я за. Лодки видел, одна точно плавает', { after: 13 }],
      ['yanka', 'А другая?'],
      ['maxim', 'Другая очень старается', { reactions: { squinting: 'alesya yanka anna' } }],
      ['anna', 'Какие числа? Мне надо отпроситься', { after: 25, as: 'dates' }],
      ['alesya', 'З 10 па 13 ліпеня', { replyTo: 'dates', as: 'july', pinnedBy: 'alesya' }],
      ['alesya', '', { event: 'chat_renamed', params: { name: 'Браслаў 2.0' } }],
      ['yanka', 'Бяру карту, насос і ровар', { after: 90 }],
      ['maxim', 'Зачем на озере велосипед?'],
      ['yanka', 'Каб даехаць да сырніка', { reactions: { fire: 'alesya' } }],
    ],
  },
  {
    between: ['grace', 'ben', 'anna', 'alesya', 'yanka'],
    name: 'Board games on Thursday',
    picture: 'picture-dice',
    isPublic: true,
    ended: 330,
    mutedFor: ['ben'],
    unread: { ben: 2 },
    lines: [
      ['grace', '', { event: 'group_created' }],
      ['grace', 'New rule: whoever wins does the washing-up'],
      ['ben', 'I have never been so calm about losing', { after: 4, reactions: { squinting: 'grace anna' } }],
      ['yanka', 'I will bring the game with the trains', { after: 40 }],
      ['anna', 'And I bring the cherry pie. Half of it. It is complicated', { after: 6 }],
    ],
  },
  {
    between: ['maxim', 'tamara', 'anna'],
    name: 'Подъезд 2',
    picture: 'picture-house',
    ended: 1440,
    mutedFor: ['anna', 'maxim'],
    lines: [
      ['maxim', '', { event: 'group_created' }],
      ['tamara', 'Кто опять оставил велосипед у лифта'],
      ['maxim', 'Ба, это Янка, он в гостях', { after: 5 }],
      ['tamara', 'Тогда пусть поднимется, есть суп', { after: 1, reactions: { heart: 'anna maxim' } }],
    ],
  },
]
