// How a person without a picture is drawn in calls.

const colors = ['#7c3aed', '#2563eb', '#db2777', '#0d9488', '#d97706', '#16a34a'] as const

/** The same name always has the same colour. */
export function callAvatarColor(name: string): string {
  let hash = 0
  for (let index = 0; index < name.length; index += 1) hash = (hash * 31 + name.charCodeAt(index)) | 0
  return colors[Math.abs(hash) % colors.length]!
}

export { initialsOf as callInitials } from '@/core/ui/avatar'
