// How the panel of a community leads into its voice channels, and out of them again.
import { createPinia, setActivePinia } from 'pinia'
import { effectScope, nextTick, ref, type EffectScope } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import { Publication, state } from '@/calls/fakeRooms'
import { useCommunityVoiceStore } from '@/calls/voice/communityVoiceStore'
import { beginUserSession } from '@/core/session/generation'
import { useCommunitiesStore } from './communitiesStore'
import type { CommunityChannel } from './records'
import { useCommunityPanelVoice, type PanelVoice } from './useCommunityPanelVoice'

/**
 * Mock factories are lifted above the imports and run before ordinary constants exist, so the set
 * they share has to be hoisted too.
 */
const followed = vi.hoisted(() => new Set<string>())
// The store and this test get the same fake module, so the rooms that the store opens show up in
// `state`.
vi.mock('livekit-client', () => import('@/calls/fakeRooms'))
vi.mock('@/calls/callToken', () => ({
  fetchCallToken: async (token: string) => ({ token, url: 'ws://rooms' }),
}))
vi.mock('@/data/realtime/client', () => ({
  messengerRealtime: {
    subscribe: () => () => {},
    onConnectionOpen: () => {},
    onConnectionStateChange: () => {},
    // Following adds and unfollowing deletes, so the set holds what is followed at this moment.
    subscribeVoiceChannel: (id: string) => followed.add(id),
    unsubscribeVoiceChannel: (id: string) => followed.delete(id),
    sendVoiceStatus: () => {},
  },
}))

const channel = (community: string, id: string): CommunityChannel => ({
  id,
  community_id: community,
  type: 'voice',
  name: id,
  position: 0,
  category_id: null,
  created_at: '',
})
const [roof, hut, kitchen] = [channel('sky', 'roof'), channel('sky', 'hut'), channel('yard', 'kitchen')]

let voice: ReturnType<typeof useCommunityVoiceStore>
let panel: PanelVoice
let scope: EffectScope
const communityId = ref('sky')
const deleted = ref<string>()
/**
 * The scope stands in for the panel's component: stopping it is what unmounting would do.
 */
function openPanel() {
  scope = effectScope()
  panel = scope.run(() => useCommunityPanelVoice(communityId))!
}
beforeEach(() => {
  setActivePinia(createPinia())
  beginUserSession('me')
  // `state` belongs to the module and outlives a test, so rooms and tracks of the previous one are
  // removed.
  Object.assign(state, { tracks: [], rooms: [] })
  communityId.value = 'sky'
  deleted.value = undefined
  const store = useCommunitiesStore()
  // Reads `deleted` on each call, so that setting it makes a channel vanish from the panel
  // reactively. `channelById` below still finds that channel.
  vi.spyOn(store, 'sections').mockImplementation((id) => [
    {
      category: null,
      channels: [roof, hut, kitchen].filter((one) => one.community_id === id && one.id !== deleted.value),
    },
  ])
  vi.spyOn(store, 'channelById').mockImplementation(
    (id) => [roof, hut, kitchen].find((one) => one.id === id) ?? null,
  )
  voice = useCommunityVoiceStore()
  // Opened after the spies are set, because the panel follows the listed channels at once.
  openPanel()
  // Vitest runs a function returned from this hook after the test.
  return () => {
    scope.stop()
    void voice.disconnect()
  }
})

/**
 * Ben's screen appears only once the panel has connected, in the room opened last. On return the
 * user is in "roof" with that screen showing.
 */
const watchBen = async () => {
  panel.askToWatch(roof, 'ben')
  await panel.watchStream()
  await state.rooms.at(-1)!.shows('ben-screen', new Publication('screen_share'))
  expect([voice.activeChannelId, voice.remoteScreenShare?.userId]).toEqual(['roof', 'ben'])
  expect(state.tracks.some(({ isLive }) => isLive)).toBe(false) // whoever only looks is not heard
}

it('leaves after watching a screen only if the user had come for that', async () => {
  await watchBen()
  panel.closeStream()
  expect([voice.activeChannelId, voice.remoteScreenShare]).toEqual([null, null])

  // Now the user is in a voice channel of their own accord before watching. Closing the stream
  // therefore ends only the watching, and they stay in "roof", where it took them.
  await panel.join(hut)
  await watchBen()
  panel.closeStream()
  expect(voice.activeChannelId).toBe('roof')
})

it('ends the watching with the last screen and with the room, and stays in the room after a screen', async () => {
  await watchBen()
  // Without a publication the fake room takes Ben's screen away. The watching ends by itself, so
  // the `closeStream` that follows no longer leaves the room.
  await state.rooms[0]!.shows('ben-screen')
  await nextTick()
  expect([panel.streamWatching.value, voice.activeChannelId]).toEqual([false, 'roof'])
  panel.closeStream()
  expect(voice.activeChannelId).toBe('roof')

  await watchBen()
  void voice.disconnect()
  await nextTick()
  expect(panel.streamWatching.value).toBe(false)
})

it('opens the room for the bar of other pages once its own community is on screen', async () => {
  await panel.join(roof)
  communityId.value = 'yard'
  // The request comes while another community is on screen. It has to wait, not get lost, until
  // "sky" is shown again.
  voice.requestVoiceScreenOpen()
  await nextTick()
  expect(panel.sheetChannel.value).toBeNull()
  communityId.value = 'sky'
  await nextTick()
  expect([panel.sheetChannel.value, panel.isInside.value]).toEqual([roof, true])

  const bar = document.createElement('button')
  // Only an element inside the document can take the focus that closing the sheet hands back.
  document.body.append(bar)
  panel.barButton.value = bar
  panel.closeSheet()
  await nextTick()
  await nextTick()
  expect(document.activeElement).toBe(bar)
  bar.remove()
})

it('follows the channels on screen, and the one that the user is in', async () => {
  expect([...followed]).toEqual(['roof', 'hut'])
  await panel.join(hut)
  // "roof" is dropped with its community, "hut" stays because the user is in it, and "kitchen"
  // joins as a channel now on screen.
  communityId.value = 'yard'
  await nextTick()
  expect([...followed].sort()).toEqual(['hut', 'kitchen'])
  // Closing the panel gives up "kitchen" but not the channel the user is still in.
  scope.stop()
  expect([...followed]).toEqual(['hut'])
})

it('invites nobody into a channel that is deleted, nor to a screen that is no longer shown', async () => {
  panel.openSheet(hut)
  // Ben shares no screen here, so the request to watch him falls away while the sheet for "hut"
  // stays open.
  panel.askToWatch(roof, 'ben')
  await nextTick()
  expect([panel.sheetChannel.value, panel.watchRequest.value]).toEqual([hut, null])
  deleted.value = 'hut'
  await nextTick()
  expect(panel.sheetChannel.value).toBeNull()
})
