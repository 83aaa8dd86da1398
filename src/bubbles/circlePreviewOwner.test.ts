/*
 * Makes three changes to the claims on the preview and notes which message id owns it after each,
 * then lets a circle play and stop in the mocked player.
 */
import { expect, it, vi } from 'vitest'

/**
 * The mock factory runs before ordinary constants exist, so its state has to be hoisted too.
 */
const player = vi.hoisted(() => ({ kind: 'voice', playing: false }))
vi.mock('@/messages/voicePlaybackStore', async () => ({
  voicePlaybackStore: (await import('vue')).reactive(player),
}))
const { voicePlaybackStore } = await import('@/messages/voicePlaybackStore')
const { circlePreviewOwnerId, claimCirclePreview, releaseCirclePreview } =
  await import('./circlePreviewOwner')

it('moves the newest round video on the screen, and none beside one that sounds', () => {
  const owners = [claimCirclePreview, claimCirclePreview, releaseCirclePreview].map((change, step) => {
    // Claiming 3 leaves 7, the higher id, in place; releasing 7 hands over to 3.
    change([7, 3, 7][step]!)
    return circlePreviewOwnerId.value
  })
  expect(owners).toEqual([7, 7, 3])
  Object.assign(voicePlaybackStore, { kind: 'circle', playing: true })
  expect(circlePreviewOwnerId.value).toBeNull()
  Object.assign(voicePlaybackStore, { playing: false })
  expect(circlePreviewOwnerId.value).toBe(3)
})
