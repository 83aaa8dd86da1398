// Polls of this device: nobody else sees them. Each user has a small database of their own in the browser's storage.
import { readLocalJson, writeLocal } from '@/core/localStore'
import { fieldsOf, listOf } from '@/data/wireFields'
import { isAhead } from '@/core/texts/moments'

export interface Poll {
  id: string
  conversationId: number
  senderId: string
  senderName: string
  createdAt: string
  question: string
  multiple: boolean
  anonymous: boolean
  /**
   * createPoll stores null when the draft leaves it out. buildPollView passes the value to
   * isAhead, which decides resultsHidden; the vote counts stay in the view either way.
   */
  hide_results_until: string | null
  options: string[]
  /** The options that each user has chosen, by their place */
  votes: Record<string, number[]>
}

export interface PollDraft {
  question: string
  multiple: boolean
  options: string[]
  anonymous?: boolean
  hide_results_until?: string | null
}

/** A poll as one user sees it */
export interface PollView {
  id: string
  question: string
  multiple: boolean
  options: { text: string; votes: number }[]
  myVotes: number[]
  totalVotes: number
  voted: boolean
  anonymous: boolean
  resultsHidden: boolean
  hide_results_until: string | null
}

/**
 * createPoll cuts the list at this number without an error. Blank options are removed first, so
 * they take no place.
 */
const maxOptions = 10
const waitMs = 100
const wait = () => new Promise((resolve) => setTimeout(resolve, waitMs))

/**
 * The user's id is part of the key, so users who share a browser have separate polls. All the
 * conversations of one user lie in the same database.
 */
const keyOf = (userId: string): string => `parlivo-polls-v1/${userId}/db`

const readAll = (userId: string): Poll[] => listOf(fieldsOf(readLocalJson(keyOf(userId)))?.polls) as Poll[]

/**
 * Replaces the whole database, so callers must pass the polls of every conversation and not just
 * those of the one at hand.
 */
const writeAll = (userId: string, polls: readonly Poll[]): void =>
  writeLocal(keyOf(userId), JSON.stringify({ polls }))

/** Newest first */
export async function loadPolls(userId: string, conversationId: number): Promise<Poll[]> {
  await wait()
  // filter makes a new array, so the sort in place disturbs nothing else. createdAt comes from
  // toISOString, whose fixed width in UTC makes text order the same as time order.
  return readAll(userId)
    .filter((poll) => poll.conversationId === conversationId)
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt))
}

export async function createPoll(
  user: { id: string; name: string },
  conversationId: number,
  draft: PollDraft,
): Promise<Poll> {
  const now = new Date()
  // The base-36 text begins with "0.", which slice(2, 8) skips. A short fraction is filled up: 0.5
  // reads "0.i" and ends as "i00000".
  const random = Math.random().toString(36).slice(2, 8).padEnd(6, '0')
  const poll: Poll = {
    id: `poll-${now.getTime().toString(36)}${random}`,
    conversationId,
    senderId: user.id,
    senderName: user.name.trim() || 'Я',
    createdAt: now.toISOString(),
    question: draft.question.trim(),
    multiple: draft.multiple,
    anonymous: draft.anonymous ?? false,
    hide_results_until: draft.hide_results_until ?? null,
    options: draft.options
      .map((option) => option.trim())
      .filter(Boolean)
      .slice(0, maxOptions),
    votes: {},
  }
  await wait()
  // The list is read after the wait and written back with no await between, so another poll
  // created in this tab during the wait is not lost. votePoll keeps the same order.
  writeAll(user.id, [...readAll(user.id), poll])
  return poll
}

/** A choice that is made again is taken back. */
function votesAfter(poll: Poll, before: readonly number[], option: number): number[] {
  // With several choices allowed, [0, 2] and option 1 give [0, 1, 2], and option 1 again gives [0,
  // 2]. In a single-choice poll, [0] and option 2 give [2], and option 2 again gives an empty
  // list.
  const left = before.filter((one) => one !== option)
  if (left.length < before.length) return left
  return poll.multiple ? [...left, option].sort((a, b) => a - b) : [option]
}

/** Fails when this user has no such poll. */
export async function votePoll(
  userId: string,
  conversationId: number,
  pollId: string,
  option: number,
): Promise<Poll> {
  await wait()
  const polls = readAll(userId)
  const poll = polls.find((one) => one.id === pollId && one.conversationId === conversationId)
  // Thrown before anything is written, so the stored polls stay as they were.
  if (!poll) throw new Error('poll_not_found')
  // Replaces only this user's entry, in a copy; a first vote starts from an empty list.
  const votes = { ...poll.votes, [userId]: votesAfter(poll, poll.votes[userId] ?? [], option) }
  const voted = { ...poll, votes }
  writeAll(
    userId,
    polls.map((one) => (one === poll ? voted : one)),
  )
  return voted
}

export function buildPollView(poll: Poll, userId: string): PollView {
  // One list of choices for each user. Votes { a: [0, 2], b: [2] } on three options count as 1, 0
  // and 2; totalVotes is then 3, the number of choices and not of voters.
  const chosen = Object.values(poll.votes)
  const options = poll.options.map((text, index) => ({
    text,
    votes: chosen.filter((votes) => votes.includes(index)).length,
  }))
  // A copy, so that changing the view's list does not reach into the poll.
  const myVotes = [...(poll.votes[userId] ?? [])]
  return {
    id: poll.id,
    question: poll.question || 'Опрос',
    multiple: poll.multiple,
    options,
    myVotes,
    totalVotes: options.reduce((total, { votes }) => total + votes, 0),
    voted: myVotes.length > 0,
    anonymous: poll.anonymous ?? false,
    resultsHidden: isAhead(poll.hide_results_until),
    hide_results_until: poll.hide_results_until,
  }
}
