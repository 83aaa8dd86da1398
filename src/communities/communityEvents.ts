// Keeps the communities that were loaded in step with what others change in them.
import { watch } from 'vue'
import { messengerRealtime } from '@/data/realtime/client'
import { useConversationsStore } from '@/messages/conversationsStore'
import { refreshChatList } from '@/runtime/catchUp'
import { onReconnect } from '@/runtime/onReconnect'
import { useMessengerRuntimeStore } from '@/runtime/runtime'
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
  // Whoever has come into a community is told of none of the chats in which its messages are.
  const conversations = useConversationsStore()
  const withoutChats = () => store.communities.filter(({ id }) => !conversations.byCommunityId.has(id))
  watch(
    () =>
      conversations.isComplete &&
      withoutChats()
        .map(({ id }) => id)
        .join(),
    (ids) => ids && void refreshChatList(),
  )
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
