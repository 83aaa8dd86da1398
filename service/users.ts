// The own account and other people's profiles.
import { findCheck, phoneOfCheck } from './auth'
import { acquaintances, closeSockets, tell } from './realtime'
import { isVisibility, maySee } from './relations'
import { Refusal, signedIn, text, texts } from './router'
import { personFor } from './views'
import { personByNickname, personByPhone, visibilityFields, type Person, type World } from './world'

/** What is empty or false is left out. */
function ownRecord(me: Person) {
  // Tells whether there is a password, never the password itself. Clients have to read a missing
  // key as empty or false: without a password, `has_password` does not appear at all.
  const record = {
    id: me.id,
    first_name: me.firstName,
    last_name: me.lastName,
    nickname: me.nickname,
    phone: me.phone,
    invite_code: me.inviteCode,
    avatar_media_id: me.avatar,
    has_password: me.password !== '',
    profile_completed: me.completed,
    ...Object.fromEntries(visibilityFields.map((field) => [`${field}_visibility`, me.visibility[field]])),
  }
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value))
}

function setNickname(world: World, me: Person, nickname: string) {
  // Only Latin letters, digits, underscore and hyphen, 3 to 32 of them: "ann" passes, "an" and
  // "ann b" do not.
  if (!/^[\w-]{3,32}$/.test(nickname)) throw new Refusal(400, 'invalid_nickname')
  const holder = personByNickname(world, nickname)
  // Finding oneself as the holder is fine, so sending the unchanged nickname again is no conflict.
  if (holder && holder !== me) throw new Refusal(409, 'nickname_taken')
  me.nickname = nickname
}

/** The own devices load the record again; who else draws this person does so anew. */
function tellOfChange(world: World, me: Person, event = 'user.profile.updated') {
  // `event` changes only what the acquaintances hear; the person's own devices get the profile
  // event in either case.
  tell(world, me.id, 'user.profile.updated', { user_id: me.id })
  for (const id of acquaintances(world, me.id)) tell(world, id, event, { user_id: me.id })
}

export const userRoutes = [
  signedIn('GET /v1/users/me', ({ me }) => ownRecord(me)),
  signedIn('PATCH /v1/users/me', ({ world, me, body }) => {
    // Not kept: nothing is ever sent to it.
    if (body.email !== undefined && !/^\S+@\S+\.\S+$/.test(text(body.email)))
      throw new Refusal(422, 'invalid_email')
    // The nickname can still be refused, so it comes before the other fields: a refusal leaves the
    // record untouched.
    if (body.nickname !== undefined) setNickname(world, me, text(body.nickname).trim())
    if (body.first_name !== undefined) me.firstName = text(body.first_name)
    if (body.last_name !== undefined) me.lastName = text(body.last_name)
    if (body.avatar_media_id !== undefined) me.avatar = text(body.avatar_media_id) || null
    let isSeenByOthers = false
    for (const field of visibilityFields) {
      const value = body[`${field}_visibility`]
      // A missing or unknown value is skipped without a refusal, and the field keeps its old
      // setting.
      if (!isVisibility(value)) continue
      me.visibility[field] = value
      isSeenByOthers = true
    }
    me.completed = me.nickname !== ''
    // Passing undefined brings in the default event of tellOfChange. A visibility that was sent
    // counts as a change even if it equals the old one.
    tellOfChange(world, me, isSeenByOthers ? 'contacts.book.invalidate' : undefined)
    return ownRecord(me)
  }),
  signedIn('DELETE /v1/users/me', ({ world, me }) => {
    // Gathered while the person is still in the world, but told after the deletion, so that
    // whoever loads their contacts again no longer finds them.
    const others = acquaintances(world, me.id)
    world.people.delete(me.id)
    closeSockets(world, me.id)
    for (const id of others) tell(world, id, 'contacts.book.invalidate')
  }),
  signedIn('PUT /v1/users/me/password', ({ world, me, body }) => {
    const next = text(body.new_password)
    // An account without a password sets its first one without giving a current one.
    if (me.password !== '' && body.current_password !== me.password)
      throw new Refusal(403, 'invalid_current_password')
    if (next.length < 6) throw new Refusal(400, 'validation_error')
    me.password = next
    tell(world, me.id, 'user.profile.updated', { user_id: me.id })
  }),
  signedIn('POST /v1/users/me/phone', ({ world, me, body }) => {
    const id = text(body.check_id)
    const holder = personByPhone(world, findCheck(world, id).phone)
    // Tested before phoneOfCheck is called and the number stored. One's own number is no conflict.
    if (holder && holder !== me) throw new Refusal(409, 'phone_already_taken')
    me.phone = phoneOfCheck(world, id)
    tellOfChange(world, me)
  }),
  signedIn('POST /v1/users/device-token', ({ me, body }) => {
    // Keyed by token, so registering the same device again replaces its platform instead of adding
    // a second entry.
    me.devices.set(text(body.token), text(body.platform))
  }),
  signedIn('DELETE /v1/users/device-token', ({ me, body }) => {
    me.devices.delete(text(body.token))
  }),

  signedIn('GET /v1/users/:id/profile', ({ world, me, params }) => {
    const person = world.people.get(params.id)
    if (!person) throw new Refusal(404, 'user_not_found')
    // Being blocked and a closed profile give the same answer, so the caller cannot tell which it
    // is. The list route below refuses nobody: it skips unknown ids and leaves the hiding to
    // personFor.
    if (person.blocked.has(me.id) || !maySee('profile', person, me)) throw new Refusal(403, 'profile_closed')
    return { data: personFor(world, person, me) }
  }),
  signedIn('POST /v1/users/profiles', ({ world, me, body }) => ({
    data: texts(body.user_ids)
      .map((id) => world.people.get(id))
      .filter((person) => person !== undefined)
      .map((person) => personFor(world, person, me)),
  })),
]
