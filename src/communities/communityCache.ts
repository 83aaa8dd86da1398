// The communities and their channels as they were last seen: there at once after a start, and without a network.
import { readCachedRows, writeCachedRows } from '@/data/quietCache'
import type { CommunityChannels } from './communityApi'
import { channelTypeOf, type Community, type CommunityCategory, type CommunityChannel } from './records'

/**
 * A row as the database gives it: a missing value is null, and the flag is a number.
 * communityFromRow turns it into a record.
 */
interface CommunityRow {
  id: string
  name: string
  description: string | null
  icon_url: string | null
  is_public: number | null
  owner_id: string | null
  created_at: string | null
}

/**
 * A null description or icon is left out altogether: spreading `false` adds no field. Owner and
 * date become empty text instead. Only 1 makes a community public, so 0 and null both read as
 * false.
 */
const communityFromRow = ({
  description,
  icon_url,
  is_public,
  owner_id,
  created_at,
  ...row
}: CommunityRow): Community => ({
  ...row,
  ...(description !== null && { description }),
  ...(icon_url !== null && { icon_url }),
  is_public: is_public === 1,
  owner_id: owner_id ?? '',
  created_at: created_at ?? '',
})

/**
 * The order comes from the name, not from the order in which the communities were written.
 */
export const readCachedCommunities = async (): Promise<Community[]> =>
  (
    await readCachedRows<CommunityRow>(
      'SELECT id, name, description, icon_url, is_public, owner_id, created_at FROM communities ORDER BY name',
    )
  ).map(communityFromRow)

/** Takes the place of the whole list, or of nothing when a record is refused. */
export const writeCachedCommunities = (communities: readonly Community[]): Promise<void> =>
  writeCachedRows(
    { statement: 'DELETE FROM communities' },
    {
      statement: `INSERT OR REPLACE INTO communities
          (id, name, description, icon_url, is_public, owner_id, created_at)
        VALUES (?, ?, ?, ?, ?, ?, ?)`,
      values: communities.map(({ id, name, description, icon_url, is_public, owner_id, created_at }) => [
        id,
        name,
        description ?? null,
        icon_url ?? null,
        is_public ? 1 : 0,
        owner_id ?? null,
        created_at ?? null,
      ]),
    },
  )

/**
 * `created_at` has to be omitted before it is added again. A plain intersection of `string` with
 * `string | null` would come down to `string`, and the null would be lost to the type check.
 */
type CategoryRow = Omit<CommunityCategory, 'created_at'> & { created_at: string | null }
/**
 * The type is plain text until channelTypeOf has read it in channelFromRow.
 */
type ChannelRow = Omit<CommunityChannel, 'created_at' | 'type' | 'discussion_channel_id'> & {
  type: string
  created_at: string | null
  discussion_channel_id: string | null
}

/**
 * An empty discussion channel id is left out just like null, whereas an empty description of a
 * community is kept.
 */
const channelFromRow = ({
  type,
  created_at,
  discussion_channel_id,
  ...row
}: ChannelRow): CommunityChannel => ({
  ...row,
  type: channelTypeOf(type),
  created_at: created_at ?? '',
  ...(discussion_channel_id && { discussion_channel_id }),
})

/** Nothing when none are known. */
export async function readCachedChannels(communityId: string): Promise<CommunityChannels | null> {
  // Neither query needs the result of the other, so both are started at once.
  const [channels, categories] = await Promise.all([
    readCachedRows<ChannelRow>(
      `SELECT id, community_id, type, name, position, category_id, created_at, discussion_channel_id
        FROM channels WHERE community_id = ? ORDER BY position, name`,
      [communityId],
    ),
    readCachedRows<CategoryRow>(
      `SELECT id, community_id, name, position, created_at
        FROM categories WHERE community_id = ? ORDER BY position, name`,
      [communityId],
    ),
  ])
  // One category without channels is enough for an answer. A community for which two empty lists
  // were written reads as null, the same as one that was never written.
  if (!channels.length && !categories.length) return null
  return {
    channels: channels.map(channelFromRow),
    categories: categories.map((row) => ({ ...row, created_at: row.created_at ?? '' })),
  }
}

/**
 * The two deletes name the community, so the rows of others stay. They also remove channels and
 * categories that are gone from the new lists, which INSERT OR REPLACE alone would leave behind.
 * They stand before the inserts because after them they would clear the new rows too. If an id
 * occurs twice in a list, the later row takes the place of the earlier.
 */
export const writeCachedChannels = (
  communityId: string,
  { channels, categories }: CommunityChannels,
): Promise<void> =>
  writeCachedRows(
    { statement: 'DELETE FROM channels WHERE community_id = ?', values: [communityId] },
    { statement: 'DELETE FROM categories WHERE community_id = ?', values: [communityId] },
    {
      statement: `INSERT OR REPLACE INTO categories (id, community_id, name, position, created_at)
        VALUES (?, ?, ?, ?, ?)`,
      values: categories.map((one) => [
        one.id,
        one.community_id,
        one.name,
        one.position,
        one.created_at ?? null,
      ]),
    },
    {
      statement: `INSERT OR REPLACE INTO channels
          (id, community_id, type, name, position, category_id, created_at, discussion_channel_id)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      values: channels.map((one) => [
        one.id,
        one.community_id,
        one.type,
        one.name,
        one.position,
        one.category_id ?? null,
        one.created_at ?? null,
        one.discussion_channel_id ?? null,
      ]),
    },
  )
