/*
 * Follows picked files through the composer's list, with object URLs replaced by numbered
 * addresses, so that each one made can be matched with one given back. Posters are finished by
 * hand, which lets a test remove a video while its poster is still being made. The list is kept
 * outside the composable and must be reset between tests.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { resetUserData } from '@/core/userDataReset'
import { extractVideoPoster, type VideoPoster } from '@/messages/videoPoster'
import { useComposerAttachments } from './useComposerAttachments'

// `spy` keeps the real module but wraps its functions, so a test can replace `extractVideoPoster`
// alone.
vi.mock('@/messages/videoPoster', { spy: true })

/** Addresses that were made, and each that was given back */
let made = 0
let released: string[] = []
const newAddress = () => `blob:${++made}`

beforeEach(async () => {
  // The tests share the place 'a'. The reset comes before the records are emptied, so what it
  // gives back is not counted in the next test.
  await resetUserData()
  made = 0
  released = []
  vi.spyOn(URL, 'createObjectURL').mockImplementation(newAddress)
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation((address) => void released.push(address))
})

const video = (name: string) => new File(['film'], name, { type: 'video/mp4' })

it('gives each video its own poster, also when another one is taken away meanwhile', async () => {
  const posters = new Map<string, (poster: VideoPoster) => void>()
  vi.mocked(extractVideoPoster).mockImplementation(
    ({ name }) => new Promise((resolve) => posters.set(name, resolve)),
  )
  const finish = (name: string) =>
    posters.get(name)!({
      url: newAddress(),
      videoSrcUrl: newAddress(),
      isVideoSrc: false,
      width: 16,
      height: 9,
    })
  const { pendingFiles, addFiles, removePendingFile, clearPendingFiles } = useComposerAttachments(
    'a',
    vi.fn(),
  )
  const [first, second] = [video('first.mp4'), video('second.mp4')]

  // Takes blob:1 and blob:2 for the films and asks for both posters at once, so `posters` already
  // holds both names.
  addFiles([first, second])
  removePendingFile(first)
  // Makes blob:3 and blob:4 for a video that is gone; the next line makes blob:5 and blob:6, of
  // which blob:5 is the poster shown.
  finish('first.mp4')
  finish('second.mp4')
  await vi.waitFor(() => expect(pendingFiles.value[0]?.previewLoading).toBe(false))

  expect(pendingFiles.value).toHaveLength(1)
  expect(pendingFiles.value[0]).toMatchObject({ file: second, previewUrl: 'blob:5', width: 16, height: 9 })
  clearPendingFiles()
  // Each address exactly once: one missing would be a leak, one too many a double release.
  expect(released.sort()).toEqual(['blob:1', 'blob:2', 'blob:3', 'blob:4', 'blob:5', 'blob:6'])
})

it('refuses a file of more than 250 MB and takes the others', () => {
  // Overrides the size of an empty file, so that no 250 MB need be allocated. The limit is 250 ×
  // 1024 × 1024 = 262,144,000 bytes, and a file of just that size is still taken.
  const sized = (size: number) => Object.defineProperty(new File([], `${size}`), 'size', { value: size })
  const refuse = vi.fn()
  const { pendingFiles, addFiles } = useComposerAttachments('a', refuse)
  addFiles([262_144_001, 262_144_000, 1].map(sized))
  expect(pendingFiles.value.map(({ file }) => file.size)).toEqual([262_144_000, 1])
  expect(refuse.mock.calls.map(([file]) => file.size)).toEqual([262_144_001])
})
