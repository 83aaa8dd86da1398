// Where the services are and what is switched on, fixed when the client is built. Set these variables for the build:
//
//   VITE_CHAT_API_BASE         chat service, an address that ends in /api
//   VITE_AUTH_API_BASE         auth service, likewise
//   VITE_COMMUNITY_API_BASE    community service, likewise
//   VITE_SOCIAL_API_BASE       stories and posts, likewise
//   VITE_REALTIME_SOCKET_BASE  host of the realtime socket (wss://...), without a path
//   VITE_UPDATE_LATEST_URL     newest Android version, an address that ends in /api/v1/android/latest
//   VITE_DOMESTIC_PROBE_URL    a well-known site at home, asked when the service is silent; unset: never asked
//   VITE_FOREIGN_PROBE_URL     a well-known site abroad, likewise
//   VITE_FAVICON_SERVICE_URL   answers a site's icon for the queries domain and sz; unset: links show none
//   VITE_GROUP_LINK_BASE       what links to public groups begin with, an address that ends in /g/
//   VITE_PUBLIC_WEB_BASE       where links that invite people lead, an address without a path
//   VITE_PUBLIC_SITE           where the invite code that the settings show as a QR code leads, likewise
//   VITE_STEAM_STORE_IMAGES    has small pictures of Steam's games; unset: their own ones are shown
//   VITE_SUPPORT_EMAIL         shown in the legal texts
//   VITE_MESSENGER_KILL_SWITCH, VITE_VIDEO_UPLOAD_UI_V2   flags: "1", "true" or "yes" is on
//
// A service without an address is looked for at the page's own origin. A phone's page has an origin of its own, so a
// build for phones sets all of them.

const env = import.meta.env
const page = typeof location === 'undefined' ? new URL('http://localhost') : location

export const settings = {
  chatApiBase: env.VITE_CHAT_API_BASE || `${page.origin}/api`,
  authApiBase: env.VITE_AUTH_API_BASE || `${page.origin}/api`,
  communityApiBase: env.VITE_COMMUNITY_API_BASE || `${page.origin}/api`,
  socialApiBase: env.VITE_SOCIAL_API_BASE || `${page.origin}/api`,
  realtimeSocketBase: env.VITE_REALTIME_SOCKET_BASE || page.origin.replace(/^http/, 'ws'),
  updateLatestUrl: env.VITE_UPDATE_LATEST_URL || `${page.origin}/api/v1/android/latest`,
  domesticProbeUrl: env.VITE_DOMESTIC_PROBE_URL || null,
  foreignProbeUrl: env.VITE_FOREIGN_PROBE_URL || null,
  faviconServiceUrl: env.VITE_FAVICON_SERVICE_URL || null,
  publicWebBase: env.VITE_PUBLIC_WEB_BASE || page.origin,
  publicSite: env.VITE_PUBLIC_SITE || page.origin,
  steamStoreImages: env.VITE_STEAM_STORE_IMAGES || null,
  groupLinkBase: env.VITE_GROUP_LINK_BASE || `${page.origin}/g/`,
  supportEmail: env.VITE_SUPPORT_EMAIL || `support@${page.hostname}`,
}

type Flag = 'VITE_MESSENGER_KILL_SWITCH' | 'VITE_VIDEO_UPLOAD_UI_V2'

export function readEnvFlag(name: Flag, byDefault = false): boolean {
  const value = import.meta.env[name]
  return value ? ['1', 'true', 'yes'].includes(value) : byDefault
}

export const isMessengerKillSwitchOn = (): boolean => readEnvFlag('VITE_MESSENGER_KILL_SWITCH')
export const isVideoUploadUiV2Enabled = (): boolean => readEnvFlag('VITE_VIDEO_UPLOAD_UI_V2', true)
