// People to mention while an "@" is being typed, and the places of their names in the text that is sent.
import { computed, ref, watch } from 'vue'
import { useCommunitiesStore } from '@/communities/communitiesStore'
import { groupMembers, loadGroupMembers } from '@/conversation_extras/groups/groupMembers'
import { t } from '@/core/i18n'
import { holdSession } from '@/core/session/generation'
import { currentUser } from '@/core/session/useAuth'
import { matchesSearch } from '@/core/texts/search'
import { usePeerProfilesStore } from '@/data/peerProfiles'
import type { Conversation, MentionSpan } from '@/data/types'
import { useComposerStore, type Mentioned } from './composerStore'

export interface MentionCandidate extends Mentioned {
  /** As the viewer knows them; others read the label */
  name: string
  nickname: string | null
}

interface Options {
  text: () => string
  conversation: () => Conversation | null
  caret: () => number
}

const mostSuggestions = 6

/** The word after an "@" right before the caret; nothing when there is none. */
const queryAt = (text: string, caret: number): string | null =>
  /(?:^|\s)@([^\s@]*)$/.exec(text.slice(0, caret))?.[1] ?? null

const withoutAt = (name?: string | null): string => name?.replace(/^@/, '') ?? ''

/** With one of these behind it, a name is another, longer one. */
const isLonger = /^[\p{L}\p{M}\p{Nd}_-]/u

/** Where the names stand in the text as it is sent. Each person is mentioned once. */
export function mentionSpans(text: string, picked: readonly Mentioned[]): MentionSpan[] {
  const spans: MentionSpan[] = []
  for (const { userId, label } of picked) {
    const name = `@${label}`
    const isFree = (offset: number) =>
      spans.every((span) => offset + name.length <= span.offset || offset >= span.offset + span.length)
    let offset = text.indexOf(name)
    while (offset >= 0 && (isLonger.test(text.slice(offset + name.length)) || !isFree(offset)))
      offset = text.indexOf(name, offset + 1)
    if (offset >= 0) spans.push({ userId, offset, length: name.length })
  }
  return spans.sort((a, b) => a.offset - b.offset)
}

export function useMentionAutocomplete({ text, conversation, caret }: Options) {
  const profiles = usePeerProfilesStore()
  const enabled = computed(() => ['group', 'community'].includes(conversation()?.type ?? ''))
  const query = computed(() => (enabled.value ? queryAt(text(), caret()) : null))

  const communities = useCommunitiesStore()
  /** Where people may have names of their own */
  const communityId = () => (conversation()?.type === 'community' && conversation()?.communityId) || null
  const people = computed((): { user_id: string; nickname?: string }[] => {
    const community = communityId()
    if (community) return communities.members(community)
    return (groupMembers(conversation()?.id ?? 0) ?? []).map(({ id }) => ({ user_id: id }))
  })
  const composer = useComposerStore()
  const picked = () => composer.getMentioned(conversation()?.id ?? 0)
  const keep = (people: Mentioned[]) => composer.setMentioned(conversation()?.id ?? 0, people)

  /** With each new "@": somebody may have joined since. */
  async function load(): Promise<void> {
    const holds = holdSession()
    const community = communityId()
    if (community) await communities.loadMembers(community)
    else await loadGroupMembers(conversation()?.id ?? 0).catch(() => {}) // those known from before stay
    if (holds()) await profiles.ensure(people.value.map((member) => member.user_id))
  }
  /** Nobody is meant by this "@". */
  const isClosed = ref(false)
  watch(
    () => query.value !== null,
    (isAsked) => {
      isClosed.value = false
      if (isAsked) void load()
    },
  )

  const candidates = computed(() =>
    people.value.flatMap(({ user_id: userId, nickname: memberName }): MentionCandidate | [] => {
      const nameHere = withoutAt(memberName?.trim())
      const name = nameHere || withoutAt(profiles.nameFor(userId))
      if (!name || userId === currentUser.value?.id) return []
      const nickname = profiles.getProfile(userId)?.username ?? null
      // Other names are the writer's own for them, or only for their friends.
      const label = nameHere || nickname || t('messenger.conversation.mentionAnonymous')
      return { userId, label, name, nickname }
    }),
  )
  const suggestions = computed(() => {
    const wanted = query.value
    if (wanted === null || isClosed.value) return []
    return candidates.value
      .filter(({ userId, name, nickname }) => matchesSearch(wanted, name, nickname, profiles.nameFor(userId)))
      .slice(0, mostSuggestions)
  })

  return {
    enabled,
    query,
    suggestions,
    /** The text with the name in it, and where the caret goes; nothing when there is no "@" any more. */
    apply(candidate: MentionCandidate): { text: string; caret: number } | null {
      const [written, end] = [text(), caret()]
      const typed = queryAt(written, end)
      if (typed === null) return null
      // Somebody of the same name may have been picked before, and deleted, or may be deleted later.
      const kept = picked().filter(({ label }) => written.includes(`@${label}`))
      const others = new Set(kept.flatMap((one) => (one.userId === candidate.userId ? [] : one.label)))
      let { label } = candidate
      for (let count = 2; others.has(label); count++) label = candidate.label + count
      const before = `${written.slice(0, end - typed.length - 1)}@${label} `
      if (!kept.some(({ userId }) => userId === candidate.userId)) keep([...kept, { ...candidate, label }])
      return { text: before + written.slice(end), caret: before.length }
    },
    close: (): void => void (isClosed.value = true),
    collect: (sent: string): MentionSpan[] => mentionSpans(sent, picked()),
    reset: (): void => keep([]),
  }
}
