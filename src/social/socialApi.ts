// The service of stories and posts: a host of its own, asked with the chat client's token.
import { essential, RequestError } from '@/core/errors'
import { tellOtherWindows } from '@/core/otherWindows'
import { chatApi } from '@/core/session/http'
import { settings } from '@/core/settings'
import { peerProfileFromWire, profileDisplayName } from '@/data/peerProfiles'
import { hiddenUserNameMarker } from '@/data/specialUsers'
import { fieldsOf, keyOf, type Fields } from '@/data/wireFields'

type Method = 'get' | 'post' | 'put' | 'patch' | 'delete'

/** Answers what the service wrapped in `data`; fails as the chat client does. */
export async function askSocial<Result>(
  method: Method,
  path: string,
  body?: object,
  params?: object,
): Promise<Result> {
  const url = `${settings.socialApiBase}/v1${path}`
  const answer = await chatApi.request({ url, method, data: body, params })
  // What was only looked at has changed nothing: windows would make each other load for ever.
  if (method !== 'get' && !/\/views?$/.test(path)) tellOtherWindows()
  const data = fieldsOf(answer.data)?.data
  return (method === 'get' ? essential(data) : data) as Result
}

/** Whoever made a post, a comment or a story */
export interface Author {
  id: string
  name: string
  nickname?: string
  avatar_media_id?: string | null
}

function authorFromWire(value: unknown): Author | null {
  const profile = peerProfileFromWire(value)
  return (
    profile && {
      id: profile.id,
      name: profileDisplayName(profile) ?? hiddenUserNameMarker,
      nickname: profile.username ?? undefined,
      avatar_media_id: profile.avatarMediaId,
    }
  )
}

/** A post, a comment, a story or an album with its author. Nothing when the account was deleted and nobody stands in. */
export function authored(
  value: unknown,
  standIn: Author | null = null,
): (Fields & { id: string; author: Author }) | null {
  const wire = fieldsOf(value)
  const id = keyOf(wire?.id)
  const author = authorFromWire(wire?.author) ?? standIn
  return id && author ? { ...wire, id, author } : null
}

/** For an answer that was there, but without what it was to bring */
export function answered<Value>(value: Value | null | undefined): Value {
  if (!value) throw new Error('The service answered nothing')
  return value
}

/** The service may have done it all the same. */
export const isUnanswered = (error: unknown): boolean => error instanceof RequestError && !error.response

/** The id of something that the service has not confirmed yet; it tells a repeated try from a second story or post. */
export const tempClientId = (): string =>
  `tmp-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`

export const isUnconfirmed = (id: string): boolean => id.startsWith('tmp-')
