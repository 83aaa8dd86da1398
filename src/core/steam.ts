// The Steam account linked to the own profile.
import type { Visibility } from './session/authApi'
import { authHttp } from './session/http'

export type SteamField = 'profile' | 'games' | 'showcase'

export interface SteamProfile {
  /** The linked account; null when there is none. */
  link: object | null
  profile_visibility: Visibility
  games_visibility: Visibility
  showcase_visibility: Visibility
}

export const fetchSteamProfile = async (): Promise<SteamProfile> =>
  (await authHttp.get<SteamProfile>('/v1/steam/me')).data

export async function setSteamVisibility(field: SteamField, visibility: Visibility): Promise<void> {
  await authHttp.put('/v1/steam/visibility', { field, visibility })
}
