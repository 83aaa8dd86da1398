// The second half of wiring.ts: plugs together what is loaded with the messenger, not with the first screen.
import { findCircleSource } from './bubbles/circleSource'
import { loadRoomClient } from './calls/CallMediaRoom'
import { followCommunities } from './communities/communityEvents'
import { communityUnder } from './communities/openCommunity'
import { personCard } from './communities/personCard'
import { useIncomingContactRequestsStore } from './contacts/incomingRequestsStore'
import { keepPageWhile } from './core/newVersion'
import { fetchCurrentUser } from './core/session/useAuth'
import { fillShell } from './core/shell/shellParts'
import { lateComponent } from './core/ui/lateComponent'
import { onContactsBookInvalidated, onIncomingContactRequest } from './data/realtime/contacts'
import { provideThumbnailFiles } from './data/signedMedia'
import { ensureMediaCached, getCachedMediaEntry } from './messages/mediaCache'
import { keepTrying } from './messages/repository/keepTrying'
import { hasUnsavedMedia } from './messages/repository/mediaSend'
import { keepUnsentBeyondPage } from './messages/store/leavingPage'
import { voicePlaybackStore } from './messages/voicePlaybackStore'
import { provideCallHandlers } from './runtime/callEvents'
import { onReconnect } from './runtime/onReconnect'

export { messenger } from './runtime/messenger'

provideThumbnailFiles(async (mediaId) => {
  const kept = await getCachedMediaEntry(mediaId)
  if (!kept) void ensureMediaCached(mediaId) // for the next time
  return kept?.url ?? null
})

provideCallHandlers(async () => (await import('./calls/callsStore')).useCallsStore())
keepUnsentBeyondPage()
keepPageWhile(hasUnsavedMedia)
followCommunities()
voicePlaybackStore.setCircleSourceResolver(findCircleSource)

const contactRequests = useIncomingContactRequestsStore()
const refreshRequests = () => void contactRequests.refresh().catch(() => {})
onIncomingContactRequest(refreshRequests)
onContactsBookInvalidated(refreshRequests) // one may have been answered on another device
onReconnect(refreshRequests)
onReconnect(() => void fetchCurrentUser()) // another device may have changed the own record

fillShell({
  contactRequests,
  player: voicePlaybackStore,
  communityOf: communityUnder,
})

// Wanted without a warning, perhaps on a bad line, or when a new version has taken the files off the server.
const withoutWarning = async () => {
  await Promise.all([import('./calls/CallOverlay.vue'), import('./messages/viewer/ViewerScreen.vue')])
  await loadRoomClient()
}
setTimeout(() => void keepTrying(withoutWarning, () => true), 10_000) // the start needs the line for itself

personCard.value = lateComponent(() => import('./conversation_extras/info/PersonCard.vue'))
