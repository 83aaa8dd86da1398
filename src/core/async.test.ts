// @vitest-environment node
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createLoader, createTurns } from './async'
import { endUserSession } from './session/generation'

/**
 * One resolver for each load in the order they began, so the length also counts the loads.
 */
let answers: ((names: string[]) => void)[]
let shown: string[]
const people = createLoader(async (isCurrent) => {
  const names = await new Promise<string[]>((resolve) => answers.push(resolve))
  if (isCurrent()) shown = names
})
beforeEach(() => {
  answers = []
  shown = []
})
/**
 * The zero timer lets the waiting promise callbacks run first, so the loader has begun its next
 * round or settled before the test goes on.
 */
const answer = async (which: number, names: string[]) => {
  answers[which]!(names)
  await new Promise((resolve) => setTimeout(resolve))
}

it('loads once more for all who ask during a load, and they wait for it', async () => {
  const first = people.load()
  // Both calls only set the same flag on the running load, which gives two loads in all, not
  // three.
  const others = Promise.all([people.load(), people.load()]).then(() => shown)
  await answer(0, ['Anna'])
  expect([shown, answers.length]).toEqual([['Anna'], 2])
  await answer(1, ['Anna', 'Ben'])
  expect(await others).toEqual(['Anna', 'Ben'])
  await first
  expect(answers).toHaveLength(2)
})

it('asks again instead of keeping an answer that is older than a change', async () => {
  const loading = people.load()
  shown = ['Ben']
  // Makes `isCurrent` false for load 0: its answer is dropped, 'Ben' stays, and load 1 is asked
  // for.
  people.outdate()
  await answer(0, ['Anna', 'Ben'])
  expect(shown).toEqual(['Ben'])
  await answer(1, ['Ben', 'Yanka'])
  await loading
  expect(shown).toEqual(['Ben', 'Yanka'])
})

it('lets nobody wait for the answers to the user before, nor see them', async () => {
  const before = people.load()
  // The first load no longer holds its session, so the next call starts its own instead of joining
  // it. Answer 1 therefore belongs to the new user, and answer 0 arrives late and is not shown.
  endUserSession()
  const loading = people.load()
  await answer(1, ['Maxim'])
  await loading
  await answer(0, ['secret'])
  await before
  expect([shown, answers.length]).toEqual([['Maxim'], 2])
})

it('begins nothing before what was asked for earlier has ended, or has had its whole time', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const turns = createTurns<string>(1000)
  const begun: string[] = []
  const take = (name: string, ms: number) =>
    turns.take('chat', async () => {
      begun.push(name)
      await new Promise((resolve) => setTimeout(resolve, ms))
    })
  void take('slow', 600)
  void take('without an answer', 60_000)
  void take('next', 0)
  // 'slow' ends at 600 ms; the second begins then and may hold the turn for 1000 ms, until 1600.
  // So 'next' has not begun at 1500 but has at 1700.
  await vi.advanceTimersByTimeAsync(1500)
  expect(begun).toEqual(['slow', 'without an answer'])
  await vi.advanceTimersByTimeAsync(200)
  expect(begun).toEqual(['slow', 'without an answer', 'next'])
})
