/** Leads others to this user: by their invite code, or by their id while they have none. */
export function inviteLink({ id, inviteCode }: { id: string; inviteCode?: string }, base: string): string {
  const web = base.replace(/\/+$/, '')
  if (inviteCode)
    return `${web ? `${web}/social/join` : 'parlivo://join'}?code=${encodeURIComponent(inviteCode)}`
  return web ? `${web}/social/invite/${id}` : `parlivo://invite?user_id=${id}`
}
