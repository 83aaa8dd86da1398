// One account with 500 chats and 60,000 messages, to measure the client with. Built only when asked for.
import { mediaIn } from '../media'
import {
  addConversation,
  newMember,
  newPerson,
  nextId,
  type Conversation,
  type Message,
  type World,
} from '../world'

const chats = 500
const groups = 60
const messages = 60_000
const inLongestChat = 20_000
const minute = 60_000

/** Ids of its own, the same at every start and below those of new messages. */
const firstId = 1_000_000

/**
 * There are 25 first and 20 last names, just enough for 500 different pairs; see how the last name
 * is picked below.
 */
const firstNames =
  'Olivia Noah Emma Liam Ava Lucas Mia Oscar Ivy Hugo Анна Пётр Вера Илья Нина Глеб Ольга Марк Лиза Егор Ганна Янка Алеся Лявон Зоська'.split(
    ' ',
  )
const lastNames =
  'Parker Reed Stone Hayes Brooks Lane Frost Quinn Marsh Boyd Wells Page Шевчук Мельник Коваль Бондар Ткач Гончар Савич Купала'.split(
    ' ',
  )
const sentences = [
  'On my way',
  'Ok!',
  'Did you see the new schedule?',
  'Завтра в девять, как обычно?',
  'Да, договорились',
  'Добра, да сустрэчы ля фантана',
  'I left the keys with the neighbour on the second floor, the one with the loud parrot.',
  'Сегодня наконец дошли руки до старых фотографий, нашла нашу поездку на море, там все такие смешные.',
  'Дзякуй, атрымала!',
  'Can we move it to Friday? The train is cancelled again and I would rather not walk.',
  'Купи, пожалуйста, хлеб и что-нибудь к чаю',
  'Ha, exactly what I thought',
  'The second half is better than the first. Stay with it until the scene on the bridge, then write to me, because I need to talk to somebody about it and everybody here has gone to bed already.',
  'Перазваню праз гадзіну',
]

/**
 * Wraps round at the end of the list. The list must not be empty and the number must be whole and
 * not negative, or the result is undefined.
 */
const pick = <T>(items: T[], number: number) => items[number % items.length]!

/**
 * Writes the messages from oldest to newest, 11 minutes apart, with the newest at `lastAt`.
 * Everything follows from the index and the chat's id, so no chance is involved.
 */
function fill(world: World, chat: Conversation, count: number, lastAt: number) {
  const members = [...chat.members.keys()]
  const first = world.lastId + 1
  for (let index = 0; index < count; index += 1) {
    // A fixed stride through the lists looks mixed and is the same each time.
    const mixed = index * 7 + chat.id * 3
    // The sender shifts by one more place after every four messages, so in a chat of two somebody
    // now and then writes twice in a row instead of strictly taking turns.
    const message: Message = {
      id: nextId(world),
      conversationId: chat.id,
      senderId: pick(members, mixed + (index >> 2)),
      type: 'text',
      body: pick(sentences, mixed),
      createdAt: lastAt - (count - 1 - index) * 11 * minute,
    }
    // Ids run on without a gap inside this loop, so `first + index - 8` is the message eight
    // places earlier. The check on the index makes sure there is one.
    if (index > 9 && mixed % 17 === 0) message.replyTo = first + index - 8
    if (mixed % 23 === 0)
      message.reactions = new Map([[pick(['heart', 'fire', 'thumbs-up'], index), [members[0]!]]])
    // The media must be in the world by now, as the lookup expects to find the photo. The sentence
    // stays as the body of the image message.
    if (mixed % 61 === 0) {
      const name = `photo-${pick(['lake', 'forest', 'city', 'cat', 'pie'], index)}`
      const { fileName, width, height } = mediaIn(world).get(name)!
      message.type = 'image'
      message.attachments = [{ id: message.id, mediaId: name, type: 'image', fileName, width, height }]
    }
    chat.messages.push(message)
  }
}

/**
 * Takes a world that already has its media. A second call changes nothing and returns the same
 * account.
 */
export function addHeavyAccount(world: World, now = Date.now()) {
  const account = { nickname: 'heavy', password: 'heavy123' }
  const me = newPerson({ id: 'u-heavy', phone: '', ...account })
  if (world.people.has(me.id)) return account
  world.people.set(me.id, {
    ...me,
    firstName: 'Heavy',
    lastName: 'User',
    completed: true,
    avatar: 'picture-yanka',
  })
  const { lastId } = world
  // Ids are drawn from the separate range only while the chats are built; the old counter is put
  // back at the end, so later ids go on as if nothing had been added.
  world.lastId = firstId
  const faces = [...mediaIn(world).keys()].filter((id) => id.startsWith('picture-'))

  for (let index = 0; index < chats; index += 1) {
    const peer = newPerson({ id: `u-heavy-${index}`, nickname: `peer_${index}`, password: '', phone: '' })
    peer.firstName = pick(firstNames, index)
    // The last name moves on by one after each round of first names: index 0 is Olivia Parker and
    // index 25 is Olivia Reed.
    peer.lastName = pick(lastNames, Math.floor(index / firstNames.length) + (index % firstNames.length))
    peer.completed = true
    peer.avatar = index % 3 === 0 ? null : pick(faces, index)
    world.people.set(peer.id, peer)
    const isGroup = index > 0 && index % Math.floor(chats / groups) === 0
    // Every eighth chat is a group. Its two extra members are peers from earlier rounds, so they
    // exist already: chat 8 takes in peers 7 and 4.
    const members = [me.id, peer.id, ...(isGroup ? [`u-heavy-${index - 1}`, `u-heavy-${index >> 1}`] : [])]
    const chat = addConversation(world, {
      type: isGroup ? 'group' : 'direct',
      name: isGroup ? `${peer.lastName} & Co` : '',
      createdBy: peer.id,
      members: new Map(members.map((id) => [id, newMember(id === peer.id && isGroup ? 'owner' : 'member')])),
    })
    const rest = messages - inLongestChat
    // Spreads 40,000 messages over 499 chats: 80 each, and one more for chats 1 to 80 to use up
    // the remainder.
    const share = Math.floor(rest / (chats - 1)) + (index <= rest % (chats - 1) ? 1 : 0)
    fill(world, chat, index === 0 ? inLongestChat : share, now - index * 37 * minute)
    // In chats 4, 13, 22 and so on everybody has read only up to the fourth message from the end,
    // which leaves three unread.
    for (const member of chat.members.values())
      member.readUpTo = chat.messages.at(index % 9 === 4 ? -4 : -1)!.id
  }
  world.lastId = lastId
  return account
}
