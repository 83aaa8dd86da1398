// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { isPhone } from '@/core/platform/device'
import {
  databaseNameFor,
  deleteDatabase,
  getDatabase,
  hasCache,
  initDatabase,
  noCacheConnection,
  onLateCache,
  unbindDatabase,
  useSqlite,
} from './database'
import type { DatabaseConnection, SqliteBinding } from './sqlite/binding'
import { memorySqlite } from './sqlite/memory'

vi.mock('@/core/platform/device', () => ({ isPhone: vi.fn(() => true) }))

let sqlite: SqliteBinding
let asked: string[]
let opened: DatabaseConnection[]

/** Openings that wait here until the device gets to them */
let hanging: Map<string, Promise<void>>
const hang = (userId: string) => {
  let goOn = () => {}
  hanging.set(databaseNameFor(userId), new Promise((resolve) => (goOn = resolve)))
  return goOn
}
const hangWhileOpening = async (userId: string) => {
  const goOn = hang(userId)
  void initDatabase(userId)
  await vi.waitFor(() => expect(asked).toContain(databaseNameFor(userId)))
  return goOn
}

beforeEach(() => {
  unbindDatabase()
  sqlite = memorySqlite()
  asked = []
  opened = []
  hanging = new Map()
  const { open } = sqlite
  sqlite.open = async (name) => {
    asked.push(name)
    await hanging.get(name)
    const connection = await open(name)
    opened.push(connection)
    return connection
  }
  useSqlite(sqlite)
  vi.mocked(isPhone).mockReturnValue(true)
})
afterEach(() => vi.useRealTimers())

const remember = async (word: string) => {
  const database = await getDatabase()
  await database.run("INSERT INTO user_profiles (user_id, nickname, updated_at) VALUES ('x', ?, 'now')", [
    word,
  ])
}
const remembered = async () =>
  (await (await getDatabase()).query('SELECT nickname FROM user_profiles')).values.map((row) => row.nickname)

it('keeps one database for each user and leaves nothing behind after a sign-out', async () => {
  expect(databaseNameFor('+7 900')).toBe('parlivo_messenger__7_900')
  await initDatabase('anna')
  await remember('of anna')
  unbindDatabase()
  await initDatabase('anna')
  expect(await remembered()).toEqual(['of anna'])

  const deletion = deleteDatabase('anna')
  expect(await getDatabase()).toBe(noCacheConnection) // a late writer must not make the file anew
  await deletion
  expect(await sqlite.names()).toEqual([])
  await initDatabase('ben')
  expect(await remembered()).toEqual([])
})

it('deletes what the last user and older builds have left, and nothing of others', async () => {
  for (const name of ['parlivo_messenger', databaseNameFor('anna'), 'somebody_elses']) await sqlite.open(name)
  await initDatabase('ben')
  await vi.waitFor(async () =>
    expect(await sqlite.names()).toEqual(['somebody_elses', databaseNameFor('ben')]),
  )
})

it('leaves theirs to somebody who comes back while it is looking for what others have left', async () => {
  await initDatabase('anna')
  await remember('of anna')
  unbindDatabase()
  const { names } = sqlite
  const looked = vi.spyOn(sqlite, 'names').mockImplementationOnce(async () => {
    const found = await names()
    await initDatabase('anna')
    return found
  })
  await initDatabase('ben')
  await vi.waitFor(async () => expect(await names()).toEqual([databaseNameFor('anna')]))
  expect(looked).toHaveBeenCalledTimes(2)
  expect(await remembered()).toEqual(['of anna'])
})

it('never gives a connection that comes late to the next user', async () => {
  const goOn = await hangWhileOpening('anna')
  const annaReads = getDatabase()
  const deletion = deleteDatabase('anna')
  await initDatabase('ben')
  await remember('of ben')

  goOn()
  await deletion
  expect(await annaReads).toBe(noCacheConnection)
  expect(await remembered()).toEqual(['of ben'])
  expect(await Promise.all(opened.map((connection) => connection.isOpen()))).toEqual([true, false])
  expect(await sqlite.exists(databaseNameFor('anna'))).toBe(false)
})

it('has a database for a user who comes back while it was still being opened for the last time', async () => {
  vi.mocked(isPhone).mockReturnValue(false)
  const goOn = await hangWhileOpening('anna')
  const deletion = deleteDatabase('anna')
  const back = initDatabase('anna')
  goOn()
  await Promise.all([deletion, back])
  await remember('again')
  expect(await remembered()).toEqual(['again'])
})

it('has a database for a user who comes back while the last one was still being closed', async () => {
  await initDatabase('anna')
  const { close } = opened[0]!
  opened[0]!.close = () => new Promise((resolve) => setTimeout(resolve, 20)).then(close)
  const deletion = deleteDatabase('anna')
  await initDatabase('anna')
  await remember('again')
  await deletion
  expect(await remembered()).toEqual(['again'])
})

it('goes on without a cache while a phone takes too long, and has it once it is there', async () => {
  vi.useFakeTimers()
  const late = vi.fn()
  onLateCache(late)
  const goOn = hang('anna')
  const start = initDatabase('anna')
  await vi.advanceTimersByTimeAsync(15_000)
  await start
  expect(await hasCache()).toBe(false) // nobody else waits for it that long

  goOn()
  await vi.waitFor(async () => expect(await getDatabase()).toBe(opened[0]))
  expect(opened).toHaveLength(1)
  expect(late).toHaveBeenCalledOnce()
})

it('opens again what the phone closed while the app was away', async () => {
  await initDatabase('anna')
  await remember('before')
  await opened[0]?.close()
  expect(await Promise.all([remembered(), remembered()])).toEqual([['before'], ['before']])
  expect(opened).toHaveLength(2)
})

it('goes without a cache in a browser that cannot open one, until the next user signs in', async () => {
  vi.mocked(isPhone).mockReturnValue(false)
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const open = vi.spyOn(sqlite, 'open').mockRejectedValueOnce(new Error('locked by another tab'))
  await initDatabase('anna')
  expect(await hasCache()).toBe(false)
  expect(await getDatabase()).toBe(noCacheConnection)
  expect(open).toHaveBeenCalledTimes(1)
  expect(warn).toHaveBeenCalledTimes(1)
  await initDatabase('ben')
  expect(await hasCache()).toBe(true)
})

it('empties a database that the device does not delete', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await initDatabase('anna')
  await remember('secret')
  vi.spyOn(sqlite, 'delete').mockRejectedValue(new Error('busy'))
  await deleteDatabase()
  const left = await sqlite.open(databaseNameFor('anna'))
  await expect(left.query('SELECT * FROM user_profiles')).rejects.toThrow(/no such table/)
})
