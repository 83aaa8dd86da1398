// Voice notes that a phone has played or is about to: at most 120 MiB of them.
import { deviceFiles } from '@/core/platform/files'
import { onUserDataReset } from '@/core/userDataReset'
import { findFile, keepFile, type CachedFile } from './fileCache'

const folder = 'messenger-voice'
const pool = { table: 'voice_cache', condition: 'TRUE', maxBytes: 120 * 1024 * 1024 } as const

/**
 * Ogg is tested first, and whatever is neither ogg nor mp4 falls through to webm. Parameters do no
 * harm: `audio/mp4;codecs=mp4a` gives m4a.
 */
const extensionOf = (mimeType: string): string => {
  if (/ogg/i.test(mimeType)) return 'ogg'
  return /mp4|m4a/i.test(mimeType) ? 'm4a' : 'webm'
}

export const findCachedVoice = (messageId: number): Promise<CachedFile | null> =>
  findFile(pool.table, { message_id: messageId })

export const cacheVoice = (
  messageId: number,
  conversationId: number,
  recording: Blob,
  mimeType: string,
): Promise<CachedFile | null> =>
  keepFile(
    pool,
    { message_id: messageId, conversation_id: conversationId },
    `${folder}/${messageId}.${extensionOf(mimeType)}`,
    recording,
    mimeType,
  )

// One call removes all the notes because `cacheVoice` puts each file under this folder; in a
// browser there are no device files and nothing happens.
onUserDataReset(() => deviceFiles()?.remove(folder))
