import { computed, readonly, shallowRef } from 'vue'
import { reportBroken } from './signedMedia'

/** The address of a picture while it loads from there. Another one, as of a copy that has arrived meanwhile, is tried again. */
export function usePicture(find: () => string | null | undefined) {
  const failed = shallowRef<string | null>(null)
  const picture = computed(() => {
    const address = find() || null
    return address === failed.value ? null : address
  })

  function onBroken(): void {
    reportBroken(picture.value)
    failed.value = picture.value
  }

  return { picture, failed: readonly(failed), onBroken }
}
