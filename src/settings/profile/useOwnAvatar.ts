// The own picture, and another one in its place.
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { authApi } from '@/core/session/authApi'
import { acceptOwnChanges, currentUser, fetchCurrentUser, ownAccount } from '@/core/session/useAuth'
import { useProblem } from '@/core/ui/problem'
import { uploadMediaFile } from '@/data/mediaApi'
import { readCachedOwnProfile } from '@/data/profileCache'
import { signedThumbnailUrl } from '@/data/signedMedia'
import { useAvatarUrl } from '@/data/usePicture'
import { renewOwnProfile } from './ownNames'

const uploadFailed = 'Не удалось загрузить фото'

export function useOwnAvatar() {
  const kept = readCachedOwnProfile()
  // Once the account is known its value counts even when it is null, so a picture that was removed
  // there does not return from this device's memory.
  const mediaId = computed(() =>
    ownAccount.value ? ownAccount.value.avatar_media_id : (kept?.avatarMediaId ?? null),
  )
  const address = useAvatarUrl(() => mediaId.value)
  /** The new picture while it is on its way to the service */
  const preview = shallowRef<string | null>(null)
  const isUploading = ref(false)
  const { problem, begin } = useProblem()

  function setPreview(picture?: Blob): void {
    // An object URL keeps its blob in memory until it is revoked, so the old one goes before
    // another takes its place.
    if (preview.value) URL.revokeObjectURL(preview.value)
    preview.value = picture ? URL.createObjectURL(picture) : null
  }
  // Runs without an argument when the scope ends, which releases the last preview and makes no new
  // one.
  onScopeDispose(setPreview)

  /** A refused picture makes way for the one before. */
  async function upload(picture: Blob): Promise<void> {
    setPreview(picture)
    isUploading.value = true
    const fail = begin()
    try {
      // The blob gets a name and the JPEG type whatever it was before; nothing is converted here.
      const file = new File([picture], 'avatar.jpg', { type: 'image/jpeg' })
      const { media_id: id } = await uploadMediaFile(file)
      // The account is pointed at the new id only after the upload, and the local record follows
      // only after the service agreed. A failure in either request leaves `mediaId` at the former
      // picture.
      await authApi.updateMe({ avatar_media_id: id })
      acceptOwnChanges({ avatar_media_id: id })
      renewOwnProfile()
      await fetchCurrentUser()
      const found = await signedThumbnailUrl(id)
      if (currentUser.value && found) currentUser.value = { ...currentUser.value, avatar_url: found }
    } catch {
      fail(uploadFailed)
    }
    isUploading.value = false
    // Reached after a failure too, since the catch does not throw again. Without the preview,
    // `picture` falls back to `address`, which follows whichever id the account has now.
    setPreview()
  }

  return {
    mediaId,
    address,
    /** What to draw; null when there is no picture. */
    picture: computed(() => preview.value ?? address.value),
    isUploading,
    problem,
    upload,
    fail: (): void => void (problem.value = uploadFailed),
  }
}
