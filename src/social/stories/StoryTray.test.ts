/*
 * Mounts the tray of story circles against a faked service and compares what it renders with the
 * stories and albums that were served. `show` prepares the answers, mounts the tray and hands back
 * the log of requests, while `circles` reads the result from the page. The later tests hold
 * answers back to see what the tray does in between. The user is Anna throughout, which is why the
 * makers of stories and albums derive `is_mine` from that id.
 */
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { t } from '@/core/i18n'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { currentUser } from '@/core/session/useAuth'
import { currentToast, toast } from '@/core/ui/toast'
import type { Story, StoryAlbum } from './storiesApi'
import { useStoriesStore } from './storiesStore'
import type { TrayVariant } from './storyRings'
import StoryTray from './StoryTray.vue'
import './StoryViewer.vue' // opens at once

// No file gets an address here, so what the tray shows cannot depend on signing.
vi.mock('@/data/signedMedia', () => ({
  ensureSignedUrl: async () => false,
  isSigned: () => false,
  signedMimeType: () => null,
  signedUrl: () => null,
  knownAvatarUrl: () => null,
  resolveAvatarUrl: async () => null,
}))

const story = (by: string, isOver = false): Story => ({
  id: `story-${by}`,
  author: { id: by, name: by },
  media: { media_id: by, kind: 'image' },
  created_at: '2026-05-01T10:00:00Z',
  expires_at: isOver ? '2026-05-02T10:00:00Z' : '2999-01-01T00:00:00Z',
  viewers: [],
  is_mine: by === 'anna',
  archived: false,
})
const album = (by: string): StoryAlbum => ({
  id: `album-${by}`,
  title: `Album of ${by}`,
  visibility: 'public',
  story_count: 1,
  is_mine: by === 'anna',
  author: { id: by, name: by },
  created_at: '2026-05-01T10:00:00Z',
})

let unmount = () => {}
beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>'
  currentUser.value = { id: 'anna', name: 'Anna' }
})
afterEach(() => unmount())

function mount(props: Record<string, unknown>) {
  const app = createApp(StoryTray, props)
  app.use(createPinia()).mount('#app')
  unmount = () => app.unmount()
}

async function show(
  variant: TrayVariant,
  userId: string,
  active: Story[],
  albums: StoryAlbum[],
  albumReply: Reply | Promise<Reply> = null,
) {
  // The list of albums has to be told from a single album: `/albums` at the end is the list,
  // `/albums/` with an id behind it is one of them and gets `albumReply`.
  const asked = fakeService(({ call }) => {
    if (call.endsWith('/feed')) return { status: 200, body: { data: { active } } }
    if (call.endsWith('/albums')) return { status: 200, body: { data: albums } }
    return call.includes('/albums/') ? albumReply : null
  })
  mount({ variant, userId })
  await new Promise((resolve) => setTimeout(resolve, 20))
  return asked
}
/**
 * An album is known by its title; a circle without one is known by the label of its button.
 */
const circles = () =>
  [...document.querySelectorAll('.circles > li')].map(
    (item) =>
      item.querySelector('.title')?.textContent ?? item.querySelector('button')?.getAttribute('aria-label'),
  )

const add = t('stories.tray.addAria')
// The columns are variant, user, stories, albums and the circles expected. A tray of one's own
// stays empty when only others have something, yet offers adding as soon as there is an album or
// even a story that is over. The tray of another user never offers it.
it.each<[TrayVariant, string, Story[], StoryAlbum[], string[]]>([
  ['feed', '', [], [], [add]],
  [
    'feed',
    '',
    [story('ben'), story('anna')],
    [album('ben')],
    [add, 'ben', t('stories.tray.mine'), 'Album of ben'],
  ],
  ['own', '', [story('ben')], [album('ben')], []],
  ['own', '', [story('anna', true)], [], [add]],
  ['own', '', [], [album('anna'), album('ben')], [add, 'Album of anna']],
  ['user', 'ben', [story('anna'), story('ben')], [album('anna')], ['ben']],
  ['user', 'ben', [story('anna'), story('ben', true)], [album('anna')], []],
])('shows for "%s" %s what there is', async (variant, userId, stories, albums, shown) => {
  await show(variant, userId, stories, albums)
  expect(circles()).toEqual(shown)
})

it('stands with the first answer, though stories are asked for once more meanwhile', async () => {
  // The tray asks first and gets the empty feed; the refresh below takes the second answer, which
  // never comes.
  const answers = [{ status: 200, body: { data: { active: [] } } }, held<Reply>().promise]
  fakeService(({ call }) =>
    call.endsWith('/feed') ? answers.shift()! : { status: 200, body: { data: [album('anna')] } },
  )
  const onSettled = vi.fn()
  mount({ variant: 'own', onSettled })
  void useStoriesStore().refreshFeed()
  // No answers left means that both requests went out, so the circles are checked while the second
  // is still pending.
  await vi.waitFor(() => expect([answers.length, circles()]).toEqual([0, [add, 'Album of anna']]))
  expect(onSettled).toHaveBeenCalledOnce()
})

// The columns are the status of the answer, whether somebody clicks elsewhere meanwhile, whether
// the viewer opens, and the notice shown.
it.each<[string, number, boolean, boolean, string | null]>([
  ['opens an album that is tapped twice once', 200, false, true, null],
  ['opens no album over what somebody does by then', 200, true, false, null],
  ['says that an album does not open', 500, false, false, t('messenger.conversation.info.actionFailed')],
  ['says nothing of it to whoever does something else', 500, true, false, null],
])('%s', async (_, status, goesOn, isOpen, notice) => {
  const answer = held<Reply>()
  const asked = await show('user', 'ben', [], [album('ben')], answer.promise)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The toast is shared by the whole module, so the text of the case before has to go; `|| null`
  // below reads the empty text as no notice.
  toast('')
  const opener = document.querySelector<HTMLElement>('.opener')!
  opener.click()
  opener.click()
  if (goesOn) document.body.click()
  answer.give({ status, body: { data: { ...album('ben'), stories: [story('ben')] } } })
  await vi.waitFor(() => expect(opener.getAttribute('aria-busy')).toBe('false'))
  // The opener is no longer busy, but a viewer that should not open gets another 50 ms to appear
  // before the check.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(document.querySelector('[role=dialog]') !== null).toBe(isOpen)
  expect(currentToast.value?.text || null).toBe(notice)
  expect(asked.filter(({ call }) => call.endsWith('/albums/album-ben'))).toHaveLength(1)
})
