import { SplashScreen } from '@capacitor/splash-screen'
import { waitAtMost } from '@/core/async'
import { isPhone } from './device'

const fadeOutMs = 280
/** Android draws nothing under its start picture, so that the frames may never come. */
const longestPaintMs = 100

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/** Takes the phone's start picture away once the page underneath has been painted. */
export async function hideSplashScreen(): Promise<void> {
  if (!isPhone()) return
  try {
    // Vue has changed the document by now; the second frame begins after the first one with that change was painted.
    await waitAtMost(longestPaintMs, nextFrame().then(nextFrame))
    await SplashScreen.hide({ fadeOutDuration: fadeOutMs })
  } catch {
    // without the plugin there is no picture
  }
}
