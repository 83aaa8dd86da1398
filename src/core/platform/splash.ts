import { SplashScreen } from '@capacitor/splash-screen'
import { isPhone } from './device'

const fadeOutMs = 280

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/** Takes the phone's start picture away once the page underneath has been painted. */
export async function hideSplashScreen(): Promise<void> {
  if (!isPhone()) return
  try {
    // Vue has changed the document by now; the second frame begins after the first one with that change was painted.
    await nextFrame()
    await nextFrame()
    await SplashScreen.hide({ fadeOutDuration: fadeOutMs })
  } catch {
    // the picture leaves by itself after its time
  }
}
