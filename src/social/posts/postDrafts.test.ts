import { expect, it, vi } from 'vitest'

let leave = (_: object) => {}

/** The page as it is after a reload, for whoever is signed in then. */
async function load(userId: string) {
  leave({})
  vi.resetModules()
  vi.spyOn(window, 'addEventListener').mockImplementation((_, listener) => (leave = listener as typeof leave))
  const { beginUserSession } = await import('@/core/session/generation')
  beginUserSession(userId)
  return (await import('./postDrafts')).draftFor
}

it('keeps what is being written over a reload, for its writer alone', async () => {
  Object.assign((await load('anna'))('wall'), { text: 'Half a thought', isPublishing: true })
  await load('anna') // and looks at no wall
  expect((await load('anna'))('wall')).toMatchObject({ text: 'Half a thought', isPublishing: false })
  expect((await load('ben'))('wall').text).toBe('')
  expect((await load('anna'))('wall').text).toBe('')
})

it('leaves nothing in a window whose user has been replaced in another one', async () => {
  Object.assign((await load('anna'))('wall'), { text: 'Half a thought' })
  const { endPage } = await import('@/core/session/generation')
  endPage()
  leave({})
  expect(sessionStorage).toHaveLength(0)
})
