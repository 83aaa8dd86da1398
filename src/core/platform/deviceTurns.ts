// A phone has one microphone and one camera. What one press has begun ends before the next begins, in another chat too:
// turned off late, it would otherwise take the next recording with it.
import { createTurns } from '@/core/async'

const longestTurnMs = 5000
const turns = createTurns<'recorder'>(longestTurnMs)

export const inTurn = <Result>(work: () => Promise<Result>): Promise<Result> => turns.take('recorder', work)
