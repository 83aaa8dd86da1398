// The profile that the four set-up steps put together, from the record that the service has to the one it gets.
import { computed, onScopeDispose, shallowReactive, watch } from 'vue'
import { statusOf } from '@/core/errors'
import { readWindow, writeWindow } from '@/core/localStore'
import type { TextKey } from '@/catalogue/shape'
import { authApi, type AuthUser, type AuthUserChanges, type Visibility } from '@/core/session/authApi'
import { holdSession } from '@/core/session/generation'
import {
  currentUser,
  getAuthProfileCompletionState,
  setAuthProfileCompletedKnown,
} from '@/core/session/useAuth'

const keptKey = 'parlivo-profile-setup'
export const NICKNAME_MAX = 32
export const NICKNAME_MIN = 3

export interface PrivacyValues {
  profile: Visibility
  name: Visibility
  nickname: Visibility
  phone: Visibility
  avatar: Visibility
  dm: Visibility
  call: Visibility
}

const defaults: PrivacyValues = {
  profile: 'friends',
  name: 'everyone',
  nickname: 'everyone',
  phone: 'friends',
  avatar: 'friends',
  dm: 'everyone',
  call: 'everyone',
}
const choicesOf = (account: AuthUser): PrivacyValues => ({
  profile: account.profile_visibility,
  name: account.name_visibility,
  nickname: account.nickname_visibility,
  phone: account.phone_visibility,
  avatar: account.avatar_visibility,
  dm: account.dm_visibility,
  call: account.call_visibility,
})

type SetupError = Extract<TextKey, `auth.setup.errors.${string}`> | 'messenger.conversation.composer.tooLong'

export function nicknameFault(nickname: string): SetupError | null {
  if (!nickname) return null
  if (!/^[\w-]+$/.test(nickname)) return 'auth.setup.errors.nicknameInvalid'
  // The account may bring one that this field would not take.
  if (nickname.length > NICKNAME_MAX) return 'messenger.conversation.composer.tooLong'
  return nickname.length < NICKNAME_MIN ? 'auth.setup.errors.nicknameShort' : null
}

function faultOf(refusal: unknown): SetupError {
  const status = statusOf(refusal)
  if (status === 409 || status === 422) return 'auth.setup.errors.nicknameTaken'
  return status === 400 ? 'auth.setup.errors.nicknameInvalid' : 'auth.setup.errors.saveFailed'
}

export function useProfileSetup() {
  const profile = shallowReactive({
    step: 1,
    nickname: '',
    firstName: '',
    lastName: '',
    email: '',
    hasPhone: false,
    avatarId: '',
    /** Local address of the picture chosen here. */
    preview: '',
    uploading: false,
    saving: false,
    nicknameError: null as SetupError | null,
    /** Until the address is changed, it stays out of what is saved. */
    isEmailRefused: false,
    avatarError: null as SetupError | null,
    /** Empty until the account's choices are known. */
    privacy: {} as Partial<PrivacyValues>,
  })

  const hasName = computed(() => Boolean(profile.firstName.trim() || profile.lastName.trim()))
  const isNicknameValid = computed(
    () => profile.nickname.trim() !== '' && !nicknameFault(profile.nickname.trim()) && !profile.nicknameError,
  )

  /** Of somebody new. Whoever is past the set-up can change all this elsewhere, too: for them nothing is kept here. */
  let userId = ''
  /** A reload of the page must not lose it. */
  const entered = () => {
    const { step, nickname, firstName, lastName, email, avatarId, privacy } = profile
    return { userId, step, nickname, firstName, lastName, email, avatarId, privacy }
  }
  const holds = holdSession()
  watch(entered, (all) => userId && holds() && writeWindow(keptKey, all))

  /** What somebody has typed before the answer comes stays. */
  async function load(): Promise<void> {
    // Somebody new may be through with the form before the record is here.
    if ((await getAuthProfileCompletionState()) === 'incomplete') profile.privacy = defaults
    const me = await authApi.getMe().catch(() => null)
    if (!me) return
    if (!me.profile_completed) userId = me.id
    currentUser.value ??= { id: me.id, name: '' } // this window must know whose account it is about to change
    profile.hasPhone = Boolean(me.phone?.trim())
    const picked = profile.privacy === defaults ? {} : profile.privacy
    const record = {
      nickname: me.nickname,
      firstName: me.first_name,
      lastName: me.last_name,
      avatarId: me.avatar_media_id,
      privacy: { ...(me.profile_completed ? choicesOf(me) : defaults), ...picked },
    }
    const kept = readWindow(keptKey) as ReturnType<typeof entered> | null
    const known = kept && kept.userId === userId ? kept : { ...entered(), ...record }
    for (const field of ['nickname', 'firstName', 'lastName', 'email', 'avatarId'] as const)
      profile[field] ||= known[field]?.trim() ?? ''
    profile.step = known.step
    profile.privacy = known.privacy
    checkNickname()
  }

  const checkNickname = () => void (profile.nicknameError = nicknameFault(profile.nickname.trim()))

  function setPreview(address: string): void {
    if (profile.preview) URL.revokeObjectURL(profile.preview)
    profile.preview = address
  }
  onScopeDispose(() => setPreview(''), true)

  async function uploadAvatar(picture: Blob): Promise<void> {
    setPreview(URL.createObjectURL(picture))
    Object.assign(profile, { uploading: true, avatarError: null })
    try {
      const { uploadMediaFile } = await import('@/data/mediaApi')
      const { media_id: id } = await uploadMediaFile(
        new File([picture], 'avatar.jpg', { type: 'image/jpeg' }),
      )
      profile.avatarId = id
    } catch {
      setPreview('')
      profile.avatarError = 'auth.setup.errors.avatarUploadFailed'
    }
    profile.uploading = false
  }

  /** Only what there is: an empty field would wipe out what the account holds. */
  function changes(): AuthUserChanges {
    const { privacy, avatarId } = profile
    const [email, firstName, lastName] = [profile.email, profile.firstName, profile.lastName].map((text) =>
      text.trim(),
    )
    return {
      nickname: profile.nickname.trim(),
      ...(email && !profile.isEmailRefused && { email }),
      ...(firstName && { first_name: firstName }),
      ...(lastName && { last_name: lastName }),
      ...(avatarId && { avatar_media_id: avatarId, avatar_visibility: privacy.avatar }),
      profile_visibility: privacy.profile,
      nickname_visibility: privacy.nickname,
      dm_visibility: privacy.dm,
      call_visibility: privacy.call,
      ...(hasName.value && { name_visibility: privacy.name }),
      ...(profile.hasPhone && { phone_visibility: privacy.phone }),
    }
  }

  /**
   * The service does not say what it refuses. If it takes everything but the e-mail address, it was that: then the answer is
   * false.
   */
  async function send({ email, ...others }: AuthUserChanges): Promise<boolean> {
    try {
      await authApi.updateMe({ ...others, email })
      return true
    } catch (refusal) {
      if (!email || faultOf(refusal) === 'auth.setup.errors.saveFailed') throw refusal
      await authApi.updateMe(others)
      return false
    }
  }

  /** Saves everything at once, then runs `enter`. Either may fail, and the whole may be tried again. */
  async function save(enter: () => Promise<void>): Promise<void> {
    if (profile.saving) return
    Object.assign(profile, { saving: true, nicknameError: null })
    try {
      const isWhole = await send(changes())
      writeWindow(keptKey, null)
      setAuthProfileCompletedKnown(true)
      if (isWhole) await enter()
      else Object.assign(profile, { step: 3, isEmailRefused: true })
    } catch (error) {
      profile.nicknameError = faultOf(error)
    }
    profile.saving = false
  }

  return { profile, hasName, isNicknameValid, load, checkNickname, uploadAvatar, save }
}
