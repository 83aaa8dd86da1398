import { shallowRef } from 'vue'
import { onUserDataReset } from '@/core/userDataReset'

/**
 * The post that its reader is choosing chats for, and the line that stands for it there. The chat list empties it once
 * the post is sent, and keeps it when that fails.
 */
export const pendingPostShare = shallowRef<{ postId: string; label: string } | null>(null)
onUserDataReset(() => void (pendingPostShare.value = null))
