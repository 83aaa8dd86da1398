// Lets tests, and people who try things out, make the network and the service misbehave: POST /api/test/...
// Without `user` (a nickname) a switch holds for everybody in the same world. README.md lists them.
import { phoneChecksIn } from './auth'
import { postMessage } from './chat'
import { communitiesIn, tellCommunity } from './communityRights'
import { openDirect } from './conversations'
import { socketsIn } from './realtime'
import { cutRoomLines } from './rooms/join'
import { Answer, open, Refusal, text, type Call } from './router'
import { createWorld } from './seed/createWorld'
import { addHeavyAccount } from './seed/heavy'
import { everybody, switchesIn, type Echo } from './switches'
import { personByNickname, type World } from './world'

/**
 * Null means that no nickname was given. Most switches turn it into `everybody`, and a fault keeps
 * it as null, which takeFault matches against any person. A nickname that nobody has stops the
 * request with 404, so a misspelt one never widens a switch to the whole world.
 */
function named(world: World, nickname: unknown): string | null {
  if (!text(nickname)) return null
  const person = personByNickname(world, text(nickname))
  if (!person) throw new Refusal(404, 'no_such_user')
  return person.id
}

function closeSockets(world: World, who: string) {
  // One test serves both the sockets and the room lines, so the two are cut for the same people.
  const isMeant = (personId: string) => who === everybody || who === personId
  for (const [personId, sockets] of socketsIn(world))
    if (isMeant(personId)) for (const socket of sockets) socket.terminate()
  cutRoomLines(world, isMeant)
}

/** Plays the caller's part in the sign-in by phone. */
function playCall({ world, query, body }: Call) {
  const id = text(body.check_id) || query.get('check_id')
  const phone = text(body.phone)
  // A Map yields its values in the order they were inserted, so of several matching checks the
  // last one inserted is played.
  const check = [...phoneChecksIn(world).values()].findLast((one) => one.id === id || one.phone === phone)
  if (!check) throw new Refusal(404, 'check_not_found')
  check.state = body.expired === true ? 'expired' : 'received'
  const said = check.state === 'received' ? 'has called' : 'has called too late'
  return new Answer(200, Buffer.from(`${check.phone} ${said}.`), { 'Content-Type': 'text/plain' })
}

export const testRoutes = [
  open('GET /test/call', playCall),
  open('POST /test/call', (call) => void playCall(call)),
  open('POST /test/fault', ({ world, body }) => {
    // takeFault picks the first match, so faults are used up in the order they were added: after
    // one with `times` 2 and another with `times` 1 for the same path, the third request meets the
    // second fault. The expression is not anchored and matches anywhere in the path unless it says
    // otherwise.
    switchesIn(world).faults.push({
      personId: named(world, body.user),
      method: text(body.method).toUpperCase(),
      path: new RegExp(text(body.path)),
      times: Number(body.times ?? 1),
      status: Number(body.status ?? 0),
      code: text(body.code) || 'fault',
      delay: Number(body.delay ?? 0),
      lose: body.lose === true,
    })
  }),
  open('POST /test/silent', ({ world, body }) => {
    const who = named(world, body.user) ?? everybody
    // Switching off stores false instead of deleting the entry. Because switchFor falls back only
    // on a missing value, one person's false holds even while `everybody` is true.
    switchesIn(world).silent.set(who, body.on !== false)
    // Comes after the switch is set, so that a client connecting again at once already meets the
    // new value.
    closeSockets(world, who)
  }),
  open('POST /test/close-sockets', ({ world, body }) => {
    closeSockets(world, named(world, body.user) ?? everybody)
  }),
  open('POST /test/echo', ({ world, body }) => {
    const { before, delay, copies } = body as Echo
    // Replaces the earlier entry as a whole: a field left out now is undefined, not kept from the
    // last call.
    switchesIn(world).echo.set(named(world, body.user) ?? everybody, { before, delay, copies })
  }),
  open('POST /test/tokens', ({ world, body }) => {
    const who = named(world, body.user) ?? everybody
    // Read when tokens are issued, so those already handed out keep their expiry. 0 counts as a
    // value and gives access tokens that have expired on arrival.
    if (body.seconds !== undefined) switchesIn(world).accessSeconds.set(who, Number(body.seconds))
    // Seconds with their fraction, just like `iat`: an access token issued later within the same
    // second is accepted again. Refresh tokens are not measured against this.
    if (body.refuse === true) switchesIn(world).refusedBefore.set(who, Date.now() / 1000)
  }),
  open('POST /test/write', ({ world, body }) => {
    const sender = world.people.get(named(world, body.user) ?? '')
    const reader = named(world, body.to)
    if (!sender) throw new Refusal(400, 'user_required')
    const conversation = reader
      ? openDirect(world, sender, reader)
      : world.conversations.get(Number(body.conversation_id))
    if (!conversation?.members.has(sender.id)) throw new Refusal(404, 'no_such_chat')
    const times = Number(body.times ?? 1)
    // Spreads the messages evenly: 10 seconds and 5 times give a pause of 2000 ms, with the first
    // message written at once and the last after 8 seconds.
    const pause = (Number(body.seconds ?? 0) * 1000) / times
    const write = (count: number) => {
      const content = times > 1 ? `${text(body.body)} ${count}` : text(body.body)
      postMessage(world, conversation, { senderId: sender.id, type: 'text', body: content })
      if (count < times) setTimeout(write, pause, count + 1)
    }
    write(1)
  }),
  open('POST /test/nickname', ({ world, body }) => {
    const community = communitiesIn(world).get(text(body.community_id))
    const userId = named(world, body.user) ?? ''
    const member = community?.members.get(userId)
    if (!member) throw new Refusal(404, 'not_a_member')
    member.nickname = text(body.nickname) || undefined
    tellCommunity(world, community!, 'community.nickname.updated', {
      user_id: userId,
      nickname: text(body.nickname),
    })
  }),
  open('POST /test/heavy', ({ world }) => addHeavyAccount(world)),
  open('POST /test/reset', ({ world }) => {
    closeSockets(world, everybody)
    // Copies into the same object, so that whoever holds this world goes on with the new contents.
    // The sockets are closed before that, while the world still has its old contents.
    Object.assign(world, createWorld(world.origin))
  }),
]
