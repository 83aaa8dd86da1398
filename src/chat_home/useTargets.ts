// The chats that were chosen to get something, and its way to them.
import { computed, ref } from 'vue'
import { wallOf } from '@/conversation/useWall'
import { t } from '@/core/i18n'
import { useProblem } from '@/core/ui/problem'
import { whyClosed } from '@/data/whyClosed'
import { useConversationsStore } from '@/messages/conversationsStore'
import { tempClientId } from '@/social/socialApi'
import { publishOnWall, type WallPost } from './wallPosts'

/** Nobody will get it, however often it is tried. Its message says why, to the user. */
export class UnsendableError extends Error {}

interface Parcel {
  /** For a chat in which people write messages. Under the same id it has each once: perhaps only the answer was lost. */
  message: (conversationId: number, clientMessageId: string) => Promise<unknown>
  /** The same for a wall */
  posts: () => WallPost[] | Promise<WallPost[]>
}

/** `fitsWalls` tells whether a post can hold any of it. */
export function useTargets(fitsWalls = () => true) {
  const conversations = useConversationsStore()
  const chosenIds = ref<number[]>([])
  /** In the order in which they were chosen; a chat that was deleted or closed since is none of them. */
  const selectedConversations = computed(() =>
    chosenIds.value
      .flatMap((id) => conversations.byId.get(id) ?? [])
      .filter((conversation) => !whyClosed(conversation)),
  )
  const selectedIds = computed(() => selectedConversations.value.map(({ id }) => id))
  const sole = computed(() => (selectedIds.value.length === 1 ? selectedConversations.value[0]! : null))
  const isSending = ref(false)
  /** Somebody wants it on a wall, whether that takes it or not. */
  const isForWalls = ref(false)
  /** Changes when something else is to be sent: what is under way then no longer matters here. */
  const turn = ref(tempClientId())
  /** Why those that are still chosen did not get it; empty before it was tried */
  const { problem, begin } = useProblem(turn)

  const wallOfChat = (conversationId: number) => {
    const conversation = conversations.byId.get(conversationId)
    return conversation ? wallOf(conversation) : null
  }

  return {
    selectedIds,
    selectedConversations,
    isSending,
    problem,
    isForWalls,
    reset(): void {
      turn.value = tempClientId()
      chosenIds.value = []
      isSending.value = isForWalls.value = false
    },
    toggleSelect(conversationId: number): void {
      problem.value = ''
      const isWall = wallOfChat(conversationId) !== null
      isForWalls.value ||= isWall
      if (isWall && !fitsWalls()) return
      chosenIds.value = selectedIds.value.includes(conversationId)
        ? selectedIds.value.filter((id) => id !== conversationId)
        : [...selectedIds.value, conversationId]
    },
    /** The one that was chosen, if its user can go on writing there. */
    soleComposer: (): number | null =>
      sole.value && !problem.value && !wallOf(sole.value) ? sole.value.id : null,
    /** The one that was chosen, if its user will want to see there what was published */
    soleWall: (): number | null => (sole.value && wallOf(sole.value) ? sole.value.id : null),
    /** Answers whether everybody has it. Those who don't stay chosen, so that nobody gets it twice. */
    async deliver({ message, posts }: Parcel, log: string): Promise<boolean> {
      const mine = turn.value
      const targets = [...selectedIds.value]
      isSending.value = true
      const fail = begin()
      const results = await Promise.allSettled(
        targets.map(async (id) => {
          const wall = wallOfChat(id)
          await (wall ? publishOnWall(wall, await posts(), mine) : message(id, `${mine}-${id}`))
        }),
      )
      const failure = results.find((result) => result.status === 'rejected')
      if (failure) {
        const { reason } = failure
        console.error(log, reason)
        fail(reason instanceof UnsendableError ? reason.message : t('messenger.forward.sendFailed'))
      }
      if (turn.value !== mine) return false
      isSending.value = false
      const reached = new Set(targets.filter((_target, index) => results[index]?.status === 'fulfilled'))
      chosenIds.value = selectedIds.value.filter((id) => !reached.has(id))
      return !failure && !selectedIds.value.length
    },
  }
}
