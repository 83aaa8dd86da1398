import { openExternal, webAddress } from '../openExternal'
import { settings } from '../settings'
import { router } from './router'

const ownSites = new Set(
  [location.origin, settings.publicWebBase, settings.publicSite, settings.groupLinkBase].map(
    (site) => new URL(site, location.origin).origin,
  ),
)

/** Follows a link that somebody has written: an invitation opens in the app, anything else in a new window. */
export function followLink(address: string): void {
  const url = webAddress(address) && new URL(address)
  const page = url && ownSites.has(url.origin) && router.resolve(url.pathname + url.search)
  if (page && page.meta.isInvitation) void router.push(page.fullPath)
  else openExternal(address)
}
