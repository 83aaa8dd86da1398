/*
 * Lets a save overtake a second load and checks that the load's late answer, still 'friends', does
 * not undo 'nobody': the save moves `changes` on by two, so the count that load remembered no
 * longer matches.
 */
import { expect, it } from 'vitest'
import { fakeService, held, type Reply } from '@/core/session/fakeService'
import { useSteamVisibility } from './useSteamVisibility'

it('keeps a choice that was made while the account was read once more', async () => {
  const answers: (Reply | Promise<Reply>)[] = []
  fakeService(({ call }) => (call.startsWith('GET') ? answers.shift()! : { status: 200 }))
  const account: Reply = { status: 200, body: { link: { steam_id: '1' }, games_visibility: 'friends' } }
  const late = held<Reply>()
  answers.push(account, late.promise)

  const { steam, load, save } = useSteamVisibility()
  await load()
  const again = load()
  await save('games', 'nobody')
  late.give(account)
  await again
  expect(steam.value?.games).toBe('nobody')
})
