// What was written and not sent must not go with the page. As a rule the local database has it, but that may be behind, or
// missing as in a second tab: so it is written down once more as the page goes.
import { localKeys, readLocalJson, removeLocal, writeLocal } from '@/core/localStore'
import { getSessionUserId } from '@/core/session/generation'
import type { Message } from '@/data/types'
import { listOf } from '@/data/wireFields'
import { newClientMessageId } from '../messageRules'
import { hasUnsavedMedia } from '../repository/mediaSend'
import { unsentWithoutFiles } from './state'

const name = 'parlivo-unsent-v1'

/** Uploads of which the next page would know nothing */
const uploads = new Set<Promise<unknown>>()

/** Has the browser ask whoever wants to leave before it has ended. */
export function endsWithPage<Result>(upload: Promise<Result>): Promise<Result> {
  uploads.add(upload)
  return upload.finally(() => uploads.delete(upload))
}

export function keepUnsentBeyondPage(): void {
  addEventListener('beforeunload', (event) => {
    if (getSessionUserId() && (uploads.size || hasUnsavedMedia())) event.preventDefault() // the browser asks whether to leave
  })
  const key = `${name}/${newClientMessageId()}` // two pages may go at the same time
  addEventListener('pagehide', () => {
    const unsent = unsentWithoutFiles()
    if (unsent.length) writeLocal(key, JSON.stringify(unsent))
  })
  // Browsers keep pages for a way back, and drop them when they like. One that does come back has everything.
  addEventListener('pageshow', () => removeLocal(key))
}

/** For the next page. They may have arrived, so they are only sent again when their sender asks for it. */
export function takeKeptMessages(): Message[] {
  const kept = localKeys(name).map(readLocalJson).flatMap(listOf) as Message[]
  localKeys(name).forEach(removeLocal)
  return kept
    .filter(({ senderId }) => senderId === getSessionUserId())
    .map((message) => ({ ...message, status: 'failed' }))
}
