// A new version of the client takes the old one's files off the server. What a window has not loaded by then it can never
// load: the new version comes instead, once that loses nothing.
import { onScopeDispose } from 'vue'
import { abortAfter, shareRunning } from './async'
import { t } from './i18n'
import { isOnCall } from './onCall'
import { toast } from './ui/toast'

const longestCheckMs = 8000
const pauseMs = 1000
const triedKey = 'parlivo-new-version'

const works = new Set<() => boolean>()

/** For what would be lost with the page: picked files, a recording. As long as the calling scope lives, if there is one. */
export function keepPageWhile(isAtWork: () => boolean): void {
  works.add(isAtWork)
  onScopeDispose(() => works.delete(isAtWork), true)
}

/** Fields whose text is there again after a reload say so. */
const fields = ':is(input, textarea):read-write:not([type=search], [data-kept])'
const isTyping = () =>
  [...document.querySelectorAll<HTMLInputElement>(fields)].some(({ value }) => value.trim() !== '')

const isBusy = () => isOnCall.value || isTyping() || [...works].some((isAtWork) => isAtWork())

/** The first file of a page. Its name changes with every version. */
const entryOf = (page: Document) => page.querySelector('script[type=module]')?.getAttribute('src')

/** A server that goes on handing out the old page must not have it loaded for ever. */
function isFirstTry(entry: string): boolean {
  try {
    if (sessionStorage.getItem(triedKey) === entry) return false
    sessionStorage.setItem(triedKey, entry)
    return true
  } catch {
    return false
  }
}

let found: string | undefined
const findNewVersion = shareRunning<void, boolean>(async () => {
  try {
    const answer = await fetch('/', { cache: 'no-store', signal: abortAfter(longestCheckMs) })
    const entry = entryOf(new DOMParser().parseFromString(await answer.text(), 'text/html'))
    if (!entry || entry === entryOf(document)) return false
    if (entry !== found && isFirstTry(entry)) found = entry
    return entry === found
  } catch {
    return false
  }
})

let timer: ReturnType<typeof setInterval> | undefined

/**
 * For whoever lacks a file of the client. Answers whether a new version is why; asking for the file again is no use then.
 * `page` is the one to open with it.
 */
export async function loadNewVersion(page?: string): Promise<boolean> {
  if (!(await findNewVersion())) return false
  if (isBusy()) {
    toast(t('messenger.connectivity.newVersion'))
    timer ??= setInterval(() => isBusy() || void loadNewVersion(), pauseMs) // without a network, later
  } else if (page) location.assign(location.origin + page)
  else location.reload()
  return true
}

/** For every file that is loaded late and missing, whoever asked for it. Once the new version is waited for, all is said. */
export const followNewVersions = (): void =>
  addEventListener('vite:preloadError', () => void (timer ?? loadNewVersion()))
