// What people are called in the voice channels of a community.
import { characters, initialsOf } from '@/core/ui/avatar'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { useCommunitiesStore } from './communitiesStore'

const withoutAt = (name: string) => name.replace(/^@+/, '').trim()

export function communityNickname(communityId: string, userId: string): string {
  const member = useCommunitiesStore()
    .members(communityId)
    .find(({ user_id }) => user_id === userId)
  return withoutAt(member?.nickname?.trim() ?? '')
}

export const voiceMemberName = (communityId: string, userId: string): string =>
  communityNickname(communityId, userId) || withoutAt(usePeerProfilesStore().nameFor(userId) ?? '') || '•'

/** Two letters also for a single word: the pictures are small, and many names begin alike. */
export const voiceInitials = (name: string): string =>
  /\s/.test(name) ? initialsOf(name) : characters(name).slice(0, 2).join('').toUpperCase()
