// Groups and channels for announcements are walls: people write posts there instead of messages.
import { computed, ref, watch } from 'vue'
import { useCommunitiesStore } from '@/communities/communitiesStore'
import { canPostInChannel } from '@/communities/permissions'
import { waitAtMost } from '@/core/async'
import type { Conversation } from '@/data/types'

interface Wall {
  ownerType: 'group' | 'channel'
  ownerId: string
  canPost: boolean
}

const longestLookMs = 5000

export function useWall(conversation: () => Conversation | null) {
  const communities = useCommunitiesStore()
  const channelId = () => conversation()?.channelId
  const channel = computed(() => communities.channelById(channelId()))

  // Somebody may come here without having seen the community. A message written before its channel turns out to be a wall
  // would be lost; but a chat can be read without the service of communities.
  const isFirstLook = ref(true)
  watch(
    () => !channel.value && channelId() && conversation()?.communityId,
    async (unknown) => {
      if (unknown) await waitAtMost(longestLookMs, communities.loadChannels(unknown))
      if (channelId()) isFirstLook.value = false
    },
    { immediate: true },
  )

  const wall = computed((): Wall | null => {
    const shown = conversation()
    if (shown?.type === 'group') return { ownerType: 'group', ownerId: String(shown.id), canPost: true }
    if (shown?.type !== 'community' || channel.value?.type !== 'announcement') return null
    return { ownerType: 'channel', ownerId: channel.value.id, canPost: canPostInChannel(channel.value) }
  })

  return {
    wall,
    /** Whether it is one is not known yet. */
    isUndecided: computed(() => isFirstLook.value && Boolean(channelId()) && !channel.value),
  }
}
