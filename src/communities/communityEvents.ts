// Keeps the communities that were loaded in step with what others change in them.
import { messengerRealtime } from '@/data/realtime/client'
import { useCommunitiesStore } from './communitiesStore'

export function followCommunities(): void {
  const store = useCommunitiesStore()
  messengerRealtime.subscribe((event) => {
    if (event.type === 'community.structure.changed' || event.type === 'community.permissions.changed') {
      const { communityId } = event.payload
      if (store.loaded) void store.load(true)
      if (store.sections(communityId).length) void store.loadChannels(communityId)
      if (store.members(communityId).length) void store.loadMembers(communityId)
    } else if (event.type === 'community.nickname.updated') {
      const { communityId, userId, nickname } = event.payload
      store.setNickname(communityId, userId, nickname)
    }
  })
}
