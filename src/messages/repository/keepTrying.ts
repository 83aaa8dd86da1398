import { messengerRealtime } from '@/data/realtime/client'

const pausesMs = { first: 2000, longest: 60_000 }

/** Tries again as long as it fails and the failure is `worthIt`, after longer and longer pauses. A new connection ends them. */
export async function keepTrying<Result>(
  work: () => Promise<Result>,
  worthIt: (error: unknown) => boolean,
): Promise<Result> {
  let pause = pausesMs.first
  let resume = () => {}
  const stop = messengerRealtime.onConnectionOpen(() => {
    pause = pausesMs.first
    resume()
  })
  try {
    for (;;) {
      try {
        return await work()
      } catch (error) {
        if (!worthIt(error)) throw error
      }
      await new Promise<void>((resolve) => {
        resume = resolve
        setTimeout(resolve, pause)
      })
      pause = Math.min(2 * pause, pausesMs.longest)
    }
  } finally {
    stop()
  }
}
