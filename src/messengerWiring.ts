// The second half of wiring.ts: plugs together what is loaded with the messenger, not with the first screen.
import { keepUnsentBeyondPage } from './conversation/leavingPage'
import { fillShell } from './core/shell/shellParts'
import { provideThumbnailFiles } from './data/signedMedia'
import { useConversationsStore } from './messages/conversationsStore'
import './messages/chatListSnapshot' // is forgotten with the user, whatever page they leave from
import { ensureMediaCached, getCachedMediaEntry } from './messages/mediaCache'
import { voicePlaybackStore } from './messages/voicePlaybackStore'

export { messenger } from './runtime/messenger'

provideThumbnailFiles(async (mediaId) => {
  const kept = await getCachedMediaEntry(mediaId)
  if (!kept) void ensureMediaCached(mediaId) // for the next time
  return kept?.url ?? null
})

keepUnsentBeyondPage()

fillShell({
  player: voicePlaybackStore,
  communityOf: (conversationId) => useConversationsStore().byId.get(conversationId)?.communityId,
})
