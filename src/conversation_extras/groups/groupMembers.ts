import { computed, shallowReactive, watch, type ComputedRef } from 'vue'
import { t } from '@/core/i18n'
import { onUserDataReset } from '@/core/userDataReset'
import type { Conversation } from '@/data/types'
import type { GroupRole } from '@/data/groupPermissions'
import { fieldsOf, text } from '@/data/wireFields'
import { fetchParticipants } from '@/messages/repository/conversations'

export interface GroupMember {
  id: string
  name: string
  role: GroupRole
  isOnline: boolean
}

/** Outlives the panels: a group that is opened again shows its members at once. */
const membersByGroup = shallowReactive(new Map<number, GroupMember[]>())
/** The newest request of each group: the answers to earlier ones lose. */
const requests = new Map<number, symbol>()

function memberFromWire(item: unknown): GroupMember[] {
  const wire = fieldsOf(item)
  const id = text(wire?.id)
  if (!wire || !id) return []
  const role = wire.role === 'owner' || wire.role === 'admin' ? wire.role : 'member'
  return [{ id, name: text(wire.name)?.trim() ?? '', role, isOnline: wire.is_online === true }]
}

/** Fails as the request does; those known from before stay. */
export async function loadGroupMembers(groupId: number): Promise<void> {
  const request = Symbol()
  requests.set(groupId, request)
  const answer = await fetchParticipants(groupId)
  if (requests.get(groupId) === request) membersByGroup.set(groupId, answer.flatMap(memberFromWire))
}

/** Nothing until they are known. */
export const groupMembers = (groupId: number): GroupMember[] | null => membersByGroup.get(groupId) ?? null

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

export const memberName = ({ name }: GroupMember): string =>
  name || t('messenger.conversation.mentionAnonymous')

onUserDataReset(() => {
  membersByGroup.clear()
  requests.clear()
})
