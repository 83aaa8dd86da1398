// What was written and not sent must not go with the page. As a rule the local database has it, but that may be behind, or
// missing as in a second tab: so it is written down once more as the page goes.
import { readLocalJson, removeLocal, writeLocal } from '@/core/localStore'
import { getSessionUserId } from '@/core/session/generation'
import type { Message } from '@/data/types'
import { listOf } from '@/data/wireFields'
import { hasUnsavedMedia } from '../repository/mediaSend'
import { unsentWithoutFiles } from './state'

const key = 'parlivo-unsent-v1'

export function keepUnsentBeyondPage(): void {
  addEventListener('beforeunload', (event) => {
    if (getSessionUserId() && hasUnsavedMedia()) event.preventDefault() // the browser asks whether to leave
  })
  addEventListener('pagehide', ({ persisted }) => {
    const unsent = persisted ? [] : unsentWithoutFiles()
    if (unsent.length) writeLocal(key, JSON.stringify([...readKept(), ...unsent]))
  })
}

const readKept = () => listOf(readLocalJson(key)) as Message[]

/** For the next page. They may have arrived, so they are only sent again when their sender asks for it. */
export function takeKeptMessages(): Message[] {
  const kept = readKept().filter(({ senderId }) => senderId === getSessionUserId())
  removeLocal(key)
  return kept.map((message) => ({ ...message, status: 'failed' }))
}
