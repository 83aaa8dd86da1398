// The auth service's calls about the own account.
import { essential } from '@/core/errors'
import { pathSegment } from '@/core/pathSegment'
import { authHttp } from './http'
import { sendLast } from './request'

export type Visibility = 'everyone' | 'friends' | 'nobody'

export interface AuthUser {
  id: string
  first_name: string | null
  last_name: string | null
  nickname: string | null
  phone: string | null
  invite_code: string | null
  avatar_media_id: string | null
  has_password: boolean
  profile_completed: boolean
  profile_visibility: Visibility
  name_visibility: Visibility
  nickname_visibility: Visibility
  phone_visibility: Visibility
  avatar_visibility: Visibility
  cover_visibility: Visibility
  call_visibility: Visibility
  dm_visibility: Visibility
}

/** What PATCH takes. The e-mail address can only be written. */
export type AuthUserChanges = Partial<
  Omit<AuthUser, 'id' | 'phone' | 'invite_code' | 'has_password' | 'profile_completed'> & { email: string }
>

export interface AuthTokens {
  access_token: string
  refresh_token: string
  profile_required?: boolean
  is_new_user?: boolean
}

export interface Callcheck {
  check_id: string
  call_phone_pretty: string
  expires_at: string
}

export const authApi = {
  async getMe(): Promise<AuthUser> {
    const { data } = await authHttp.get<AuthUser>('/v1/users/me')
    essential(data.id) // or its owner would be asked for a new profile
    return data
  },
  updateMe: async (changes: AuthUserChanges) =>
    (await authHttp.patch<AuthUser>('/v1/users/me', changes)).data,
  deleteMe: async (): Promise<void> => void (await authHttp.delete('/v1/users/me')),

  /** The current password is left out when the account has none yet. */
  changePassword: async (newPassword: string, currentPassword?: string): Promise<void> =>
    void (await authHttp.put('/v1/users/me/password', {
      new_password: newPassword,
      current_password: currentPassword,
    })),

  /** Takes a call check that has seen its call; answers the number. */
  bindPhone: async (checkId: string) =>
    (await authHttp.post<{ phone: string }>('/v1/users/me/phone', { check_id: checkId })).data.phone,

  loginWithPassword: async (login: string, password: string) =>
    (await authHttp.post<AuthTokens>('/v1/auth/login', { login, password })).data,
  registerAccount: async (login: string, password: string) =>
    (await authHttp.post<AuthTokens>('/v1/auth/register', { login, password })).data,
  isNicknameAvailable: async (nickname: string) =>
    (await authHttp.get<{ available?: boolean }>('/v1/auth/nickname-available', { params: { nickname } }))
      .data.available === true,

  initCallcheck: async (phone: string) =>
    (await authHttp.post<Callcheck>('/v1/auth/callcheck/init', { phone })).data,
  /** The check's own number, not an HTTP status: 401 says that the call was received. */
  getCallcheckStatus: async (checkId: string) =>
    (await authHttp.get<{ status: number }>(`/v1/auth/callcheck/${pathSegment(checkId)}/status`)).data.status,
  verifyCallcheck: async (checkId: string, createIfMissing = false) =>
    (
      await authHttp.post<AuthTokens>('/v1/auth/callcheck/verify', {
        check_id: checkId,
        create_if_missing: createIfMissing,
      })
    ).data,

  revokeRefreshToken: (refreshToken: string, accessToken: string) =>
    sendLast('POST', '/v1/auth/logout', { refresh_token: refreshToken }, accessToken),
}
