// The messages of every chat that was opened: the one place where screens read and change them. Its parts lie in store/.
import { defineStore } from 'pinia'
import { clearStickerRecents, stickerRecents } from './stickerRecents'
import { clearHistory, deleteMessage, onRemoteMessageDeleted } from './store/deletion'
import { beginThreadLoad } from './store/gate'
import * as jumps from './store/jumps'
import { markConversationRead, setScrolledBack, toggleReaction } from './store/marks'
import { flushMediaOutboxQueue, resumeMediaOutbox } from './store/mediaDelivery'
import { moveToEnd, setUnsentStatus } from './store/localCopy'
import * as mediaSends from './store/mediaSends'
import * as remote from './store/remote'
import * as retries from './store/retries'
import * as state from './store/state'
import { isLoading, loadOlder, loadThread, refreshOpenThread, showUnsent } from './store/thread'
import { editText, sendPostShare, sendSticker, sendText } from './store/texts'
import { uploadProgressOf } from './store/uploadProgress'

/**
 * Joins functions and refs from several modules into one Pinia store and keeps no data of its own
 * in the setup function. Pinia turns the returned functions into actions and the refs into members
 * that are read without `.value`. Whatever the four spread modules export becomes a member too, so
 * a new export there widens the store, and of two equal names the one further down wins.
 */
export const useMessagesStore = defineStore('messenger.messages', () => ({
  list: state.listOf,
  chronologicalList: state.chronologicalListOf,
  chronologicalIds: state.chronologicalIdsOf,
  message: state.recordOf,
  isGone: state.isGone,
  failedMessageOf: state.failedMessageOf,
  hasMore: state.hasMore,
  hasMoreNewer: state.hasMoreNewer,
  isDetachedFromLatest: state.isDetachedFromLatest,
  isLoading,
  activeConversationId: state.activeConversationId,
  // The bound is one value and not one per chat. It returns to Infinity on every call, even for
  // null or the same id, so that a number left by the previous chat does not apply to this one.
  setActiveConversation(conversationId: number | null): void {
    state.activeConversationId.value = conversationId
    state.seenUpToId.value = Infinity
  },
  sendError: state.sendError,
  // `void` drops the assigned null, so the action returns undefined.
  clearSendError: (): void => void (state.sendError.value = null),

  beginThreadLoad,
  loadThread,
  refreshOpenThread,
  loadOlder,
  showUnsent,
  ...jumps,

  sendText,
  sendSticker,
  sendPostShare,
  editText,
  moveToEnd,
  setUnsentStatus,
  stickerRecents,
  clearStickerRecents,

  ...mediaSends,
  uploadProgressOf,
  ...retries,
  flushMediaOutboxQueue,
  resumeMediaOutbox,

  ...remote,
  onRemoteMessageDeleted,
  deleteMessage,
  clearHistory,
  markConversationRead,
  setScrolledBack,
  toggleReaction,
}))
