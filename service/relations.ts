// What two people are to each other, and what they may see of each other.
import {
  nextId,
  personByNickname,
  records,
  type Person,
  type Visibility,
  type VisibilityField,
  type World,
} from './world'

/**
 * Works out how two people stand to each other from their contact sets and the world's open
 * requests, and from that what one may see of the other. Friendship is computed at each call: it
 * holds while both have the other among their contacts.
 */
interface ContactRequest {
  id: number
  from: string
  to: string
}

export const contactRequestsIn = records((world) => {
  const request = {
    id: nextId(world),
    from: personByNickname(world, 'yanka')!.id,
    to: personByNickname(world, 'anna')!.id,
  }
  return new Map<number, ContactRequest>([[request.id, request]])
})

export const requestFrom = (world: World, one: Person, other: Person) =>
  [...contactRequestsIn(world).values()].find(({ from, to }) => from === one.id && to === other.id)

export const isFriend = (one: Person, other: Person) =>
  one.contacts.has(other.id) && other.contacts.has(one.id)

export function relationship(world: World, me: Person, other: Person) {
  // The order decides: mutual contacts outrank a leftover request, and a request in either
  // direction outranks a one-sided contact.
  if (isFriend(me, other)) return 'mutual'
  if (requestFrom(world, me, other)) return 'request_outgoing'
  if (requestFrom(world, other, me)) return 'request_incoming'
  if (me.contacts.has(other.id)) return 'added'
  return other.contacts.has(me.id) ? 'incoming_added' : 'none'
}

export function maySee(field: VisibilityField, person: Person, viewer: Person): boolean {
  const rule = person.visibility[field]
  // Under 'nobody' the person still sees their own field.
  return person === viewer || rule === 'everyone' || (rule === 'friends' && isFriend(person, viewer))
}

export const isVisibility = (value: unknown): value is Visibility =>
  value === 'everyone' || value === 'friends' || value === 'nobody'
