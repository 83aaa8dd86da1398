/*
 * Checks the Russian lines for system messages as the viewer anna reads them. Each table row is
 * packed into JSON content and passes through parsing, the choice of a text and the filling in of
 * names. The last test sends content that holds no event.
 */
import { expect, it } from 'vitest'
import { translator } from '@/core/i18n'
import { systemMessageText } from './systemEventText'

/**
 * Anna needs no entry: as the viewer she becomes «Вы» without a lookup. An id that is not found
 * becomes «Участник».
 */
const names: Record<string, string> = { ben: 'Ben', eve: 'Eve' }

// Rows with gaps show the fallbacks: no target gives «Участник», no duration gives 0:00, where 75
// seconds give 1:15.
it.each([
  ['group_created', 'anna', [], {}, 'Вы создал(а) группу'],
  ['group_created', 'system', [], {}, 'Участник создал(а) группу'],
  ['member_added', 'ben', ['eve', 'anna'], {}, 'Ben добавил(а) Eve, Вы'],
  ['member_removed', 'ben', [], {}, 'Ben исключил(а) Участник'],
  ['nickname_changed', 'ben', ['eve'], { nickname: 'E' }, 'Ben изменил(а) ник Eve → E'],
  ['nickname_changed', 'ben', ['eve'], { nickname: '' }, 'Ben сбросил(а) ник Eve'],
  ['community_invited', 'anna', ['eve'], { community_name: 'C' }, 'Вы добавили Eve в сообщество «C»'],
  ['community_invited', 'ben', ['anna'], { community_name: 'C' }, 'Ben добавил(а) вас в сообщество «C»'],
  ['guest_joined', null, [], {}, 'Гость Участник присоединился(ась)'],
  ['guest_left', null, ['eve'], { nickname: 'G' }, 'Гость G вышел(ла)'],
  ['chat_renamed', 'ben', [], { name: 'New' }, 'Ben переименовал(а) беседу в «New»'],
  ['call_ended', 'ben', [], { duration_sec: 75, call_type: 'video' }, 'Видеозвонок · 1:15'],
  ['call_ended', 'ben', [], {}, 'Звонок · 0:00'],
  ['something_new', 'ben', [], {}, 'Системное сообщение'],
])('words %s by %s', (event, actor_id, target_ids, params, expected) => {
  translator.locale.value = 'ru'
  const content = JSON.stringify({ v: 1, event, actor_id, target_ids, params })
  expect(systemMessageText(content, (id) => names[id], 'anna', translator.t)).toBe(expected)
})

it('shows old sentences as they are', () => {
  translator.locale.value = 'ru'
  const textOf = (content: string) => systemMessageText(content, () => null, 'anna', translator.t)
  expect([textOf('Anna left'), textOf('')]).toEqual(['Anna left', 'Системное'])
})
