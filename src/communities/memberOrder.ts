import type { CommunityMember } from './records'

/** A member with all that decides about their place in the list */
export interface ListedMember {
  member: CommunityMember
  name: string
  isOwner: boolean
  isOnline: boolean
  /** In ms; 0 for whoever is online, or was never seen. */
  seenAt: number
}

const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' })

/** Who is there stands before who was there last. Otherwise the owner comes first, and the others go by name. */
export const orderMembers = (members: readonly ListedMember[]): ListedMember[] =>
  [...members].sort(
    (a, b) =>
      Number(b.isOnline) - Number(a.isOnline) ||
      b.seenAt - a.seenAt ||
      Number(b.isOwner) - Number(a.isOwner) ||
      compare(a.name, b.name),
  )
