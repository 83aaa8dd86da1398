/*
 * Turns short lines into comments, threads them and writes the result as one line again, so that
 * each case reads as plain text.
 */
import { expect, it } from 'vitest'
import { commentThreads, firstComments, type CommentThread } from './commentThreads'
import type { PostComment } from './postsApi'

/** "b>a 3": comment b answers a and was written at minute 3. */
function comment(line: string): PostComment {
  // "c>b 1" gives id c, parent b and minute 1. Without ">" the parent is null, as a group that
  // matched nothing takes its default.
  const [, id = '', parent_id = null, minute = ''] = /^(\w+)(?:>(\w+))? ?(\d*)$/.exec(line) ?? []
  const created_at = minute && `2026-01-01T00:${minute.padStart(2, '0')}:00Z`
  return {
    id,
    parent_id,
    created_at,
    post_id: 'p',
    author: { id, name: id.toUpperCase() },
    text: id,
    reactions: [],
  }
}

/**
 * The name after the arrow is that of the comment answered directly, not of the thread's first
 * one.
 */
const written = (threads: CommentThread[]) =>
  threads
    .map(({ comment: { id }, replies }) =>
      replies.length ? `${id}: ${replies.map((reply) => `${reply.comment.id}→${reply.to}`).join(' ')}` : id,
    )
    .join(' | ')

it.each([
  ['the newest comment first, answers in the order they came', 'a 1, b 4, d>a 3, c>a 2', 'b | a: c→A d→A'],
  ['answers to answers, however deep', 'a 1, b>a 2, c>b 3, d>c 4, e>a 5', 'a: b→A c→B d→C e→A'],
  ['an answer that came before what it answers', 'c>b 1, b>a 2, a 3', 'a: c→B b→A'],
  ['nothing that hangs on a comment that is gone', 'a 1, c>b 2, d>c 3', 'a'],
  ['nothing that hangs on itself', 'a 1, b>c 2, c>b 3, d>b 4, e>e 5', 'a'],
  ['a comment without a time at the end', 'a, b 2', 'b | a'],
])('shows %s', (_, comments, threads) => {
  expect(written(commentThreads(comments.split(', ').map(comment)))).toBe(threads)
})

it('cuts threads after so many comments, answers included', () => {
  const threads = commentThreads(['a 1', 'b>a 2', 'c>a 3', 'd 4'].map(comment))
  // With 3, d takes one and a the second, which leaves room for b alone. A count beyond the last
  // comment shows everything.
  const cuts = [1, 2, 3, 4, 9].map((count) => written(firstComments(threads, count)))
  expect(cuts).toEqual(['d', 'd | a', 'd | a: b→A', 'd | a: b→A c→A', 'd | a: b→A c→A'])
})
