// Groups and channels for announcements are walls: people write posts there instead of messages.
import { computed, ref, watch } from 'vue'
import { useCommunitiesStore } from '@/communities/communitiesStore'
import { canPostInChannel } from '@/communities/permissions'
import { waitAtMost } from '@/core/async'
import type { Conversation } from '@/data/types'

export interface Wall {
  ownerType: 'group' | 'channel'
  ownerId: string
  canPost: boolean
}

/** Nothing for a chat in which people write messages. */
export function wallOf({ id, type, channelId }: Conversation): Wall | null {
  if (type === 'group') return { ownerType: 'group', ownerId: String(id), canPost: true }
  const channel = useCommunitiesStore().channelById(channelId)
  return channel?.type === 'announcement'
    ? { ownerType: 'channel', ownerId: channel.id, canPost: canPostInChannel(channel) }
    : null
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

  return {
    wall: computed(() => {
      const shown = conversation()
      return shown && wallOf(shown)
    }),
    /** Whether it is one is not known yet. */
    isUndecided: computed(() => isFirstLook.value && Boolean(channelId()) && !channel.value),
  }
}
