// Groups and channels for announcements are walls: people write posts there instead of messages.
import { computed, watch, type ComputedRef } from 'vue'
import { useCommunitiesStore } from '@/communities/communitiesStore'
import { canPostInChannel } from '@/communities/permissions'
import type { Conversation } from '@/data/types'

interface Wall {
  ownerType: 'group' | 'channel'
  ownerId: string
  canPost: boolean
}

export function useWall(conversation: () => Conversation | null): ComputedRef<Wall | null> {
  const communities = useCommunitiesStore()
  const channelId = () => conversation()?.channelId
  const channel = computed(() => communities.channelById(channelId()))

  // Somebody may come here without having seen the community.
  watch(
    () => !channel.value && channelId() && conversation()?.communityId,
    (unknown) => unknown && communities.loadChannels(unknown).catch(() => {}),
    { immediate: true },
  )

  return computed(() => {
    const shown = conversation()
    if (shown?.type === 'group') return { ownerType: 'group', ownerId: String(shown.id), canPost: true }
    if (shown?.type !== 'community' || channel.value?.type !== 'announcement') return null
    return { ownerType: 'channel', ownerId: channel.value.id, canPost: canPostInChannel(channel.value) }
  })
}
