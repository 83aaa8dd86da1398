// Groups and channels for announcements are walls: what is sent to one is published there.
import type { Wall } from '@/conversation/useWall'
import { t } from '@/core/i18n'
import { fetchUserProfiles } from '@/data/peerProfiles'
import type { Message } from '@/data/types'
import { postMediaOf, type PostMedia } from '@/social/posts/postsApi'

/** What is written in a post, or the id of one that is repeated */
export type WallPost = { text: string; media: PostMedia[] } | { repostOf: string }

/** Recordings and stickers belong into a conversation: no post can hold them. */
const publishable: readonly Message['type'][] = ['text', 'image', 'video', 'file', 'post_share']
export const isPublishable = ({ type }: Message): boolean => publishable.includes(type)

const authorOf = ({ forwardedFromId, senderId }: Message): string => forwardedFromId || senderId

/** A line above what each person wrote in a row says whose words they are. */
async function textOf(messages: readonly Message[]): Promise<string> {
  // Other names are the forwarder's own for them, or only for their friends.
  const people = new Map((await fetchUserProfiles(messages.map(authorOf))).map((one) => [one.id, one]))
  const lineAbove = (id: string) => {
    const nickname = people.get(id)?.username
    const from = nickname
      ? t('messenger.conversation.forwarded.from', { name: `@${nickname}` })
      : t('messenger.conversation.forwarded.unknown')
    return `${t('messenger.conversation.forwarded.label')} ${from}`
  }
  return messages
    .flatMap((message, index) => {
      const [author, before] = [authorOf(message), messages[index - 1]]
      const words = message.content?.trim() || []
      return before && authorOf(before) === author ? words : [lineAbove(author), words].flat().join('\n')
    })
    .join('\n\n')
}

/** What the messages say and carry becomes one post; posts among them are repeated. */
export async function postsFrom(messages: readonly Message[]): Promise<WallPost[]> {
  const published = messages.filter(isPublishable)
  const reposts = published.flatMap(({ postShare }) => (postShare ? { repostOf: postShare.postId } : []))
  const written = published.filter(({ postShare }) => !postShare)
  if (!written.length) return reposts
  const media = written.flatMap(({ attachments }) =>
    attachments.map(({ mediaId, type, width, height, durationSeconds, fileName, fileSize }) =>
      postMediaOf(
        {
          media_id: mediaId,
          media_type: type,
          file_size: fileSize,
          width,
          height,
          duration_seconds: durationSeconds ?? undefined,
        },
        fileName,
      ),
    ),
  )
  return [{ text: await textOf(written), media }, ...reposts]
}

/** Under the same `id` it is published once, however often it is tried: perhaps only the answer was lost. */
export async function publishOnWall(
  { ownerType, ownerId }: Wall,
  wallPosts: readonly WallPost[],
  id: string,
): Promise<void> {
  const { usePostsStore } = await import('@/social/posts/postsStore')
  const posts = usePostsStore()

  async function contentOf(post: WallPost) {
    if (!('repostOf' in post)) return post
    const isTold = await posts.ensurePost(post.repostOf, 0) // its author may just have chosen other readers
    const shared = posts.postById(post.repostOf)
    if (!shared) throw new Error('The post is gone')
    const original = shared.repost_of ?? shared
    const isForEveryone = isTold && [shared, original].every(({ visibility }) => visibility === 'everyone')
    // Of what is for fewer people, or may be, the service shows each reader what they may see.
    const { text, media } = isForEveryone ? shared : { text: '', media: [] }
    return { text, media, repost_of: original }
  }

  for (const [index, post] of wallPosts.entries())
    await posts.createPost({
      ...(await contentOf(post)),
      visibility: 'everyone',
      poll: null,
      owner_type: ownerType,
      owner_id: ownerId,
      client_id: `${id}-${ownerId}-${index}`,
    })
}
