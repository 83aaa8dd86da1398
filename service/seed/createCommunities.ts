// Founds the communities of the town, with their members and histories.
import { addChannel } from '../communities'
import { invitesIn, unaddableIn } from '../communityMembers'
import { communitiesIn, type Community, type CommunityMember } from '../communityRights'
import { personByNickname, type World } from '../world'
import type { CommunitySeed, Talk } from './communities'
import { addLines, startOf } from './lines'
import { lindenYard } from './lindenYard'
import { createNeighbours, createSpeakers, type Language } from './neighbours'
import { nightSky } from './nightSky'
import { townRadio } from './townRadio'

const day = 24 * 60 * 60_000

/**
 * Returns the ids of all the neighbours asked for, also of those the world already had, so that
 * each becomes a member either way. The record that was there first stays, and what it has
 * gathered is not lost.
 */
function addNeighbours(world: World, count: CommunitySeed['neighbours'], now: number): string[] {
  return Object.entries(count).flatMap(([language, wanted]) =>
    createNeighbours(language as Language, wanted, now).map((person) => {
      if (!world.people.has(person.id)) world.people.set(person.id, person)
      return person.id
    }),
  )
}

/**
 * Builds the community without registering it; `channels` stays empty until `addChannels` fills
 * it. Every nickname in the seed must already belong to a person in the world.
 */
function found(world: World, seed: CommunitySeed, now: number): Community {
  const idOf = (nickname: string) => personByNickname(world, nickname)!.id
  // Positions count down from the top of the list: three roles get 2, 1 and 0, and the last is
  // everybody's. Ids come from the index, so moving a role in the seed changes its id.
  const roles = seed.roles.map(({ name, rights, color = 0 }, index) => ({
    id: `${seed.id}-role-${index}`,
    name,
    rights,
    color,
    position: seed.roles.length - 1 - index,
    isEveryone: index === seed.roles.length - 1,
  }))
  const createdAt = now - 400 * day
  const members = new Map<string, CommunityMember>()
  for (const nickname of seed.members)
    members.set(idOf(nickname), {
      roles: roles.filter((_, index) => seed.roles[index]!.members?.includes(nickname)).map(({ id }) => id),
      nickname: seed.nicknames?.[nickname],
      muted: seed.mutedFor?.includes(nickname) ?? false,
    })
  // Neighbours hold no role ids. Named members don't get that of everybody's role either, unless
  // the seed lists them under it.
  for (const id of addNeighbours(world, seed.neighbours, now)) members.set(id, { roles: [], muted: false })
  return {
    id: seed.id,
    name: seed.name,
    description: seed.description,
    icon: seed.icon,
    isPublic: seed.isPublic,
    ownerId: idOf(seed.members[0]!),
    createdAt,
    roles,
    categories: seed.categories.map((name, position) => ({
      id: `${seed.id}-category-${position}`,
      name,
      position,
      createdAt,
    })),
    channels: [],
    members,
  }
}

function addChannels(world: World, community: Community, seed: CommunitySeed, now: number) {
  // Without a name nothing matches, which is how a channel without a category ends up with `null`.
  const idOf = <Named extends { id: string; name: string }>(items: Named[], name?: string) =>
    items.find((item) => item.name === name)?.id
  for (const { key, name, type = 'text', category, posters, comments, ...talk } of seed.channels) {
    // `more` is spread last so that its `type` replaces 'text'; a comments channel passes nothing
    // and stays a text channel.
    const add = (id: string, { lines, ended, unread = {} }: Talk, more: object = {}) => {
      const categoryId = idOf(community.categories, category) ?? null
      const createdAt = startOf(lines, ended, now)
      const channel = addChannel(world, community, { id, type: 'text', name, categoryId, createdAt, ...more })
      const conversation = world.conversations.get(channel.conversationId)!
      addLines(world, conversation, lines)
      for (const [personId, member] of conversation.members) {
        const missed = unread[world.people.get(personId)!.nickname] ?? 0
        // Needs the lines to be there already. With ten messages and two missed, `at(-3)` is the
        // eighth, and the last two are unread. An empty channel, or more missed than there are
        // messages, gives 0: nothing read.
        member.readUpTo = conversation.messages.at(-1 - missed)?.id ?? 0
      }
      return channel.id
    }
    const id = `${seed.id}-${key}`
    // The comments are created first because the channel itself has to carry their id.
    const commentsId = comments && add(`${id}-comments`, comments)
    add(id, talk, { type, commentsId, posters: posters?.map((role) => idOf(community.roles, role)!) })
  }
}

export function createCommunities(world: World, now: number) {
  for (const person of createSpeakers(now)) world.people.set(person.id, person)
  for (const seed of [nightSky, lindenYard, townRadio]) {
    const community = found(world, seed, now)
    communitiesIn(world).set(community.id, community)
    addChannels(world, community, seed, now)
    // No time is later than `Infinity`, so the seeded code doesn't run out.
    invitesIn(world).set(seed.inviteCode, { communityId: seed.id, expiresAt: Infinity })
  }
  // This one ended a day before `now`, so it's expired from the start.
  invitesIn(world).set('last-summer', { communityId: nightSky.id, expiresAt: now - day })
  unaddableIn(world).add(personByNickname(world, 'tamara')!.id)
}
