// Authors and viewers of stories under the names and with the pictures that the rest of the messenger shows.
import { usePeerProfilesStore } from '@/data/peerProfiles'
import type { StoryAuthor, StoryViewerEntry } from './storiesApi'

export function useStoryPeople() {
  const profiles = usePeerProfilesStore()

  // An empty name or picture in the profiles counts as none, and the story's own value steps in.
  // Without a picture on either side the result is null.
  const known = (userId: string, { name, avatar_media_id }: Omit<StoryAuthor, 'id'>) => ({
    name: profiles.nameFor(userId) || name,
    avatar_media_id: profiles.getMediaId(userId) || avatar_media_id || null,
  })

  return {
    // What is known is spread last, so it replaces name and picture while the id stays; the author
    // passed in is not changed.
    enrichAuthor: (author: StoryAuthor): StoryAuthor => ({ ...author, ...known(author.id, author) }),
    enrichViewer: (entry: StoryViewerEntry): StoryViewerEntry => ({
      ...entry,
      ...known(entry.user_id, entry),
    }),
    ensureIds(shown: readonly { author: StoryAuthor; viewers: readonly StoryViewerEntry[] }[]): void {
      const ids = shown.flatMap(({ author, viewers }) => [
        author.id,
        ...viewers.map(({ user_id }) => user_id),
      ])
      // Somebody who wrote one story and viewed another is asked for once, and empty ids are left
      // out.
      const wanted = [...new Set(ids)].filter(Boolean)
      if (wanted.length) void profiles.ensure(wanted)
    },
  }
}
