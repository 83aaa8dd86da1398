// Who sees what of the linked Steam account. Steam's choices are saved one by one, at once.
import { ref, shallowRef } from 'vue'
import type { Visibility } from '@/core/session/authApi'
import { fetchSteamProfile, setSteamVisibility, type SteamField } from '@/core/steam'
import { isVisibility } from './visibility'

export function useSteamVisibility() {
  /** Null without a linked account. */
  const steam = shallowRef<Record<SteamField, Visibility> | null>(null)
  const isSaving = ref(false)
  /** Counts where a choice begins and where it ends: what was asked before may be answered without it. */
  let changes = 0

  async function load(): Promise<void> {
    const asked = changes
    const profile = await fetchSteamProfile().catch(() => null)
    if (asked !== changes) return
    const known = (value: unknown) => (isVisibility(value) ? value : 'friends')
    steam.value = profile?.link
      ? {
          profile: known(profile.profile_visibility),
          games: known(profile.games_visibility),
          showcase: known(profile.showcase_visibility),
        }
      : null
  }

  /** Shows the choice at once, and the one before when it is refused. */
  async function save(field: SteamField, value: Visibility): Promise<void> {
    const before = steam.value!
    steam.value = { ...before, [field]: value }
    isSaving.value = true
    changes += 1
    try {
      await setSteamVisibility(field, value)
    } catch (error) {
      steam.value = before
      throw error
    } finally {
      changes += 1
      isSaving.value = false
    }
  }

  return { steam, isSaving, load, save }
}
