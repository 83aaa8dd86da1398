import { defineStore } from 'pinia'
import { markRaw } from 'vue'
import { useForwardMode } from './useForwardMode'
import { usePostShareMode } from './usePostShareMode'
import { useShareMode } from './useShareMode'

/**
 * For whom something is meant, and whether it is on its way. It outlives the page: whoever comes back to it is not asked
 * once more, and nobody gets it twice.
 */
export const useTargetPicking = defineStore('messenger.targetPicking', () => ({
  forward: markRaw(useForwardMode()),
  share: markRaw(useShareMode()),
  postShare: markRaw(usePostShareMode()),
}))
