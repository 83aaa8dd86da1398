// Whose stories stand in a row of circles, and the ring round each: one arc for each story.
import { t } from '@/core/i18n'
import { isStoryActive, type Story, type StoryGroup } from './storiesApi'

export type TrayVariant = 'feed' | 'own' | 'user'

interface TrayContent {
  variant: TrayVariant
  userId?: string | null
  meId: string
  myStories: readonly Story[]
  feed: readonly StoryGroup[]
  now?: number
}

const momentOf = ({ created_at }: Story) => Date.parse(created_at) || 0

const activeOf = (stories: readonly Story[], now: number): Story[] =>
  stories.filter((story) => isStoryActive(story, now)).sort((a, b) => momentOf(a) - momentOf(b))

/** Groups with current stories only, each from the oldest on. */
export function buildTrayGroups({
  variant,
  userId,
  meId,
  myStories,
  feed,
  now = Date.now(),
}: TrayContent): StoryGroup[] {
  if (variant === 'own') {
    const own = myStories.filter((story) => story.author.id === meId && isStoryActive(story, now))
    return own[0] ? [{ author: own[0].author, stories: activeOf(own, now) }] : []
  }
  return feed
    .filter(({ author }) => variant === 'feed' || !userId || author.id === userId)
    .map(({ author, stories }) => ({ author, stories: activeOf(stories, now) }))
    .filter(({ stories }) => stories.length > 0)
}

/** One flag for each story. */
export const storySeenFlags = (
  stories: readonly Story[],
  meId: string,
  viewedIds?: ReadonlySet<string>,
): boolean[] =>
  stories.map(
    ({ id, viewers }) => viewers.some(({ user_id }) => user_id === meId) || (viewedIds?.has(id) ?? false),
  )

/** What the ring shows, for those who don't see it */
export const storyRingText = (flags: readonly boolean[]): string =>
  t(flags.every(Boolean) ? 'stories.tray.mine' : 'stories.composer.title')

const gap = 7
const unseen = 'var(--color-accent)'
const seen = 'var(--color-text-muted)'

/** A background for the ring, from the left on and clockwise. storyRing.css gives its colours. */
export function storyRingGradient(flags: readonly boolean[]): string {
  const colors = flags.map((isSeen) => (isSeen ? seen : unseen))
  if (colors.length < 2) return colors[0] ?? unseen
  const arc = Math.max(0, (360 - gap * colors.length) / colors.length)
  const stops = colors.flatMap((color, index) => {
    const start = index * (arc + gap)
    const end = start + arc
    return [`${color} ${start}deg ${end}deg`, `transparent ${end}deg ${end + gap}deg`]
  })
  return `conic-gradient(from -90deg, ${stops.join(', ')})`
}
