// The Steam account linked to the own profile. The service talks to Steam.
import { removal } from '@/core/errors'
import { authHttp } from '@/core/session/http'
import { fetchSteamProfile as fetchOwn } from '@/core/steam'
import { steamGames, steamItems, steamProfile } from '@/data/steamRecords'
import type { SteamGame, SteamProfile, SteamShowcaseItem } from '@/data/types'
import { fieldsOf, text } from '@/data/wireFields'
import { steamItemKey } from './steamDisplay'

export const fetchSteamProfile = async (): Promise<SteamProfile> => steamProfile(await fetchOwn()) ?? {}

/** Where to sign in; the service hears from there, not from here. */
export const startSteamLink = async (): Promise<string> =>
  text(fieldsOf((await authHttp.post('/v1/steam/link', {})).data)?.auth_url) ?? ''

export async function unlinkSteam(): Promise<void> {
  await removal(authHttp.delete('/v1/steam/link'))
}

export const fetchSteamLibrary = async (): Promise<SteamGame[]> =>
  steamGames(fieldsOf((await authHttp.get('/v1/steam/library')).data)?.games)

/** What somebody has twice comes twice, and is one thing to show. */
export async function fetchSteamInventory(appid: number): Promise<SteamShowcaseItem[]> {
  const { data } = await authHttp.get('/v1/steam/inventory', { params: { appid } })
  return [...new Map(steamItems(fieldsOf(data)?.items).map((item) => [steamItemKey(item), item])).values()]
}

/** Answers the showcase as it is now, like the next one. */
export async function saveSteamShowcase(items: SteamShowcaseItem[]): Promise<SteamShowcaseItem[]> {
  const named = items.map(({ appid, context_id: context, class_id: id, instance_id: instance }) => ({
    appid,
    context_id: context || '2',
    class_id: id,
    instance_id: instance || '0',
  }))
  return steamItems(fieldsOf((await authHttp.put('/v1/steam/showcase', { items: named })).data)?.showcase)
}

export const refreshSteamShowcasePrices = async (): Promise<SteamShowcaseItem[]> =>
  steamItems(fieldsOf((await authHttp.post('/v1/steam/showcase/refresh-prices')).data)?.showcase)

export const saveSteamFavoriteGames = async (appids: number[]): Promise<SteamGame[]> =>
  steamGames(fieldsOf((await authHttp.put('/v1/steam/favorite-games', { appids })).data)?.favorite_games)
