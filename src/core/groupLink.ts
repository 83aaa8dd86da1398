import { settings } from './settings'

/** Leads to a public group. */
export const groupLink = (groupId: number): string => `${settings.groupLinkBase}${groupId}`

/** Which group a link, or a number as people write it, stands for. */
export function parseGroupLink(text: string): number | null {
  const [, linked, plain] = /\/g\/(\d+)(?=[/?#]|$)|^#?(\d+)$/.exec(text.trim()) ?? []
  const id = Number(linked ?? plain)
  return Number.isSafeInteger(id) && id > 0 ? id : null
}
