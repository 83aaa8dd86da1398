// Of all round videos on the screen one moves, without sound: the newest. None does while one is being played.
import { computed, shallowReactive } from 'vue'
import { voicePlaybackStore as player } from '@/messages/voicePlaybackStore'

const claims = shallowReactive(new Set<number>())

export const circlePreviewOwnerId = computed<number | null>(() =>
  claims.size && !(player.kind === 'circle' && player.playing) ? Math.max(...claims) : null,
)

export const claimCirclePreview = (messageId: number): void => void claims.add(messageId)
export const releaseCirclePreview = (messageId: number): void => void claims.delete(messageId)
