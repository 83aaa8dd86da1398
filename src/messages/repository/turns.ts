// The service takes what reaches it last for what was done last, so these requests go out one after another.
import { createTurns } from '@/core/async'
import { onUserDataReset } from '@/core/userDataReset'

/** As long as a text waits for its answer */
const mostMs = 30_000

/** New messages, by chat */
export const postTurns = createTurns<number>(mostMs)
/** Edits, deletions and reactions, by message */
export const changeTurns = createTurns<number>(mostMs)

onUserDataReset(() => {
  postTurns.clear()
  changeTurns.clear()
})
