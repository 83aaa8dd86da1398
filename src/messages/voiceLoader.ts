// Turns a voice note into something a player can play: the phone's copy, the recording of a note that is still being
// sent, or the file of the service.
import { deviceFiles } from '@/core/platform/files'
import { onUserDataReset } from '@/core/userDataReset'
import { ensureSignedUrl, signedUrl } from '@/data/signedMedia'
import { tempMessageIdBase, type Message } from '@/data/types'
import { isBlobUrl } from './mediaSources'
import { fetchMessageMedia } from './repository/messages'
import { cacheVoice, findCachedVoice } from './voiceCache'

export interface VoiceMediaSource {
  mimeType: string
  /** A file of the phone */
  nativeFileUri?: string
  /** The bytes in memory; whoever plays them revokes the address. */
  webObjectUrl?: string
  fromCache: boolean
}

let running = new Map<number, Promise<VoiceMediaSource | null>>()

/** Nothing for a message that is no voice note, or whose recording is lost; fails when the service does not answer. */
export async function loadVoiceMedia(message: Message): Promise<VoiceMediaSource | null> {
  if (message.type !== 'voice') return null
  const { id } = message
  const loads = running
  const load = loads.get(id) ?? findSource(message).finally(() => loads.delete(id))
  loads.set(id, load)
  return load
}

async function findSource(message: Message): Promise<VoiceMediaSource | null> {
  const [attachment] = message.attachments
  const mimeType = attachment?.mimeType.replace(/;.*/, '').trim() || 'audio/webm'
  const cached = deviceFiles() && (await findCachedVoice(message.id))
  if (cached) return { mimeType: cached.mimeType || mimeType, nativeFileUri: cached.url, fromCache: true }
  if (message.id < tempMessageIdBase) return playable(message, await fetchRecording(message), mimeType)

  const localUrl = attachment?.localUrl
  if (!localUrl) return null
  if (!isBlobUrl(localUrl)) return { mimeType, nativeFileUri: localUrl, fromCache: false }
  const recording = await fetchFile(localUrl).catch(() => null)
  return recording && playable(message, recording, mimeType)
}

/** The player of a phone wants a file. */
async function playable(
  { id, conversationId }: Message,
  recording: Blob,
  mimeType: string,
): Promise<VoiceMediaSource> {
  const file = await cacheVoice(id, conversationId, recording, mimeType).catch(() => null)
  if (file) return { mimeType, nativeFileUri: file.url, fromCache: true }
  return { mimeType, webObjectUrl: URL.createObjectURL(recording), fromCache: false }
}

async function fetchRecording({ id, conversationId, attachments }: Message): Promise<Blob> {
  const mediaId = attachments[0]?.mediaId
  try {
    if (mediaId && (await ensureSignedUrl(mediaId))) return await fetchFile(signedUrl(mediaId) ?? '')
  } catch (error) {
    console.warn('[voiceMediaLoader] signed media fetch failed:', error)
  }
  return fetchMessageMedia(conversationId, id)
}

async function fetchFile(address: string): Promise<Blob> {
  const answer = await fetch(address)
  if (!answer.ok) throw new Error(`media fetch failed: ${answer.status}`)
  const content = await answer.blob()
  if (!content.size) throw new Error('empty media body')
  return content
}

/** The newest notes of a chat, so that they play without a wait. A browser could not keep them. */
export function prefetchVoiceMedia(newestFirst: Message[]): void {
  if (!deviceFiles()) return
  const notes = newestFirst.filter(({ type, id }) => type === 'voice' && id < tempMessageIdBase)
  for (const note of notes.slice(0, 8)) void loadVoiceMedia(note).catch(() => {})
}

onUserDataReset(() => void (running = new Map()))
