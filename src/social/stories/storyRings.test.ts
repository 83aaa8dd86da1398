/*
 * Builds stories out of short lines and checks three things: which of them stand in the row, which
 * count as seen, and what ring is drawn. A story's id is the line it was made from, so an expected
 * result can be read as who posted at which hour. All times hang on one fixed `now`, so the clock
 * of the machine plays no part.
 */
import { expect, it } from 'vitest'
import type { Story } from './storiesApi'
import { groupStories } from './storiesStore'
import { buildTrayGroups, storyRingGradient, storySeenFlags } from './storyRings'

const now = Date.parse('2026-05-01T18:00:00Z')

/** "ben 10", "anna 9 archived": who, at which hour, and what became of it. Each is gone after eight hours. */
function story(line: string): Story {
  const [by = '', hour = '', state] = line.split(' ')
  const at = (to: number) => new Date(Date.parse('2026-05-01T00:00:00Z') + to * 3_600_000).toISOString()
  return {
    id: line,
    author: { id: by, name: by },
    media: { media_id: line, kind: 'image' },
    created_at: at(Number(hour)),
    expires_at: state === 'forever' ? 'never' : at(Number(hour) + 8),
    viewers: state === 'seen' ? [{ user_id: 'anna', name: 'Anna', viewed_at: at(12) }] : [],
    is_mine: by === 'anna',
    archived: state === 'archived',
  }
}

it.each<[string, Parameters<typeof buildTrayGroups>[0]['variant'], string | undefined, string[]]>([
  [
    'everybody, whoever posted last first',
    'feed',
    undefined,
    ['ben 12|ben 15', 'anna 11', 'maxim 1 forever'],
  ],
  ['the user', 'own', undefined, ['anna 11']],
  ['one person', 'user', 'ben', ['ben 12|ben 15']],
  ['somebody without current stories', 'user', 'grace', []],
  ['nobody in particular', 'user', '', ['ben 12|ben 15', 'anna 11', 'maxim 1 forever']],
])('shows the current stories of %s', (_, variant, userId, groups) => {
  // At 18 o'clock "ben 10" ends at that very moment and is already out, as is "grace 9", gone
  // since 17. "anna 14 archived" has hours left and is dropped for its state alone. "ben 15"
  // stands before "ben 12" so that the sorting within a group has something to do.
  const stories = [
    ...['ben 15', 'ben 12', 'ben 10', 'anna 14 archived', 'anna 11', 'grace 9'],
    'maxim 1 forever',
  ].map(story)
  const feed = groupStories(stories)
  const myStories = stories.filter(({ is_mine }) => is_mine)
  const shown = buildTrayGroups({ variant, userId, meId: 'anna', myStories, feed, now })
  expect(shown.map((group) => group.stories.map(({ id }) => id).join('|'))).toEqual(groups)
})

// Anna is among the viewers of the first story and the set names the second, so either source is
// enough. For Grace neither speaks: she is no viewer, and without a set nothing is added.
it('knows as seen what the service or this device has shown', () => {
  const stories = ['ben 1 seen', 'ben 2', 'ben 3'].map(story)
  expect(storySeenFlags(stories, 'anna', new Set(['ben 2']))).toEqual([true, true, false])
  expect(storySeenFlags(stories, 'grace')).toEqual([false, false, false])
})

const [unseen, seen] = ['var(--color-accent)', 'var(--color-text-muted)']
// Three stories leave 360 - 3 * 7 = 339 degrees, so 113 for each arc, and the arcs start at 0, 120
// and 240. Fewer than two need no gaps and get a plain colour.
it.each([
  [[], unseen],
  [[false], unseen],
  [[true], seen],
  [
    [true, false, false],
    `conic-gradient(from -90deg, ${seen} 0deg 113deg, transparent 113deg 120deg, ${unseen} 120deg 233deg, ` +
      `transparent 233deg 240deg, ${unseen} 240deg 353deg, transparent 353deg 360deg)`,
  ],
])('draws a ring for %j', (flags, ring) => expect(storyRingGradient(flags)).toBe(ring))

// The gaps of 52 stories would take 52 * 7 = 364 degrees, more than the circle has. The arc then
// stays at 0 instead of turning negative, and the second one starts and ends at 7.
it('leaves nothing but gaps of a ring with very many stories', () => {
  const ring = storyRingGradient(Array.from({ length: 52 }, () => false))
  expect(ring).toContain(`${unseen} 7deg 7deg, transparent 7deg 14deg`)
})
