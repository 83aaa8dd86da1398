/*
 * Maps each channel type to its icon; a missing type fails type checking.
 */
import { Hash, Megaphone, Volume2, type LucideIcon } from 'lucide-vue-next'
import type { ChannelType } from './records'

export const channelSigns: Record<ChannelType, LucideIcon> = {
  text: Hash,
  voice: Volume2,
  announcement: Megaphone,
}
