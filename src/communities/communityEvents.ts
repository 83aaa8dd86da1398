// Keeps the communities that were loaded in step with what others change in them.
import { onReconnect } from '@/runtime/onReconnect'
import { useMessengerRuntimeStore } from '@/runtime/runtime'
import { messengerRealtime } from '@/data/realtime/client'
import { useCommunitiesStore } from './communitiesStore'

export function followCommunities(): void {
  const store = useCommunitiesStore()
  const refresh = (communityId: string): void => {
    if (store.areChannelsKnown(communityId)) void store.loadChannels(communityId)
    if (store.members(communityId).length || store.membersError(communityId))
      void store.loadMembers(communityId)
  }
  // Without a connection nobody told of changes, and the first list may be that of the evening before, or could not be had.
  onReconnect(() => {
    if (!useMessengerRuntimeStore().isReady) return // the chat list asks for it then
    void store.load(true)
    for (const { id } of store.communities) refresh(id)
  })
  messengerRealtime.subscribe((event) => {
    if (event.type === 'community.structure.changed' || event.type === 'community.permissions.changed') {
      const { communityId } = event.payload
      if (store.loaded) void store.load(true)
      refresh(communityId)
    } else if (event.type === 'community.nickname.updated') {
      const { communityId, userId, nickname } = event.payload
      store.setNickname(communityId, userId, nickname)
    }
  })
}
