// The contact book: finding people, becoming friends, blocking, own names for others, invite codes.
import { tell } from './realtime'
import { Refusal, signedIn, text, texts } from './router'
import { contactRequestsIn, isFriend, maySee, relationship, requestFrom } from './relations'
import { personFor } from './views'
import { nextId, type Person, type World } from './world'

function entryFor(world: World, person: Person, viewer: Person) {
  // A request can run either way between the two, so both orders are tried; with neither, the id
  // stays undefined. The same entry serves the one who asked and the one who must answer.
  const request = requestFrom(world, person, viewer) ?? requestFrom(world, viewer, person)
  return {
    user: personFor(world, person, viewer),
    relationship: relationship(world, viewer, person),
    contact_request_id: request?.id,
  }
}

/** Where there is nobody, there is no list either. */
const listOf = <Item>(items: Item[]) => ({ data: items.length > 0 ? items : null })

/**
 * Resolves the other person of a route. An unknown id and the caller's own get the same refusal,
 * so the routes that come through here can count on a real person who is not `me`: nobody
 * befriends or blocks themselves.
 */
function target(world: World, me: Person, id: unknown): Person {
  const person = world.people.get(text(id))
  if (!person || person === me) throw new Refusal(404, 'user_not_found')
  return person
}

/**
 * Clears requests in both directions. The array is filled before the loop starts, so both lookups
 * are done by the time the first request is deleted.
 */
function dropRequests(world: World, one: Person, other: Person) {
  for (const request of [requestFrom(world, one, other), requestFrom(world, other, one)])
    if (request) contactRequestsIn(world).delete(request.id)
}

/** Friends see more of each other, so both must look at names and pictures again. */
function tellBooksChanged(world: World, one: Person, other: Person) {
  for (const { id } of [one, other]) tell(world, id, 'contacts.book.invalidate')
}

/**
 * Friendship is stored twice, once in each person's `contacts`, and both sets must change
 * together. The news goes out last, so that whoever asks again on hearing it gets the finished
 * state.
 */
function befriend(world: World, one: Person, other: Person) {
  dropRequests(world, one, other)
  one.contacts.add(other.id)
  other.contacts.add(one.id)
  tellBooksChanged(world, one, other)
}

/** People write the same number in many ways; the last nine digits tell them apart. */
const ending = (phone: string) => phone.replace(/\D/g, '').slice(-9)

/**
 * Expects `wanted` in lower case and not empty, since every text includes an empty one; the search
 * route sees to both. A field counts only if `maySee` lets the viewer see it. Names match on any
 * part, a phone only on its whole ending: "+1 234 567 89 01" becomes 345678901, which "345" does
 * not match. Without the check for an empty phone, people who have none would match any search
 * without digits.
 */
const matches = (person: Person, viewer: Person, wanted: string) =>
  (maySee('nickname', person, viewer) && person.nickname.toLowerCase().includes(wanted.replace(/^@/, ''))) ||
  (maySee('name', person, viewer) &&
    `${person.firstName} ${person.lastName}`.toLowerCase().includes(wanted)) ||
  (maySee('phone', person, viewer) && person.phone !== '' && ending(person.phone) === ending(wanted))

export const contactRoutes = [
  signedIn('GET /v1/users/contacts/book', ({ world, me }) =>
    listOf(
      [...world.people.values()]
        .filter(
          (person) =>
            person !== me && !me.blocked.has(person.id) && relationship(world, me, person) !== 'none',
        )
        .map((person) => entryFor(world, person, me)),
    ),
  ),
  signedIn('GET /v1/users/contacts/search', ({ world, me, query }) => {
    const wanted = (query.get('q') ?? '').trim().toLowerCase()
    return listOf(
      [...world.people.values()]
        .filter(
          (person) =>
            person !== me &&
            person.completed &&
            !me.blocked.has(person.id) &&
            wanted !== '' &&
            matches(person, me, wanted),
        )
        .slice(0, Number(query.get('limit') ?? 20))
        .map((person) => entryFor(world, person, me)),
    )
  }),
  signedIn('POST /v1/users/contacts/match', ({ world, me, body }) => {
    // An entry without digits has an empty ending, which is why people without a phone are left
    // out before the lookup: they would all match it.
    const phones = new Set(texts(body.phones).map(ending))
    return listOf(
      [...world.people.values()]
        .filter((person) => person !== me && person.phone !== '' && phones.has(ending(person.phone)))
        .map((person) => entryFor(world, person, me)),
    )
  }),
  signedIn('POST /v1/users/contacts/add', ({ world, me, body }) => {
    const person = target(world, me, body.target_user_id)
    const known = relationship(world, me, person)
    if (known === 'mutual' || known === 'request_outgoing') throw new Refusal(409, 'already_added')
    if (person.blocked.has(me.id)) throw new Refusal(403, 'blocked')
    // Whoever adds a person whose own request is waiting has thereby accepted it, so no second
    // request is made the other way.
    if (known === 'request_incoming') {
      befriend(world, me, person)
      return { status: 'mutual' }
    }
    const request = { id: nextId(world), from: me.id, to: person.id }
    contactRequestsIn(world).set(request.id, request)
    tell(world, person.id, 'contacts.request.incoming', { request_id: request.id })
    return { status: 'pending' }
  }),
  signedIn('GET /v1/users/contacts/requests/incoming', ({ world, me }) =>
    listOf(
      [...contactRequestsIn(world).values()]
        .filter(({ to }) => to === me.id)
        .map(({ id, from }) => ({ request: { id }, user: personFor(world, target(world, me, from), me) })),
    ),
  ),
  signedIn('POST /v1/users/contacts/requests/:id/respond', ({ world, me, params, body }) => {
    // An id that is no number becomes NaN and finds nothing. A missing request has no `to`, so it
    // fails the same comparison as a request to somebody else, and both get the 404.
    const request = contactRequestsIn(world).get(Number(params.id))
    if (request?.to !== me.id) throw new Refusal(404, 'request_not_found')
    const person = target(world, me, request.from)
    // Anything but a literal true declines. `dropRequests` sends no event, so the sender is not
    // told of it here.
    if (body.accept === true) befriend(world, me, person)
    else dropRequests(world, me, person)
  }),
  signedIn('GET /v1/users/contacts/blocked', ({ world, me }) =>
    listOf(
      [...me.blocked]
        .map((id) => world.people.get(id))
        .filter((person) => person !== undefined)
        .map((person) => ({ user: personFor(world, person, me) })),
    ),
  ),
  signedIn('POST /v1/users/contacts/block', ({ world, me, body }) => {
    const person = target(world, me, body.target_user_id)
    // The `contacts` of both stay as they are; the book leaves blocked people out by its own
    // filter.
    me.blocked.add(person.id)
    dropRequests(world, me, person)
    tellBooksChanged(world, me, person)
  }),
  signedIn('POST /v1/users/contacts/unblock', ({ world, me, body }) => {
    const person = target(world, me, body.target_user_id)
    me.blocked.delete(person.id)
    tellBooksChanged(world, me, person)
  }),
  signedIn('DELETE /v1/users/contacts/:id', ({ world, me, params, query }) => {
    const person = target(world, me, params.id)
    me.contacts.delete(person.id)
    // Without this scope the removal is one-sided: the other person keeps the caller among their
    // contacts.
    if (query.get('scope') === 'mutual') person.contacts.delete(me.id)
    dropRequests(world, me, person)
    tellBooksChanged(world, me, person)
  }),
  signedIn('POST /v1/users/contacts/invite/resolve', ({ world, me, body }) => {
    const payload = text(body.qr_payload)
    // A code given by itself wins, then a `code` or `user_id` parameter in the payload, then the
    // payload as a whole. "x?user_id=ab12&y=1" yields "ab12", which the next line turns into
    // "AB12".
    const given = text(body.raw_code) || /[?&](?:code|user_id)=([^&]+)/.exec(payload)?.[1] || payload
    const code = given.trim().toUpperCase()
    if (code === '') throw new Refusal(400, 'invalid_code')
    // Ids are raised to upper case to meet the raised code, but `inviteCode` is compared as
    // stored, so it must be kept in upper case to be found.
    const person = [...world.people.values()].find(
      ({ id, inviteCode }) => inviteCode === code || id.toUpperCase() === code,
    )
    if (!person || person === me) throw new Refusal(404, 'code_not_found')
    if (person.blocked.has(me.id)) throw new Refusal(403, 'blocked')
    const next = isFriend(me, person) ? 'open_dm' : 'send_friend_request'
    return { data: { user_id: person.id, next_action: next } }
  }),

  signedIn('GET /v1/chat/contacts/aliases', ({ me }) => ({
    aliases: [...me.aliases].map(([id, alias]) => ({ user_id: id, alias })),
  })),
  signedIn('PUT /v1/chat/contacts/aliases/:id', ({ world, me, params, body }) => {
    me.aliases.set(target(world, me, params.id).id, text(body.alias).trim())
    tell(world, me.id, 'contacts.book.invalidate')
  }),
  signedIn('DELETE /v1/chat/contacts/aliases/:id', ({ world, me, params }) => {
    // The id does not pass through `target`, so an alias can go even when its person is no longer
    // in `world.people`.
    me.aliases.delete(params.id)
    tell(world, me.id, 'contacts.book.invalidate')
  }),
]
