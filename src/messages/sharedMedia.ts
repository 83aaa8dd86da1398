// What the members of a chat have sent each other: pictures, videos, voice notes, files and links, page by page.
import { webAddress } from '@/core/openExternal'
import { settings } from '@/core/settings'
import { chatRequest } from '@/data/chatTransport'
import { addressesIn, siteName } from '@/data/linkText'
import type { Message } from '@/data/types'
import { fieldsOf, idOf, line, listOf, recordsOf, text, type Fields } from '@/data/wireFields'
import { mergeMessagesById, type GalleryKind } from './mediaSources'
import { mapWireMessageList } from './repository/messages'

export type SharedMediaKind = 'photo' | 'video' | 'voice' | 'file'

export interface SharedLinkItem {
  url: string
  messageId: number
  createdAt: string
  hostname: string
  favicon: string | null
  title: string | null
  description: string | null
  image: string | null
  domain: string | null
}

interface PageOptions {
  limit?: number
  before_id?: number
}

interface SharedPage {
  messages: Message[]
  hasMore: boolean
}

async function fetchPage(
  conversationId: number,
  kind: SharedMediaKind | 'link',
  { limit = 50, before_id }: PageOptions,
): Promise<{ data: unknown[]; hasMore: boolean }> {
  const answer = fieldsOf(
    await chatRequest(`/v1/chat/conversations/${conversationId}/shared`, {
      query: { kind, limit, before_id },
    }),
  )
  return { data: listOf(answer?.data), hasMore: fieldsOf(answer?.meta)?.has_more === true }
}

export async function fetchSharedMedia(
  conversationId: number,
  kind: SharedMediaKind,
  options: PageOptions,
  viewerId: string | null,
): Promise<SharedPage> {
  const { data, hasMore } = await fetchPage(conversationId, kind, options)
  return { messages: mapWireMessageList(data, viewerId), hasMore }
}

export async function fetchSharedLinks(
  conversationId: number,
  options: PageOptions = {},
): Promise<{ links: SharedLinkItem[]; hasMore: boolean }> {
  const { data, hasMore } = await fetchPage(conversationId, 'link', options)
  return { links: recordsOf(data, sharedLink), hasMore }
}

/** Anybody may have written the address: one that is not of the web is left out. The site is named by it, not by them. */
function sharedLink(link: Fields): SharedLinkItem | null {
  const [address] = addressesIn(text(link.url) ?? '') // not every service leaves the end of the sentence off
  const url = webAddress(address?.url)
  const messageId = idOf(link.message_id)
  if (!url || !messageId) return null
  const site = new URL(url)
  return {
    url,
    messageId,
    createdAt: text(link.created_at) ?? new Date().toISOString(),
    hostname: siteName(site),
    favicon: faviconUrl(site.host),
    title: line(link.title) || null,
    description: line(link.description) || null,
    image: webAddress(text(link.image)),
    domain: line(link.domain) || null,
  }
}

/** A site's small icon, when a service for them is set. */
export function faviconUrl(domain: string): string | null {
  const { faviconServiceUrl } = settings
  return faviconServiceUrl && `${faviconServiceUrl}?${new URLSearchParams({ domain, sz: '32' })}`
}

const sharedKinds = { image: 'photo', video: 'video' } as const
const smallestId = (messages: Message[]): number => Math.min(...messages.map(({ id }) => id))

export async function loadOlderSharedMedia(
  conversationId: number,
  kind: GalleryKind,
  loaded: Message[],
  viewerId: string | null,
): Promise<SharedPage> {
  if (!loaded.length) return { messages: loaded, hasMore: false }
  const before = { before_id: smallestId(loaded) }
  const { messages, hasMore } = await fetchSharedMedia(conversationId, sharedKinds[kind], before, viewerId)
  return { messages: mergeMessagesById(loaded, messages), hasMore }
}

/** The newest page, and the one before it when the message is not in the first. */
export async function loadSharedMediaAround(
  conversationId: number,
  kind: GalleryKind,
  messageId: number,
  viewerId: string | null,
): Promise<SharedPage> {
  const newest = await fetchSharedMedia(conversationId, sharedKinds[kind], {}, viewerId)
  const isThere = newest.messages.some(({ id }) => id === messageId)
  if (isThere || !newest.hasMore) return newest
  return loadOlderSharedMedia(conversationId, kind, newest.messages, viewerId)
}
