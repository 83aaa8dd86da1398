/*
 * Plays page reloads within one test run: the modules are loaded anew while the window's storage
 * stays, so a draft can come back only through that storage. The page's listeners are caught and
 * called by hand, which lets a test choose whether a page ends with a word or without.
 */
import { afterEach, expect, it, vi } from 'vitest'

let page: Record<string, () => void> = {}
/**
 * The handler reads `document.hidden`, so the getter has to be replaced before it is called.
 */
const hide = (isHidden = true) => {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden)
  page.visibilitychange?.()
}
afterEach(() => hide(false))

/** The page as it is after the last one has gone without a word, for whoever is signed in then. */
async function start(userId: string) {
  page = {}
  vi.resetModules()
  vi.spyOn(window, 'addEventListener').mockImplementation(
    (type, listener) => (page[type] = listener as () => void),
  )
  // Imported after the reset, so that the drafts share this copy of the session. The user must be
  // there before a draft is asked for, as stored ones are brought back just once.
  const { beginUserSession } = await import('@/core/session/generation')
  beginUserSession(userId)
  return import('./postDrafts')
}

async function load(userId: string) {
  page.pagehide?.()
  return (await start(userId)).draftFor
}

it('keeps what is being written over a reload, for its writer alone', async () => {
  Object.assign((await load('anna'))('wall'), { text: 'Half a thought', isPublishing: true })
  await load('anna') // and looks at no wall
  expect((await load('anna'))('wall')).toMatchObject({ text: 'Half a thought', isPublishing: false })
  // Ben's first look finds Anna's drafts, takes none and empties the storage, so hers are gone
  // below.
  expect((await load('ben'))('wall').text).toBe('')
  expect((await load('anna'))('wall').text).toBe('')
})

it('leaves nothing in a window whose user has been replaced in another one', async () => {
  Object.assign((await load('anna'))('wall'), { text: 'Half a thought' })
  const { endPage } = await import('@/core/session/generation')
  endPage()
  page.pagehide?.()
  expect(sessionStorage).toHaveLength(0)
})

it('has back what was not taken when a page out of sight ends, and leaves one that stays as it is', async () => {
  const { draftFor, keptUntilAnswered, newPost, returnPost } = await start('anna')
  const draft = draftFor('wall')
  const publish = (text: string, answer: Promise<void>) =>
    keptUntilAnswered(draft, answer, (own) => returnPost(own, newPost({ text })))
  let [accept, refuse] = [() => {}, () => {}]
  void publish('Waiting', new Promise(() => {}))
  const accepted = publish('Accepted', new Promise((resolve) => (accept = resolve)))
  const refused = publish('Refused', new Promise((_, reject) => (refuse = reject)))
  draft.text = 'Half a thought'
  hide()
  expect(draft.text).toBe('Half a thought')
  accept()
  refuse()
  // The refused one throws again after its text is back, and `allSettled` waits for both without
  // failing.
  await Promise.allSettled([accepted, refused])
  expect(draft.text).toBe('Refused\nHalf a thought')

  // Brought back behind another one, it may end again.
  for (const { draftFor: again } of [await start('anna'), await start('anna')])
    expect(again('wall').text).toBe('Waiting\nRefused\nHalf a thought')
  hide(false)
  expect(sessionStorage).toHaveLength(0) // a window made from this one begins with nothing
})
