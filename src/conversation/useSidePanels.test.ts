/*
 * Follows one direct chat's peer through a refused profile, a changed name, a full profile and a
 * failed refresh. The fake service reads `profile` and `names` at each request, so reassigning
 * them changes later answers but not one already awaited. What was known must stay on show until
 * something newer arrives.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effectScope } from 'vue'
import { expect, it, vi } from 'vitest'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import { notifyContactsBookInvalidated } from '@/data/realtime/contacts'
import { openTestDatabase } from '@/data/sqlite/memory'
import { useConversationsStore } from '@/messages/conversationsStore'
import { useSidePanels } from './useSidePanels'

// A refusal and a server error have to end the same way: the person is still known by name and
// alias.
it.each([403, 500])(
  'knows whom a chat is with when their profile answers %i, and more later',
  async (status) => {
    await openTestDatabase()
    setActivePinia(createPinia())
    let profile: Reply = { status }
    let names = held<Reply>()
    fakeService(({ call }) => {
      if (call === 'POST /v1/users/profiles') return names.promise
      if (call.endsWith('/aliases'))
        return { status: 200, body: { aliases: [{ user_id: 'ben', alias: 'Benny' }] } }
      return call.endsWith('/ben/profile') ? profile : { status: 200, body: {} }
    })
    useConversationsStore().applyRemoteConversation({ id: 7, type: 'direct', peer_user_id: 'ben' })
    // The peer is known before the panel is set up, so the watch on it does not fire and the test
    // has to ask for the first refresh itself.
    const { peerProfile, refreshPeer } = effectScope().run(() => useSidePanels(7))!
    const refreshed = refreshPeer()
    await new Promise((resolve) => setTimeout(resolve)) // refused before their name is here
    names.give({ status: 200, body: { data: [{ id: 'ben', name: 'Ben' }] } })
    await refreshed
    const ben = { name: 'Ben', isFriend: false, localAlias: 'Benny' }
    expect(peerProfile.value).toMatchObject(ben)

    // A fresh promise keeps the second request for names open, which gives the test time to see
    // that the old name is not cleared meanwhile.
    names = held()
    void usePeerProfilesStore().invalidateUserIds() // somebody's place in the contact book has changed
    notifyContactsBookInvalidated()
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect(peerProfile.value).toMatchObject(ben) // until the new name is here
    names.give({ status: 200, body: { data: [{ id: 'ben', name: 'Benjamin', is_friend: true }] } })
    await vi.waitFor(() => expect(peerProfile.value).toMatchObject({ name: 'Benjamin', isFriend: true }))

    profile = { status: 200, body: { id: 'ben', phone: '+7999' } }
    notifyContactsBookInvalidated()
    await vi.waitFor(() => expect(peerProfile.value?.phone).toBe('+7999'))
    // `refreshPeer` catches a failure and leaves `loaded` as it was, so awaiting it does not throw
    // and the phone number remains.
    profile = null
    await refreshPeer()
    expect(peerProfile.value?.phone).toBe('+7999')
  },
)
