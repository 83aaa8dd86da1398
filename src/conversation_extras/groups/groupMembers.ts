import { computed, shallowReactive, watch, type ComputedRef } from 'vue'
import { t } from '@/core/i18n'
import { onUserDataReset } from '@/core/userDataReset'
import { personName } from '@/data/chatName'
import type { Conversation } from '@/data/types'
import type { GroupRole } from '@/data/groupPermissions'
import { line, recordsOf, text, type Fields } from '@/data/wireFields'
import { fetchAdminPermissions, fetchParticipants } from '@/messages/repository/conversations'

export interface GroupMember {
  id: string
  name: string
  role: GroupRole
  isOnline: boolean
}

/** Outlives the panels: a group that is opened again shows its members at once. */
const membersByGroup = shallowReactive(new Map<number, GroupMember[]>())
const permissionsByGroup = shallowReactive(new Map<number, number>())

/** The newest request for each: the answers to earlier ones lose, and whoever waits for them waits for it. */
const requests = new Map<string, Promise<void>>()
function newestOf<T>(key: string, answer: Promise<T>, keep: (answer: T) => void): Promise<void> {
  const request: Promise<void> = answer.then((value) => {
    const newest = requests.get(key)
    return newest === request ? keep(value) : newest
  })
  requests.set(key, request)
  return request
}

function memberFromWire(wire: Fields): GroupMember | null {
  const id = text(wire.id)
  const role = wire.role === 'owner' || wire.role === 'admin' ? wire.role : 'member'
  return id ? { id, name: line(wire.name), role, isOnline: wire.is_online === true } : null
}

/** Fails as the request does; those known from before stay. */
export const loadGroupMembers = (groupId: number): Promise<void> =>
  newestOf(`members ${groupId}`, fetchParticipants(groupId), (answer) =>
    membersByGroup.set(groupId, recordsOf(answer, memberFromWire)),
  )

/** Nothing until they are known. */
export const groupMembers = (groupId: number): GroupMember[] | null => membersByGroup.get(groupId) ?? null

/** What the admins of a group may do, from an answer of the service. */
export const keepAdminPermissions = (groupId: number, answer: Promise<number>): Promise<void> =>
  newestOf(`permissions ${groupId}`, answer, (permissions) => permissionsByGroup.set(groupId, permissions))

export const loadAdminPermissions = (groupId: number): Promise<void> =>
  keepAdminPermissions(groupId, fetchAdminPermissions(groupId))

/** Nothing until they are known. */
export const adminPermissions = (groupId: number): number | null => permissionsByGroup.get(groupId) ?? null

/** The members of a group; nothing until they are known, or while there is no group. */
export function useGroupMembers(group: () => Conversation | null): ComputedRef<GroupMember[] | null> {
  // Who came, left or got another role is told in the chat.
  const newestEvent = () => {
    const { lastMessageType, lastMessageId } = group() ?? {}
    return lastMessageType === 'system' ? lastMessageId : null
  }
  watch(
    [() => group()?.id, newestEvent],
    ([id, event], [before]) => {
      if (id && (id !== before || event)) loadGroupMembers(id).catch(() => {})
    },
    { immediate: true },
  )
  return computed(() => groupMembers(group()?.id ?? 0))
}

export const memberName = ({ id, name }: GroupMember): string =>
  personName(id, name) || t('messenger.conversation.mentionAnonymous')

onUserDataReset(() => {
  membersByGroup.clear()
  permissionsByGroup.clear()
  requests.clear()
})
