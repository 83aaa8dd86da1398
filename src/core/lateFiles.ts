// What the first screen does without is loaded later. A new version takes the old one's files off the server, and a line
// may break: so each window soon fetches them all, wanted or not, and notices neither.
import { abortAfter } from './async'
import { t } from './i18n'
import { toast } from './ui/toast'

const startMs = 3000 // the first screen needs the line for itself
const pausesMs = { first: 1000, longest: 3_600_000 }
const longestCheckMs = 8000

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

const load = (link: HTMLLinkElement) =>
  new Promise<boolean>((resolve) => {
    link.onload = () => resolve(true)
    link.onerror = () => resolve(false)
    document.head.append(link)
  })

/** Some browsers can't hold a script that they don't run, and some people pay for all that they load. */
function canHold(): boolean {
  const { connection } = navigator as { connection?: { saveData: boolean } }
  return !connection?.saveData && document.createElement('link').relList.supports('modulepreload')
}

/**
 * The build lists the files in the page, as links. Once one is in place, the browser keeps its file for as long as the
 * window is open, and runs no script before it is needed. Answers whether the window has the whole client now.
 */
export async function loadLateFiles(): Promise<boolean> {
  const list = document.querySelector('template')?.content
  if (!list || !canHold()) return false
  await wait(startMs)
  let pause = pausesMs.first
  for (let link; (link = list.querySelector('link'));) {
    // One that was needed sooner is there. Once more, it would undo the styles that change something of it.
    if (document.querySelector(`link[href$="${link.getAttribute('href')}"]`)) link.remove()
    else if (await load(link)) pause = pausesMs.first
    else {
      list.append(link)
      // Not all one after another while the line is down: some browsers never ask again for a script that has failed.
      do {
        await wait(pause)
        pause = Math.min(2 * pause, pausesMs.longest)
      } while (!(await canReload()))
    }
  }
  return true
}

/** Whether the page would come back if it were loaded anew, with all that it lacks */
export const canReload = (): Promise<boolean> =>
  fetch('/', { method: 'HEAD', cache: 'no-store', signal: abortAfter(longestCheckMs) }).then(
    ({ ok }) => ok,
    () => false,
  )

/** For a tap that needs a file which did not come. */
export const tellMissing = async (): Promise<void> =>
  toast(t(`messenger.connectivity.${(await canReload()) ? 'reload' : 'noNetwork'}`))
