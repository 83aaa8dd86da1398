import type { CommunityChannels } from './communityApi'
import type { CommunitySection } from './records'

const byPosition = (a: { position: number }, b: { position: number }) => a.position - b.position

/** Channels as the list shows them. Where comments are written belongs to its announcements and has no place of its own. */
export function buildChannelSections({ channels, categories }: CommunityChannels): CommunitySection[] {
  const discussions = new Set(channels.map((channel) => channel.discussion_channel_id))
  const shown = channels.filter(({ id }) => !discussions.has(id)).sort(byPosition)
  const of = (categoryId: string | null) =>
    shown.filter((channel) => (channel.category_id ?? null) === categoryId)
  const free = of(null)
  return [
    ...(free.length ? [{ category: null, channels: free }] : []),
    ...[...categories].sort(byPosition).map((category) => ({ category, channels: of(category.id) })),
  ]
}
