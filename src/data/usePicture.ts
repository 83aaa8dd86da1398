import { computed, readonly, shallowRef, watch } from 'vue'
import { tryAgainWhileConnected } from './realtime/tryAgain'
import { knownAvatarUrl, reportBroken, resolveAvatarUrl } from './signedMedia'

/** The address of a picture while it loads from there. Another one, as of a copy that has arrived meanwhile, is tried again. */
export function usePicture(find: () => string | null | undefined) {
  const failed = shallowRef<string | null>(null)
  const picture = computed(() => {
    const address = find() || null
    return address === failed.value ? null : address
  })

  const again = () => void (failed.value = null)
  /** The file itself may be damaged, or gone: it is asked for once more. */
  let askedTwice: string | null = null
  const onceMore = () => {
    askedTwice = failed.value
    again()
  }

  function onBroken(): void {
    failed.value = picture.value
    reportBroken(failed.value, again)
    if (failed.value !== askedTwice) tryAgainWhileConnected(onceMore)
  }

  return { picture, failed: readonly(failed), onBroken }
}

/** The address of the picture of one person. What could not be had at once comes later. */
export function useAvatarUrl(mediaId: () => string | null | undefined) {
  const found = shallowRef<string | null>(null)
  watch(
    mediaId,
    async (id) => {
      found.value = null
      const address = await resolveAvatarUrl(id)
      if (id === mediaId()) found.value = address
    },
    { immediate: true },
  )
  return computed(() => found.value ?? knownAvatarUrl(mediaId() ?? ''))
}
