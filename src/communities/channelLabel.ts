// What a channel is called and which sign it has, for those who have only its conversation.
import { t } from '@/core/i18n'
import { chatName } from '@/data/chatName'
import type { Conversation } from '@/data/types'
import { useCommunitiesStore } from './communitiesStore'
import type { ChannelType } from './records'

/** The chat service calls every channel so. */
const placeholder = 'Channel chat'

/** Empty when that is not known. */
export function channelLabel({ channelId, name }: Conversation): string {
  const own = name.trim()
  return useCommunitiesStore().channelName(channelId).trim() || (own === placeholder ? '' : own)
}

/** What a chat of any kind is called. */
export const chatTitle = (conversation: Conversation): string =>
  conversation.type === 'community'
    ? channelLabel(conversation) || t('messenger.communities.createChannel.short')
    : chatName(conversation)

/** Nothing for what is no channel. */
export function channelSign({ type, communityId, channelId }: Conversation): ChannelType | 'comments' | null {
  if (type !== 'community') return null
  const store = useCommunitiesStore()
  const holdsComments = store
    .sections(communityId ?? '')
    .some(({ channels }) => channels.some((channel) => channel.discussion_channel_id === channelId))
  return holdsComments ? 'comments' : (store.channelById(channelId)?.type ?? 'text')
}
