/*
 * Runs the publishing of a new post with its real draft and attachments, while the upload and the
 * submit callback are stubs that can be made to fail. Whatever submit accepts lands in
 * `published`, and failures show in `onFailed`. The drafts hang on one wall key, so a composer
 * opened again within a test finds what a failed attempt gave back. Stubs and user data therefore
 * have to be reset before a test starts.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { beginUserSession, endUserSession } from '@/core/session/generation'
import { resetUserData } from '@/core/userDataReset'
import { uploadMediaFile } from '@/data/mediaApi'
import { useComposerAttachments } from '@/messages/attachments/useComposerAttachments'
import { keepUnsentBeyondPage } from '@/messages/store/leavingPage'
import { draftFor, type SubmittedPost } from './postDrafts'
import { usePostPublishing } from './usePostPublishing'

// Only the upload is replaced; the rest of the module stays real.
vi.mock(import('@/data/mediaApi'), async (original) => ({ ...(await original()), uploadMediaFile: vi.fn() }))

const wall = 'group:7'
const published: SubmittedPost[] = []
const submit = vi.fn<(post: SubmittedPost) => Promise<void>>()
const onFailed = vi.fn()

/** As somebody sees it who opens the wall: what was written before is there. */
function openComposer() {
  const draft = draftFor(wall)
  const files = useComposerAttachments(wall, vi.fn())
  // With `isEdit` false the draft is emptied as soon as the post is handed to `submit`, which lets
  // the stubs below write into it as somebody typing on would.
  const publish = usePostPublishing(draft, files, { isEdit: false, submit, onSubmitted: vi.fn(), onFailed })
  return { draft, files, publish }
}

/**
 * The file's name serves as its media id, so expectations can tell which file went where and in
 * what order.
 */
const upload: typeof uploadMediaFile = async (file) => ({
  media_id: (file as File).name,
  media_type: 'image',
  mime_type: 'image/png',
  file_size: 1,
})

beforeEach(async () => {
  await resetUserData()
  beginUserSession('anna')
  // Emptied in place, since the stub below pushes into this same array.
  published.length = 0
  submit.mockReset().mockImplementation(async (post) => void published.push(post))
  onFailed.mockReset()
  vi.mocked(uploadMediaFile).mockReset()
  vi.mocked(uploadMediaFile).mockImplementation(upload)
})

const pictures = () => ['cat', 'lake'].map((name) => new File([name], name, { type: 'image/png' }))

it('publishes nothing while a file is missing, and sends only that one again', async () => {
  const { draft, files, publish } = openComposer()
  draft.text = 'Look'
  files.addFiles(pictures())
  // Files go up one after another, so the first answer is for cat and the failure for lake. Later
  // calls fall back to `upload`.
  vi.mocked(uploadMediaFile).mockImplementationOnce(upload).mockRejectedValueOnce(new Error('no network'))
  await publish()
  expect(submit).not.toHaveBeenCalled()
  expect(onFailed).toHaveBeenCalledOnce()
  expect(draft).toMatchObject({ text: 'Look', isPublishing: false })
  expect(files.pendingFiles.value).toHaveLength(2)

  // Forgets the earlier calls but keeps the implementation. Cat is then found by its File object
  // among those uploaded, which leaves lake as the only call.
  vi.mocked(uploadMediaFile).mockClear()
  await publish()
  expect(vi.mocked(uploadMediaFile).mock.calls.map(([file]) => (file as File).name)).toEqual(['lake'])
  await publish() // there is nothing left to publish
  expect(published.map(({ text, media }) => [text, media.map((one) => one.media_id)])).toEqual([
    ['Look', ['cat', 'lake']],
  ])
})

it('has the browser ask before its files go with the page', async () => {
  keepUnsentBeyondPage()
  const canLeave = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const { files, publish } = openComposer()
  files.addFiles([new File(['…'], 'map.pdf', { type: 'application/pdf' })])
  // Not awaited on purpose: the files are still being prepared when the page is asked.
  // `dispatchEvent` answers false once a listener has prevented the default.
  const publishing = publish()
  expect(canLeave()).toBe(false)
  await publishing
  expect(canLeave()).toBe(true)
})

it('brings back what was refused, before what was written meanwhile', async () => {
  const { draft, files, publish } = openComposer()
  Object.assign(draft, { text: 'First', hasPoll: true })
  Object.assign(draft.poll, { question: 'Tea?', options: ['Yes', 'No'].map((text, key) => ({ key, text })) })
  files.addFiles(pictures().slice(0, 1))
  submit.mockImplementationOnce(async () => {
    expect(draft).toMatchObject({ text: '', hasPoll: false })
    draft.text = 'Second'
    throw new Error('refused')
  })
  await publish()
  expect(onFailed).toHaveBeenCalledOnce()

  const again = openComposer() // the page was left
  expect(again.draft).toMatchObject({ text: 'First\nSecond', media: [{ media_id: 'cat' }], hasPoll: true })
  await again.publish()
  expect(published).toMatchObject([
    { text: 'First\nSecond', poll: { question: 'Tea?', options: ['Yes', 'No'] } },
  ])
})

// The narrower audience wins, whichever of the two was chosen first.
it.each([
  ['everyone', 'nobody', 'nobody'],
  ['nobody', 'everyone', 'nobody'],
  ['friends', 'everyone', 'friends'],
] as const)('what was for %s and is now for %s comes back for %s', async (first, second, both) => {
  // The empty text stands for somebody who changed only the audience meanwhile.
  for (const text of ['Second', '']) {
    const { draft, publish } = openComposer()
    Object.assign(draft, { text: 'First', visibility: first })
    submit.mockImplementationOnce(async () => {
      Object.assign(draft, { text, visibility: second })
      throw new Error('refused')
    })
    await publish()
    expect(draft.visibility).toBe(both)
  }
})

// A post holds one poll, so the newer keeps its place and the older becomes lines of text:
// question first, then its options.
it('a poll that comes back to another one stays as text', async () => {
  const { draft, publish } = openComposer()
  const ask = (question: string) => {
    draft.hasPoll = true
    Object.assign(draft.poll, { question, options: ['Yes', 'No'].map((text, key) => ({ key, text })) })
  }
  ask('Tea?')
  submit.mockImplementationOnce(async () => {
    ask('Pie?')
    throw new Error('refused')
  })
  await publish()
  expect(draft).toMatchObject({ text: 'Tea?\nYes\nNo', hasPoll: true, poll: { question: 'Pie?' } })
})

it('sends a post as the same one until it says something else', async () => {
  const { draft, publish } = openComposer()
  const ids: string[] = []
  submit.mockImplementation(async ({ client_id }) => {
    ids.push(client_id)
    throw new Error('the answer was lost')
  })
  draft.text = 'Once'
  await publish()
  // The audience does not count when posts are compared, so the id stays.
  draft.visibility = 'nobody'
  await publish()
  submit.mockImplementationOnce(async ({ client_id }) => {
    ids.push(client_id)
    // Comes back as "Once" with this on the line below. That still starts with the refused text,
    // so the fourth try keeps the id, while "Twice" does not and gets a new one.
    draft.text = 'The next one'
    throw new Error('the answer was lost')
  })
  await publish()
  await publish()
  draft.text = 'Twice'
  await publish()
  // Each id becomes the position where it first occurred: four tries share the one at 0, and the
  // fifth is first seen at 4.
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 0, 0, 4])
})

it('leaves the next user nothing of it', async () => {
  const { draft, publish } = openComposer()
  draft.text = 'Secret'
  // The session ends while the post is on its way, so the failure belongs to nobody who is still
  // there: no message, and no text returned to the draft.
  submit.mockImplementationOnce(async () => {
    endUserSession()
    await resetUserData()
    throw new Error('signed out')
  })
  await publish()
  expect(openComposer().draft.text).toBe('')
  expect(onFailed).not.toHaveBeenCalled()
})

it('does not take spaces, nor a poll with one answer, for a post', async () => {
  const { draft, publish } = openComposer()
  Object.assign(draft, { text: '  ', hasPoll: true })
  draft.poll.options[0]!.text = 'Only'
  await publish()
  expect(submit).not.toHaveBeenCalled()
  expect(onFailed).toHaveBeenCalledOnce()
})
