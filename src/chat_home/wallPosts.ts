// Groups and channels for announcements are walls: what is sent to one is published there.
import type { Wall } from '@/conversation/useWall'
import type { Message } from '@/data/types'
import { postMediaOf, type PostMedia } from '@/social/posts/postsApi'

/** What is written in a post, or the id of one that is repeated */
export type WallPost = { text: string; media: PostMedia[] } | { repostOf: string }

/** Recordings and stickers belong into a conversation: no post can hold them. */
const publishable: readonly Message['type'][] = ['text', 'image', 'video', 'file', 'post_share']
export const isPublishable = ({ type }: Message): boolean => publishable.includes(type)

/** What the messages say and carry becomes one post; posts among them are repeated. */
export function postsFrom(messages: readonly Message[]): WallPost[] {
  const published = messages.filter(isPublishable)
  const reposts = published.flatMap(({ postShare }) => (postShare ? { repostOf: postShare.postId } : []))
  const written = published.filter(({ postShare }) => !postShare)
  if (!written.length) return reposts
  const text = written.flatMap(({ content }) => content?.trim() || []).join('\n\n')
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
  return [{ text, media }, ...reposts]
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
    await posts.ensurePost(post.repostOf)
    const shared = posts.postById(post.repostOf)
    if (!shared) throw new Error('The post is gone')
    const { text, media } = shared
    return { text, media, repost_of: shared.repost_of ?? shared }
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
