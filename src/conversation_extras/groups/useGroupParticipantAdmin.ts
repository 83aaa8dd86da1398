// The members of a group, and what the viewer may do about them.
import { computed, ref, shallowReactive, shallowRef, watch } from 'vue'
import { statusOf } from '@/core/errors'
import { t } from '@/core/i18n'
import { currentUser } from '@/core/session/useAuth'
import {
  defaultGroupAdminPermissions,
  GroupPermission,
  groupRoleCan,
  type GroupRole,
} from '@/data/groupPermissions'
import {
  addParticipants,
  removeParticipant,
  setParticipantRole,
  updateAdminPermissions,
} from '@/messages/repository/conversations'
import { onReconnect } from '@/runtime/onReconnect'
import { toast } from '../panelToast'
import {
  adminPermissions,
  groupMembers,
  keepAdminPermissions,
  loadAdminPermissions,
  loadGroupMembers,
  type GroupMember,
} from './groupMembers'

export type ParticipantAction = 'makeAdmin' | 'removeAdmin' | 'remove'

/** What somebody of this role may do to a member, with the rights that the admins of the group have. */
export function participantActions(
  viewer: { id: string; role: GroupRole },
  adminPermissions: number,
  { id, role }: Pick<GroupMember, 'id' | 'role'>,
): ParticipantAction[] {
  // Nobody acts on themselves or on the owner, whatever the rights; this has to come before the
  // checks below, which look at the viewer's role and not at whom it concerns.
  if (id === viewer.id || role === 'owner') return []
  const can = (permission: number) => groupRoleCan(viewer.role, adminPermissions, permission)
  const actions: ParticipantAction[] = []
  if (can(GroupPermission.ManageRoles)) actions.push(role === 'admin' ? 'removeAdmin' : 'makeAdmin')
  // An admin cannot be taken out directly, not even by the owner: the owner gets ['removeAdmin']
  // for an admin, and 'remove' turns up once that admin is a member again.
  if (can(GroupPermission.KickMembers) && role === 'member') actions.push('remove')
  return actions
}

/** `place` names the screen in the log. */
export function useGroupParticipantAdmin(groupId: () => number | null, place: string) {
  // Empty both without a group and before the members are loaded; `isLoading` and `hasFailed` tell
  // more about the second case.
  const members = computed(() => groupMembers(groupId() ?? 0) ?? [])
  const isLoading = ref(false)
  const hasFailed = ref(false)
  /** Nothing until they are known */
  const permissions = computed(() => adminPermissions(groupId() ?? 0))
  // Actions have to be decided before the rights are known, so the defaults fill in here, while
  // `permissions` itself stays null and keeps editing closed.
  const assumed = () => permissions.value ?? defaultGroupAdminPermissions
  /** Waits for the answer whether to take them out */
  const removal = shallowRef<GroupMember | null>(null)
  /** Who has yet to be taken out */
  const removing = shallowReactive(new Set<string>())

  // The viewer's role comes from the loaded list. Until it is there, or when the viewer is not in
  // it, they count as a plain member, who is offered nothing.
  const viewer = computed(() => {
    const id = currentUser.value?.id ?? ''
    return { id, role: members.value.find((member) => member.id === id)?.role ?? 'member' }
  })

  // `confirmRemoval` uses the group of the moment it is called, so a question left over from
  // another group would take the member out of the wrong one.
  watch(groupId, () => (removal.value = null))

  const actionsFor = (member: GroupMember) => participantActions(viewer.value, assumed(), member)

  async function load(): Promise<void> {
    const id = groupId()
    if (id === null) return
    isLoading.value = true
    hasFailed.value = false
    try {
      // Both are asked for at once. If one fails, the answer of the other is still kept, but the
      // load counts as failed. The error ends here, so a change that reloads afterwards does not
      // fail because of the reload.
      await Promise.all([loadAdminPermissions(id), loadGroupMembers(id)])
    } catch (error) {
      console.error(`[${place}] load participants failed:`, error)
      hasFailed.value = true
    } finally {
      isLoading.value = false
    }
  }
  onReconnect(() => hasFailed.value && void load())

  /** What is refused is no longer this member's to do: nobody tells that the rights of admins have changed. */
  async function lookAfter(failure: unknown): Promise<void> {
    if (statusOf(failure) === 403) await load()
  }

  let latestChange: Promise<unknown> | undefined
  /** One change after the other. Answers whether it worked. */
  async function change(
    what: string,
    done: 'roleChanged' | 'participantRemoved' | 'participantsAdded' | 'permissionsSaved',
    request: (id: number) => Promise<void>,
  ): Promise<boolean> {
    // Taken when the change is asked for and not when its turn comes, so a waiting change stays
    // with its group if the viewer moves on.
    const id = groupId()
    if (id === null) return false
    const work = Promise.resolve(latestChange).then(() => request(id))
    // The queue keeps a promise that cannot reject: when the first change fails, the second still
    // runs. The failure itself reaches the caller through `work`.
    latestChange = work.catch(() => {})
    try {
      await work
      toast(t(`messenger.conversation.info.${done}`))
      return true
    } catch (error) {
      console.error(`[${place}] ${what} failed:`, error)
      toast(t('messenger.conversation.info.actionFailed'))
      await lookAfter(error)
      return false
    }
  }

  async function act(member: GroupMember, action: ParticipantAction): Promise<void> {
    if (action === 'remove') {
      removal.value = member
      return
    }
    await change('role change', 'roleChanged', async (id) => {
      await setParticipantRole(id, member.id, action === 'makeAdmin' ? 'admin' : 'member')
      await load()
    })
  }

  async function confirmRemoval(): Promise<void> {
    const member = removal.value
    // Guards against a second confirmation for the same member; another member can be confirmed
    // meanwhile and waits in the queue.
    if (!member || removing.has(member.id)) return
    removing.add(member.id)
    const isDone = await change('remove participant', 'participantRemoved', async (id) => {
      await removeParticipant(id, member.id)
      await load()
    })
    removing.delete(member.id)
    // After a failure the question stays open for another try, unless the reload after a 403 shows
    // that removing is no longer allowed. The ids are compared because the question may by now be
    // about somebody else, and that one must not be closed.
    const isOver = isDone || !actionsFor(member).includes('remove')
    if (isOver && removal.value?.id === member.id) removal.value = null
  }

  const add = (userIds: string[]): Promise<boolean> =>
    change('add participants', 'participantsAdded', async (id) => {
      await addParticipants(id, userIds)
      await load()
    })

  // The answer goes through `keepAdminPermissions`, so that a read begun before the save cannot
  // put the old rights back.
  const savePermissions = (edited: number): Promise<boolean> =>
    change('update admin permissions', 'permissionsSaved', (id) =>
      keepAdminPermissions(id, updateAdminPermissions(id, edited)),
    )

  return {
    members,
    isLoading,
    hasFailed,
    permissions,
    role: computed(() => viewer.value.role),
    /** Not before they are known: those that nobody has seen would be taken away. */
    mayEditPermissions: computed(() => viewer.value.role === 'owner' && permissions.value !== null),
    can: (permission: number): boolean => groupRoleCan(viewer.value.role, assumed(), permission),
    actionsFor,
    load,
    lookAfter,
    act,
    removal,
    isRemoving: computed(() => removing.has(removal.value?.id ?? '')),
    confirmRemoval,
    add,
    savePermissions,
  }
}

export type GroupParticipantAdmin = ReturnType<typeof useGroupParticipantAdmin>
