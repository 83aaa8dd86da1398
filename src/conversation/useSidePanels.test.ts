import { createPinia, setActivePinia } from 'pinia'
import { effectScope } from 'vue'
import { expect, it, vi } from 'vitest'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { notifyContactsBookInvalidated } from '@/data/realtime/contacts'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useSidePanels } from './useSidePanels'

it.each([403, 500])(
  'knows whom a chat is with when their profile answers %i, and more later',
  async (status) => {
    setActivePinia(createPinia())
    let profile: Reply = { status }
    const names = held<Reply>()
    fakeService(({ call }) => {
      if (call === 'POST /v1/users/profiles') return names.promise
      return call.endsWith('/ben/profile') ? profile : { status: 200, body: {} }
    })
    useConversationsStore().applyRemoteConversation({ id: 7, type: 'direct', peer_user_id: 'ben' })
    const { peerProfile, refreshPeer } = effectScope().run(() => useSidePanels(7))!
    void refreshPeer()
    await new Promise((resolve) => setTimeout(resolve)) // refused before their name is here
    names.give({ status: 200, body: { data: [{ id: 'ben', name: 'Ben', is_friend: true }] } })
    await vi.waitFor(() => expect(peerProfile.value).toMatchObject({ name: 'Ben', isFriend: true }))
    void usePeerProfilesStore().invalidateUserIds() // somebody's place in the contact book has changed
    expect(peerProfile.value).toMatchObject({ name: 'Ben', isFriend: true })

    profile = { status: 200, body: { id: 'ben', phone: '+7999' } }
    notifyContactsBookInvalidated()
    await vi.waitFor(() => expect(peerProfile.value?.phone).toBe('+7999'))
    profile = { status }
    await refreshPeer()
    expect(peerProfile.value?.phone).toBe('+7999')
  },
)
