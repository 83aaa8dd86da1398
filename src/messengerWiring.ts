// The second half of wiring.ts: plugs together what is loaded with the messenger, not with the first screen.
import { findCircleSource } from './bubbles/circleSource'
import { loadRoomClient } from './calls/CallMediaRoom'
import CallOverlay from './calls/CallOverlay.vue'
import { useCallsStore } from './calls/callsStore'
import { followCommunities } from './communities/communityEvents'
import { communityUnder } from './communities/openCommunity'
import { personCard } from './communities/personCard'
import { useIncomingContactRequestsStore } from './contacts/incomingRequestsStore'
import { canHold } from './core/lateFiles'
import { isPhone } from './core/platform/device'
import { fetchCurrentUser } from './core/session/useAuth'
import { fillShell } from './core/shell/shellParts'
import { lateComponent } from './core/ui/lateComponent'
import { onContactsBookInvalidated, onIncomingContactRequest } from './data/realtime/contacts'
import { provideThumbnailFiles } from './data/signedMedia'
import { ensureMediaCached, getCachedMediaEntry } from './messages/mediaCache'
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

provideCallHandlers(useCallsStore()) // from now on it hears what is answered in other windows, too
keepUnsentBeyondPage()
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
  callScreen: CallOverlay,
})

// Where the rest can't be loaded ahead, the room client is: without it nobody could call or be called any more once a new
// version has come.
const roomClientMs = 5000 // the first chats need the line for themselves
if (!isPhone() && !canHold()) setTimeout(() => void loadRoomClient().catch(() => {}), roomClientMs)

personCard.value = lateComponent(() => import('./conversation_extras/info/PersonCard.vue'))
