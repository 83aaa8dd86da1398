// All that is known of communities: from the cache at once, then from their service.
import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, shallowRef } from 'vue'
import { createLoader } from '@/core/async'
import { messageOf } from '@/core/errors'
import { readLocalJson, writeLocal } from '@/core/localStore'
import { isNetworkOnline } from '@/core/platform/network'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { isGone, isOutage } from '@/data/chatTransport'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import { fieldsOf } from '@/data/wireFields'
import { buildChannelSections } from './channelSections'
import * as api from './communityApi'
import {
  readCachedChannels,
  readCachedCommunities,
  writeCachedChannels,
  writeCachedCommunities,
} from './communityCache'
import type {
  Community,
  CommunityChannel,
  CommunityChannelDraft,
  CommunityMember,
  CommunityRole,
  CommunitySection,
} from './records'

/**
 * Holds a plain object of channel id to name; entries that are no text or empty are dropped on
 * reading.
 */
const namesKey = 'parlivo-community-channel-names-v1'

/** The chat list names a channel before any channel has been loaded. */
const readStoredChannelNames = (): [string, string][] =>
  Object.entries(fieldsOf(readLocalJson(namesKey)) ?? {}).flatMap(([id, name]) =>
    typeof name === 'string' && name ? [[id, name]] : [],
  )

/**
 * The loads check isCurrent after each wait and the other calls check holdSession, so that a late
 * answer overwrites neither a newer state nor another user's. A change made here first outdates
 * the load it could collide with.
 */
export const useCommunitiesStore = defineStore('communities', () => {
  // Shallow: only a new array is noticed, so changes replace the list and the changed record
  // instead of writing into them.
  const communities = shallowRef<Community[]>([])
  const isLoading = ref(false)
  const loaded = ref(false)
  const error = ref<string | null>(null)
  /** Their service gives no answer, or none that says anything. */
  const isIll = ref(false)
  const loadingChannelsFor = ref<string | null>(null)
  const loadingMembersFor = ref<string | null>(null)

  // An entry means that the channels are known, even if its array is empty; no entry means that
  // they were never shown. The arrays inside are not tracked and have to be replaced.
  const sections = shallowReactive(new Map<string, CommunitySection[]>())
  const channels = shallowReactive(new Map<string, CommunityChannel>())
  // Besides marking an error for the view, this and membersFailed are the lists of what
  // lookAgain() asks for again.
  const channelsFailed = shallowReactive(new Set<string>())
  const members = shallowReactive(new Map<string, CommunityMember[]>())
  const membersFailed = shallowReactive(new Set<string>())
  const roles = shallowReactive(new Map<string, CommunityRole[]>())
  const channelNames = shallowReactive(new Map(readStoredChannelNames()))

  const known = computed(() => new Map(communities.value.map((community) => [community.id, community])))
  const byId = (id: string): Community | null => known.value.get(id) ?? null

  // The cache write is not awaited, so the view changes at once and a reader of the cache may
  // still find the older list.
  function keep(next: Community[]): void {
    communities.value = next
    void writeCachedCommunities(next)
  }

  function noteOutage(failure: unknown): void {
    // Other failures, such as a refusal, would not get better by asking again.
    if (!isOutage(failure)) return
    isIll.value = true
    tryAgainWhileConnected(lookAgain)
  }
  /** The list alone is asked for until the service answers, then the rest. */
  async function lookAgain(): Promise<void> {
    // isIll is cleared only by a list that really came. If this load fails or finds no network,
    // the flag stays set and the rest is not asked for.
    await communityList.load()
    if (isIll.value) return
    for (const id of channelsFailed) void channelLists.load(id)
    for (const id of membersFailed) void memberLists.load(id)
  }
  const communityList = createLoader(async (isCurrent) => {
    isLoading.value = true
    error.value = null
    try {
      const cached = await readCachedCommunities()
      if (!isCurrent()) return
      // The cache fills an empty list only; it must not replace a newer one when the load is
      // forced later.
      if (cached.length && !communities.value.length) {
        communities.value = cached
        loaded.value = true
      }
      // Being offline is no error. With nothing cached, `loaded` stays false, so the next load()
      // asks again.
      if (!(await isNetworkOnline())) return
      const listed = await api.fetchCommunities()
      if (!isCurrent()) return
      keep(listed)
      loaded.value = true
      isIll.value = false
    } catch (failure) {
      // Noted even for an outdated load, since it tells of the service and not of this one
      // request.
      noteOutage(failure)
      // As long as there is a list to show, a failed refresh stays silent.
      if (isCurrent() && !communities.value.length) error.value = messageOf(failure, 'load_failed')
    } finally {
      // An outdated load must leave the flag alone, because a newer one may still be running.
      if (isCurrent()) isLoading.value = false
    }
  })
  function changeList(next: Community[]): void {
    // Otherwise a list asked for before this change could arrive after it and undo it.
    communityList.outdate()
    keep(next)
  }

  /** The community, asked for when it is not known yet; nothing when it can't be had. */
  async function ensureCommunity(id: string): Promise<Community | null> {
    const held = byId(id)
    if (held) return held
    // The user may change while the request runs; the answer is then dropped instead of joining
    // the next user's list.
    const holds = holdSession()
    const fetched = await api.fetchCommunity(id).catch(() => null)
    if (!fetched || !holds()) return null
    // The list may have brought it meanwhile.
    if (!byId(id)) communities.value = [...communities.value, fetched]
    // Read back from the list, so that the caller gets the object everybody else holds, also when
    // the list brought its own record first.
    return byId(id)
  }

  function show(communityId: string, lists: api.CommunityChannels): void {
    // Only new or changed names count, so an ordinary reload writes nothing to local storage. A
    // channel that comes without a name keeps the one known before.
    const news = lists.channels.filter(({ id, name }) => name && channelNames.get(id) !== name)
    for (const { id, name } of news) channelNames.set(id, name)
    if (news.length) writeLocal(namesKey, JSON.stringify(Object.fromEntries(channelNames)))
    // Entries are added or replaced; a channel that the new lists lack stays findable by its id,
    // though it is in no section.
    for (const channel of lists.channels) channels.set(channel.id, channel)
    sections.set(communityId, buildChannelSections(lists))
  }

  function showAndKeep(communityId: string, lists: api.CommunityChannels): void {
    show(communityId, lists)
    void writeCachedChannels(communityId, lists)
  }

  const channelLists = createLoader(async (isCurrent, communityId: string) => {
    loadingChannelsFor.value = communityId
    try {
      // Once something is shown, the cache has nothing newer to offer and is not read again.
      if (!sections.has(communityId)) {
        const cached = await readCachedChannels(communityId)
        if (!isCurrent()) return
        if (cached) show(communityId, cached)
      }
      // Offline, the cached channels stay and nothing is marked as failed.
      if (!(await isNetworkOnline())) return
      const lists = await api.fetchCommunityChannels(communityId)
      if (!isCurrent()) return
      showAndKeep(communityId, lists)
      channelsFailed.delete(communityId)
    } catch (failure) {
      noteOutage(failure)
      if (!isCurrent()) return
      channelsFailed.add(communityId)
      // Whoever is no longer in it sees nothing of it either.
      if (isGone(failure)) showAndKeep(communityId, { channels: [], categories: [] })
      // After the step above for those who are out there is an entry, though an empty one, so this
      // error is only for channels that could not be shown at all.
      if (!sections.has(communityId)) error.value = messageOf(failure, 'channels_failed')
    } finally {
      // With "a" and then "b" loading, the flag holds "b" when "a" ends, and has to stay.
      if (isCurrent() && loadingChannelsFor.value === communityId) loadingChannelsFor.value = null
    }
  })

  /** So that a community opens with its channels, and the chat list can name them. Never fails. */
  async function prepareChannels(): Promise<void> {
    const holds = holdSession()
    // One after the other, over the list as it was at the start; a list that replaces it meanwhile
    // is not followed.
    for (const { id } of communities.value) {
      if (sections.has(id)) continue
      const cached = await readCachedChannels(id)
      if (!holds()) return
      // Only a community without a cache costs a request here. For the others the cached channels
      // are shown, unless a load has brought some during the wait.
      if (!cached) await channelLists.load(id)
      else if (!sections.has(id)) show(id, cached)
    }
  }

  const memberLists = createLoader(async (isCurrent, communityId: string) => {
    loadingMembersFor.value = communityId
    try {
      // Members have no cache, so until this first succeeds their count is unknown.
      const listed = await api.fetchCommunityMembers(communityId)
      if (!isCurrent()) return
      members.set(communityId, listed)
      membersFailed.delete(communityId)
    } catch (failure) {
      noteOutage(failure)
      if (!isCurrent()) return
      membersFailed.add(communityId)
      // Without an entry memberCount gives null, not the number from before the viewer was out.
      if (isGone(failure)) members.delete(communityId)
    } finally {
      if (isCurrent() && loadingMembersFor.value === communityId) loadingMembersFor.value = null
    }
  })

  const roleLists = createLoader(async (isCurrent, communityId: string) => {
    // A failure leaves the roles held before and is reported nowhere.
    const listed = await api.fetchCommunityRoles(communityId).catch(() => null)
    if (listed && isCurrent()) roles.set(communityId, listed)
  })

  const changeMembers = (communityId: string, change: (list: CommunityMember[]) => CommunityMember[]) => {
    // Done even if no list is held: a load under way may carry the members as they were before the
    // change.
    memberLists.outdate(communityId)
    const held = members.get(communityId)
    // An unknown list stays unknown; one made up from a single change would pass for complete.
    if (held) members.set(communityId, change(held))
  }

  const forget = (communityId: string): void =>
    changeList(communities.value.filter(({ id }) => id !== communityId))

  // Each of these fails as its request does, and changes nothing then.

  async function createChannel(communityId: string, draft: CommunityChannelDraft): Promise<CommunityChannel> {
    // Taken before the request, so that a channel of the same name which was there earlier is not
    // mistaken for the new one.
    const known = new Set(channels.keys())
    try {
      const channel = await api.createCommunityChannel(communityId, draft)
      // The sections come from the service's lists, so the new channel has its place in them
      // before the caller goes on.
      await channelLists.load(communityId)
      return channel
    } catch (error) {
      // Perhaps only the answer was lost, and another try would make a second channel.
      await channelLists.load(communityId)
      const isIt = ({ id, community_id, type, name }: CommunityChannel) =>
        !known.has(id) && community_id === communityId && type === draft.type && name === draft.name
      // With "old" known and "new" not, both named "Comets", this finds "new". If the reload
      // failed too, there is nothing new to find and the first error is thrown.
      const made = [...channels.values()].find(isIt)
      if (!made) throw error
      return made
    }
  }

  async function deleteChannel(communityId: string, channelId: string): Promise<void> {
    await api.deleteCommunityChannel(communityId, channelId)
    // Read before the record goes, as only the record names the channel of its comments; "news"
    // takes "talk" along.
    const discussionId = channels.get(channelId)?.discussion_channel_id
    channels.delete(channelId)
    if (discussionId) channels.delete(discussionId)
    // A load that began before the deletion could still list the channel, so it is outdated before
    // the lists are asked for anew.
    channelLists.outdate(communityId)
    await channelLists.load(communityId)
  }

  async function updateCommunity(communityId: string, patch: api.CommunityPatch): Promise<void> {
    const holds = holdSession()
    await api.putCommunity(communityId, patch)
    // The picture has an address only in the service's own record.
    const { icon_url: _, ...texts } = patch
    // If the saved record can't be read, the texts just sent are taken, and the picture shown
    // stays the old one.
    const saved = await api.fetchCommunity(communityId).catch(() => texts)
    if (!saved || !holds()) return
    // Merged over the held record, so fields that the answer lacks keep their values.
    changeList(communities.value.map((one) => (one.id === communityId ? { ...one, ...saved } : one)))
  }

  async function setMemberRoles(communityId: string, userId: string, roleIds: string[]): Promise<void> {
    // Comes first: when it rejects, the line that changes the list is never reached.
    await api.putCommunityMemberRoles(communityId, userId, roleIds)
    const everyone = roles.get(communityId)?.find((role) => role.is_everyone)?.id
    // Where "all" is the common role, ['guide'] is held as ['all', 'guide']. Without loaded roles
    // the choice is held as it was sent.
    const role_ids = everyone && !roleIds.includes(everyone) ? [everyone, ...roleIds] : roleIds
    changeMember(communityId, userId, { role_ids })
  }

  // Only the one member gets a new object; an unknown user id changes nobody.
  const changeMember = (communityId: string, userId: string, changes: Partial<CommunityMember>): void =>
    changeMembers(communityId, (list) =>
      list.map((member) => (member.user_id === userId ? { ...member, ...changes } : member)),
    )

  async function kickMember(communityId: string, userId: string): Promise<void> {
    await api.kickCommunityMember(communityId, userId)
    changeMembers(communityId, (list) => list.filter((member) => member.user_id !== userId))
  }

  async function addMember(communityId: string, userId: string): Promise<void> {
    await api.addCommunityMember(communityId, userId)
    // The member's full record has to come from the service. It is not awaited, so the list may
    // lack them for a moment after this resolves.
    void memberLists.load(communityId)
  }

  async function joinByInviteCode(code: string): Promise<Community> {
    const holds = holdSession()
    const joined = await api.joinCommunityByInvite(code)
    // The joining has happened, so the caller still gets the community, but it is not put into
    // another user's list.
    if (!holds()) return joined
    // Shown at once, and not twice for somebody who was in it already; the load that follows
    // brings the service's own list.
    if (!byId(joined.id)) changeList([...communities.value, joined])
    void communityList.load()
    return joined
  }

  async function leave(communityId: string): Promise<void> {
    const holds = holdSession()
    try {
      await api.leaveCommunity(communityId)
    } catch (error) {
      // Whoever is out can't leave again: the answer to an earlier try may have been lost.
      await communityList.load()
      // Gone from the fresh list means that leaving has worked. If the list could not be had, the
      // community is still held and the error goes to the caller.
      if (byId(communityId)) throw error
    }
    if (holds()) forget(communityId)
  }

  onUserDataReset(() => {
    // Set directly, since keep() would also write to the cache.
    communities.value = []
    for (const state of [isLoading, loaded, isIll]) state.value = false
    for (const state of [error, loadingChannelsFor, loadingMembersFor]) state.value = null
    for (const held of [sections, channels, members, roles, channelNames]) held.clear()
    for (const failed of [channelsFailed, membersFailed]) failed.clear()
  })

  return {
    communities,
    isLoading,
    loaded,
    error,
    isIll,
    hasCommunities: computed(() => communities.value.length > 0),
    loadingChannelsFor,
    loadingMembersFor,

    byId,
    // Empty for unknown channels as well as for none; areChannelsKnown tells the two apart.
    sections: (communityId: string): CommunitySection[] => sections.get(communityId) ?? [],
    /** There may be none, but it is known. */
    areChannelsKnown: (communityId: string): boolean => sections.has(communityId),
    channelById: (id: string | null | undefined): CommunityChannel | null => channels.get(id ?? '') ?? null,
    /** Where the comments of an announcement channel are written */
    discussionChannel: ({ discussion_channel_id }: CommunityChannel): CommunityChannel | null =>
      channels.get(discussion_channel_id ?? '') ?? null,
    /** Nothing until the members have been here */
    memberCount: (communityId: string): number | null => members.get(communityId)?.length ?? null,
    members: (communityId: string): CommunityMember[] => members.get(communityId) ?? [],
    channelsError: (communityId: string): boolean => channelsFailed.has(communityId),
    membersError: (communityId: string): boolean => membersFailed.has(communityId),
    roles: (communityId: string): CommunityRole[] => roles.get(communityId) ?? [],
    /** Known over restarts; empty when it never was. */
    channelName: (id: string | null | undefined): string => channelNames.get(id ?? '') ?? '',

    // The loads never fail.

    /** Once, unless `force` asks for it again. */
    load: async (force = false): Promise<void> => {
      // A list from the cache counts as loaded too, so after a start without a network only
      // `force`, or another path to the list such as lookAgain(), asks the service.
      if (force || !(isLoading.value || loaded.value)) await communityList.load()
    },
    ensureCommunity,
    loadChannels: channelLists.load,
    prepareChannels,
    /** `membersError` tells whether they could not be had. */
    loadMembers: memberLists.load,
    loadMemberCount: memberLists.load,
    loadRoles: roleLists.load,
    createChannel,
    deleteChannel,
    updateCommunity,
    setMemberRoles,
    kickMember,
    addMember,
    inviteLink: api.createCommunityInvite,
    joinByInviteCode,
    leave,
    /** For a community that the viewer is no longer in */
    forget,
    // Changes just the record held here and sends no request.
    setNickname: (communityId: string, userId: string, nickname: string): void =>
      changeMember(communityId, userId, { nickname }),
  }
})
