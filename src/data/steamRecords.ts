// What people show of their Steam accounts, as the service passes it on.
import type { SteamGame, SteamProfile, SteamShowcaseItem } from './types'
import { fieldsOf, keyOf, line, recordsOf } from './wireFields'

/**
 * An entry whose appid is missing or 0 gives null. The cleaned name comes after the spread, so
 * that it replaces the raw one.
 */
export const steamGames = (list: unknown): SteamGame[] =>
  recordsOf(list, (game) => (game.appid ? ({ ...game, name: line(game.name) } as SteamGame) : null))

export const steamItems = (list: unknown): SteamShowcaseItem[] =>
  recordsOf(list, (item) =>
    keyOf(item.class_id) ? ({ ...item, name: line(item.name) } as SteamShowcaseItem) : null,
  )

/**
 * Stays null when there are no fields; otherwise both lists replace their raw values.
 */
export function steamProfile(value: unknown): SteamProfile | null {
  const wire = fieldsOf(value)
  return (
    wire && { ...wire, favorite_games: steamGames(wire.favorite_games), showcase: steamItems(wire.showcase) }
  )
}
