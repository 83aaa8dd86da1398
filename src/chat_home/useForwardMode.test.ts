/*
 * Checks how messages picked in one conversation reach the chats chosen in the list: through the
 * composer of a single person, by direct forwarding, or as posts on the wall of a group. Stores
 * come from a fresh pinia before each test, while forwardMessages and, for walls, createPost are
 * replaced so that calls can be inspected and made to fail. Messages are queued in the composer
 * first, then useForwardMode runs and its watcher reads that queue. Selection and sending follow
 * in that order, and the queue is looked at afterwards.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { fakeService } from '@/core/session/fakeService'
import { useComposerStore } from '@/conversation/composer/composerStore'
import { resetUserData } from '@/core/userDataReset'
import { sampleAttachment, sampleMessage } from '@/data/sampleRecords'
import { useConversationsStore } from '@/messages/conversationsStore'
import { forwardMessages } from '@/messages/repository/messages'
import { receive } from '@/messages/store/state'
import type { Post } from '@/social/posts/postsApi'
import { usePostsStore } from '@/social/posts/postsStore'
import { useForwardMode } from './useForwardMode'
import { publishOnWall } from './wallPosts'

vi.mock('@/messages/repository/messages', async (original) => ({
  ...(await original<object>()),
  forwardMessages: vi.fn(async () => {}),
}))

const [anna, ben, group, blocked] = [1, 2, 3, 4]
/**
 * Holds the watchers that useForwardMode creates outside a component. It is not stopped between
 * tests or calls, so earlier instances go on listening to their own composer.
 */
const scope = effectScope()

function start(...messageIds: number[]) {
  const composer = useComposerStore()
  // The queue is set before useForwardMode runs, so its immediate watcher finds the messages at
  // once and no tick is needed before choosing.
  composer.setForwardMessages(9, messageIds)
  return { composer, ...scope.run(() => useForwardMode())! }
}
/**
 * The chat ids that forwardMessages was called with, in the order of the calls, failed ones
 * included.
 */
const targets = () => vi.mocked(forwardMessages).mock.calls.map(([target]) => target)

beforeEach(() => {
  // Forgets the recorded calls but keeps the resolving implementation given in vi.mock.
  vi.clearAllMocks()
  setActivePinia(createPinia())
  const conversations = useConversationsStore()
  for (const id of [anna, ben]) conversations.applyRemoteConversation({ id, type: 'direct' })
  conversations.applyRemoteConversation({ id: group, type: 'group' })
  conversations.applyRemoteConversation({ id: blocked, type: 'direct', i_blocked: true })
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return resetUserData
})

it('leaves the messages to the composer of the one person chosen', async () => {
  const { composer, toggleSelect, sendForward, forwardMode } = start(5, 6)
  expect(forwardMode.value).toBe(true)
  // The second toggle of ben takes him out again, which leaves anna as the only one chosen.
  for (const id of [ben, anna, ben]) toggleSelect(id)
  // Nothing is forwarded yet: the queue only gets anna as its targetId, and that alone ends
  // forwardMode.
  expect([await sendForward(), targets(), forwardMode.value]).toEqual([anna, [], false])
  expect(composer.forwardQueue).toEqual({ sourceConvId: 9, messageIds: [5, 6], targetId: anna })

  // A new queue has no targetId, so choosing starts over although the previous one was never
  // cleared here.
  composer.setForwardMessages(anna, [7])
  expect(forwardMode.value).toBe(true)
})

it('publishes on the wall of a group, once, what a post can hold, and says what it can not', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const attachments = [
    sampleAttachment({ mediaId: 'lake' }),
    sampleAttachment({ mediaId: 'map', type: 'file' }),
  ]
  // 6 is the one that no post can hold. 10 and 11 test the name given to an author: a nickname is
  // used, never the senderName "My rival", and vera, who has no nickname, becomes "a user".
  receive(9, [
    sampleMessage({ id: 5, conversationId: 9, content: 'Look' }),
    sampleMessage({ id: 6, conversationId: 9, type: 'voice', content: '' }),
    sampleMessage({ id: 7, conversationId: 9, type: 'image', content: 'Here', attachments }),
    sampleMessage({ id: 10, conversationId: 9, content: 'Ours!', senderId: 'ben', senderName: 'My rival' }),
    sampleMessage({ id: 11, conversationId: 9, content: 'No', forwardedFromId: 'vera' }),
    ...['pie', 'secret', 'repeated secret'].map((postId, index) =>
      sampleMessage({
        id: 12 + index,
        conversationId: 9,
        type: 'post_share',
        content: '',
        postShare: { postId },
      }),
    ),
  ])
  const people = [
    { id: 'anna', nickname: 'anna' },
    { id: 'ben', first_name: 'Ben', nickname: 'ben_c' },
    { id: 'vera', first_name: 'Vera' },
  ]
  fakeService(() => ({ status: 200, body: { data: people } }))
  const posts = usePostsStore()
  // The first attempt fails after the post may already have arrived, so the second must be
  // recognisable as the same post.
  const publish = vi.spyOn(posts, 'createPost').mockRejectedValueOnce(new Error('the answer was lost'))
  publish.mockResolvedValue({} as Post)
  vi.spyOn(posts, 'ensurePost').mockResolvedValue(true)
  const post = (id: string, visibility: string, repost_of?: Post) =>
    ({ id, text: id, media: [{ media_id: id }], visibility, repost_of }) as unknown as Post
  const secret = post('secret', 'friends')
  // The third post is open to everyone but repeats one for friends only, so its expected repost
  // points at "secret" and carries no words or media.
  const known = [post('pie', 'everyone'), secret, post('repeated secret', 'everyone', secret)]
  vi.spyOn(posts, 'postById').mockImplementation((id) => known.find((one) => one.id === id))

  // With nothing publishable picked, the group does not join the selection, yet leavesOut turns
  // true to tell why. For anna alone it stays false, as a person has no wall here.
  const alone = start(6)
  alone.toggleSelect(anna)
  expect(alone.leavesOut.value).toBe(false)
  alone.toggleSelect(group)
  expect([alone.selectedIds.value, alone.leavesOut.value]).toEqual([[anna], true])

  const { toggleSelect, sendForward, leavesOut } = start(5, 6, 7, 10, 11, 12, 13, 14)
  // The instance made for message 6 still lives in the scope, and its watcher hears of the new
  // queue only in the next flush. That has to be over before the group is chosen.
  await nextTick()
  toggleSelect(group)
  expect(leavesOut.value).toBe(true)
  // The first call answers null because of the lost post and keeps the choice, so the second can
  // run without choosing again.
  expect([await sendForward(), await sendForward()]).toEqual([null, group])
  // Five calls in all: the lost one, then the four posts of the second attempt. The first attempt
  // stopped at its failure.
  const [lost, ...published] = publish.mock.calls.map(([post]) => post)
  // The texts and files of 5, 7, 10 and 11 share one post, under the client_id of the lost one;
  // each shared post becomes a repost of its own.
  expect(published).toMatchObject([
    {
      owner_type: 'group',
      owner_id: String(group),
      text: [
        'Forwarded from @anna\nLook',
        'Here',
        'Forwarded from @ben_c\nOurs!',
        'Forwarded from a user\nNo',
      ].join('\n\n'),
      client_id: lost?.client_id,
      media: [
        { media_id: 'lake', kind: 'image' },
        { media_id: 'map', kind: 'file' },
      ],
    },
    { text: 'pie', media: [{ media_id: 'pie' }], repost_of: { id: 'pie' } },
    { text: '', media: [], repost_of: { id: 'secret' } },
    { text: '', media: [], repost_of: { id: 'secret' } },
  ])
  expect(targets()).toEqual([])
})

it.each([
  ['have just become for friends only', 200],
  ['may have, as nobody answers', 503],
])('publishes no words that %s', async (_, status) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const pie = { id: 'pie', author: { id: 'ben', nickname: 'ben' }, text: 'Pie' }
  // The first answer is for ensurePost, which puts the post into the store as open to everyone.
  // The second meets the request made while publishing, and either narrows the visibility or
  // fails.
  const replies = [
    { status: 200, body: { data: { ...pie, visibility: 'everyone' } } },
    { status, body: { data: { ...pie, visibility: 'friends' } } },
  ]
  fakeService(() => replies.shift()!)
  const posts = usePostsStore()
  await posts.ensurePost('pie')
  const publish = vi.spyOn(posts, 'createPost').mockResolvedValue({} as Post)
  await publishOnWall({ ownerType: 'group', ownerId: '7', canPost: true }, [{ repostOf: 'pie' }], 'id')
  // The stored copy still says "everyone", but the words are left out unless the newer answer
  // confirms it; the repost itself is published either way.
  expect(publish.mock.lastCall).toMatchObject([{ text: '', repost_of: { id: 'pie' } }])
})

it('keeps only those chosen whom the messages did not reach, and nobody who can not be written to', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // Fails just the first call, which is ben's, since chats are served in the order in which they
  // were chosen.
  vi.mocked(forwardMessages).mockImplementationOnce(async () => {
    throw new Error('offline')
  })
  const { composer, toggleSelect, sendForward, selectedIds, isSending, problem } = start(5)
  for (const id of [ben, anna, blocked]) toggleSelect(id)
  // Both calls start in the same tick. The second finds isSending already true and answers null,
  // so each chat gets one call and not two.
  const sending = [sendForward(), sendForward()]
  expect(isSending.value).toBe(true)
  await Promise.all(sending)
  expect([targets(), selectedIds.value, isSending.value, Boolean(problem.value)]).toEqual([
    [ben, anna],
    [ben],
    false,
    true,
  ])
  // The one that is left gets them now, too, and not through its composer.
  expect([await sendForward(), targets().slice(2), composer.forwardQueue]).toEqual([null, [ben], null])
})

it('forgets a chosen chat that was deleted meanwhile', async () => {
  const { toggleSelect, sendForward, selectedIds } = start(5)
  for (const id of [ben, anna]) toggleSelect(id)
  // Without ben a single person is left, so sending hands over to anna's composer and answers her
  // id.
  await useConversationsStore().removeLocalConversation(ben)
  expect(selectedIds.value).toEqual([anna])
  expect(await sendForward()).toBe(anna)
})

it('does not let go of messages picked after the forwarding of others was cancelled', async () => {
  const { composer, toggleSelect, sendForward, cancelForward, selectedIds, isSending } = start(5)
  for (const id of [ben, anna]) toggleSelect(id)
  // Left pending on purpose: everything up to the last await happens while this delivery is under
  // way.
  const sending = sendForward()
  cancelForward()
  composer.setForwardMessages(9, [6])
  // One microtask lets the watcher run, which resets the selection. Choosing ben before that would
  // be undone.
  await Promise.resolve()
  toggleSelect(ben)
  expect(isSending.value).toBe(false)
  await sending
  // Had the old delivery counted as successful after the reset, sendForward would have called
  // cancelForward at its end and thrown away message 6.
  expect([composer.forwardQueue?.messageIds, selectedIds.value]).toEqual([[6], [ben]])
})
