// What the first screen does without is loaded later. A new version takes the old one's files off the server, and a line
// may break: so each window soon fetches them all, wanted or not, and notices neither.
import { abortAfter, waitAtMost } from './async'
import { t } from './i18n'
import { toast } from './ui/toast'

const startMs = 3000 // the first screen needs the line for itself
const pausesMs = { first: 1000, longest: 3_600_000 }
const longestCheckMs = 8000

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** The pause before a file is asked for again. It ends when the browser says that the line is back. */
export const waitForLine = (ms: number): Promise<void> =>
  waitAtMost(ms, new Promise((resolve) => addEventListener('online', resolve, { once: true })))

/** Styles that failed, or in whose place a server has sent a page. They may still be on their way, and then have no sheet. */
const isEmpty = ({ sheet }: HTMLLinkElement) => sheet?.cssRules.length === 0

const findLink = (path: string) => document.querySelector<HTMLLinkElement>(`link[href$="${path}"]`)

/**
 * Some browsers never ask again for a script that has failed. So it comes as a mere file first, and then from the cache,
 * if the server lets them keep it. Some servers send a page in place of one that they lack.
 */
const comes = (script: string): Promise<boolean> =>
  fetch(script)
    .then(async (answer) => answer.ok && (await answer.blob()).type.includes('javascript'))
    .catch(() => false)

const load = (link: HTMLLinkElement) =>
  new Promise<boolean>((resolve) => {
    link.onload = () => resolve(!isEmpty(link))
    link.onerror = () => resolve(false)
    document.head.append(link)
  })

/**
 * What failed when somebody tapped too early would pass for a file that is there. Styles that failed once are asked for once
 * more with the next tap, though they have come meanwhile: nobody needs to hear that they fail again.
 */
function forgetFailed(event: Event): void {
  const link = event.target
  if (!(link instanceof HTMLLinkElement)) return
  link.remove()
  if (!findLink(new URL(link.href).pathname)) return
  event.stopImmediatePropagation()
  link.dispatchEvent(new Event('load'))
}

/** Some browsers can't hold a script that they don't run, and some people pay for all that they load. */
export function canHold(): boolean {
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
  addEventListener('error', forgetFailed, true)
  await wait(startMs)
  let pause = pausesMs.first
  for (let link; (link = list.querySelector('link'));) {
    const path = link.getAttribute('href')!
    const known = findLink(path)
    if (known && isEmpty(known)) known.remove()
    // One that was needed sooner is there. Once more, it would undo the styles that change something of it.
    else if (known) link.remove()
    else if ((link.rel === 'stylesheet' || (await comes(path))) && (await load(link))) pause = pausesMs.first
    else {
      list.append(link)
      await waitForLine(pause)
      pause = Math.min(2 * pause, pausesMs.longest)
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

/** For whoever needs a file which did not come */
export const missingText = async (): Promise<string> =>
  t(`messenger.connectivity.${(await canReload()) ? 'reload' : 'noNetwork'}`)
export const tellMissing = async (): Promise<void> => toast(await missingText())
