import type { PostPoll } from './postsApi'

/** A poll as it looks once the reader has chosen these options. It counts people, not choices. */
export function applyPollVote(
  poll: PostPoll | null | undefined,
  selectedIds: readonly string[],
): PostPoll | null {
  if (!poll) return null
  const previous = new Set(poll.my_votes)
  const selected = new Set(selectedIds)
  const votesFor = ({ id, votes }: PostPoll['options'][number]): number =>
    Math.max(0, votes + Number(selected.has(id)) - Number(previous.has(id)))
  const chosen = poll.options.map(({ id }) => id).filter((id) => selected.has(id))
  const myVotes = poll.multiple ? chosen : chosen.slice(0, 1)
  return {
    ...poll,
    options: poll.options.map((option) => ({ ...option, votes: votesFor(option) })),
    my_votes: myVotes,
    total_votes: Math.max(
      0,
      poll.total_votes + Number(myVotes.length > 0) - Number(poll.my_votes?.length > 0),
    ),
  }
}
