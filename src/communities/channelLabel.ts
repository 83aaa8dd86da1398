import type { Conversation } from '@/data/types'
import { useCommunitiesStore } from './communitiesStore'

/** The chat service calls every channel so. */
const placeholder = 'Channel chat'

/** What the conversation of a channel is called; empty when that is not known. */
export function channelLabel({ channelId, name }: Conversation): string {
  const own = name.trim()
  return useCommunitiesStore().channelName(channelId).trim() || (own === placeholder ? '' : own)
}
