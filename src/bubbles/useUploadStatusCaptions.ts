// How a message with files gets on, in words: for the line below it, and for those who do not see its rings.
import { computed, onScopeDispose, ref, watch } from 'vue'
import { t } from '@/core/i18n'
import { isVideoUploadUiV2Enabled } from '@/core/settings'
import type { Message } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import {
  uploadDisplayPercent,
  uploadOverlayCaptionKey,
  uploadPhaseOf,
  uploadStageCaptionKey,
} from '@/messages/repository/uploadPhase'

const texts = 'messenger.conversation.composer'
const slowAfterMs = 20_000

export function useUploadStatusCaptions(message: () => Message) {
  const messages = useMessagesStore()
  const progress = computed(() => {
    const { id, status } = message()
    return status === 'failed' ? undefined : messages.uploadProgressOf(id)
  })
  const phase = computed(() => uploadPhaseOf(progress.value, message()))
  const hasVideo = () => message().attachments.some(({ type }) => type === 'video')

  const isSlow = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(phase, (now) => {
    clearTimeout(timer)
    isSlow.value = false
    if (now === 'processing') timer = setTimeout(() => (isSlow.value = true), slowAfterMs)
  })
  onScopeDispose(() => clearTimeout(timer))

  const written = (
    caption: ReturnType<typeof uploadStageCaptionKey> | ReturnType<typeof uploadOverlayCaptionKey>,
  ) => (caption ? t(caption.key, 'params' in caption ? caption.params : undefined) : '')

  const stage = () =>
    isSlow.value ? t(`${texts}.slowProcessing`) : written(uploadOverlayCaptionKey(progress.value, message()))

  return {
    /** Also for the moment in which the full ring says that it is done */
    isUploading: computed(
      () => message().status === 'sending' || (phase.value === 'sent' && isVideoUploadUiV2Enabled()),
    ),
    caption: computed(() => {
      if (phase.value === null) return ''
      if (!isVideoUploadUiV2Enabled()) return written(uploadStageCaptionKey(progress.value, message()))
      if (hasVideo()) return '' // the ring over it says as much
      return stage()
    }),
    /** It changes every ten percent only, or nothing else could be heard. */
    spoken: computed(() => {
      if (phase.value === null || !isVideoUploadUiV2Enabled()) return ''
      if (phase.value === 'uploading')
        return t(`${texts}.uploadAria`, {
          percent: Math.floor(uploadDisplayPercent(progress.value!) / 10) * 10,
        })
      return stage() || t(`${texts}.sent`)
    }),
  }
}
