import { computed, shallowReactive, watch, type ComputedRef } from 'vue'
import { onUserDataReset } from '@/core/userDataReset'
import { fieldsOf, text } from '@/data/wireFields'
import { fetchParticipants } from '@/messages/repository/conversations'

export interface GroupMember {
  id: string
  name: string
  role: 'owner' | 'admin' | 'member'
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

async function load(groupId: number): Promise<void> {
  const request = Symbol()
  requests.set(groupId, request)
  try {
    const answer = await fetchParticipants(groupId)
    if (requests.get(groupId) === request) membersByGroup.set(groupId, answer.flatMap(memberFromWire))
  } catch {
    // those known from before stay
  }
}

/** The members of a group; nothing until they are known, or while there is no group. */
export function useGroupMembers(groupId: () => number | null): ComputedRef<GroupMember[] | null> {
  watch(groupId, (id) => id !== null && void load(id), { immediate: true })
  return computed(() => membersByGroup.get(groupId() ?? 0) ?? null)
}

onUserDataReset(() => {
  membersByGroup.clear()
  requests.clear()
})
