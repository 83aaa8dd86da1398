/*
 * Runs the phone's binding against a fake plugin that keeps its files as a set of names and logs
 * calls in one list, so that a test can compare both what was asked and in which order. The fake
 * and the tests share one state object, which is emptied before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { memoryFiles } from '@/core/platform/memoryFiles'
import { provideDeviceFiles } from '@/core/platform/files'
import { binding } from './phone'

/**
 * Hoisted because the mock's factory runs while the imports load, before an ordinary constant of
 * this file would have its value.
 */
const phone = vi.hoisted(() => ({ calls: [] as string[], files: new Set<string>(), broken: false }))

vi.mock('@capacitor-community/sqlite', () => {
  const connection = (name: string) => ({
    async open() {
      if (phone.broken) throw new Error('not a database')
      phone.files.add(name)
    },
    isDBOpen: async () => ({ result: false }),
    query: async (statement: string) => void phone.calls.push(statement),
    executeSet: async (set: { statement: string; values: unknown[] }[]) => {
      if (!set.length) throw new Error('Must provide a non-empty set')
      // Shows up as an extra entry in the log if a DELETE arrives without the comment that the
      // binding puts before it.
      if (set.some(({ statement }) => statement.startsWith('DELETE'))) phone.calls.push('reads the schema')
      phone.calls.push(JSON.stringify(set.map(({ values }) => values)))
    },
    async delete() {
      phone.calls.push('delete')
      if (phone.broken) throw new Error('not a database')
      phone.files.delete(name)
    },
  })
  class SQLiteConnection {
    checkConnectionsConsistency = async () => ({ result: false })
    isConnection = async () => ({ result: false })
    isDatabase = async (name: string) => ({ result: phone.files.has(name) })
    getDatabaseList = async () => ({ values: [...phone.files].map((name) => `${name}SQLite.db`) })
    createConnection = async (name: string) => connection(name)
    closeConnection = async () => void phone.calls.push('forget')
  }
  return { CapacitorSQLite: {}, SQLiteConnection }
})

beforeEach(() => {
  phone.calls = []
  phone.files.clear()
  phone.broken = false
})

it('hands every run of a batch over with its own values, and nothing when there is nothing to write', async () => {
  const database = await binding.open('a')
  // Opening has already logged its journal_mode query.
  phone.calls = []
  await database.runBatch([{ statement: 'INSERT INTO t VALUES (?)', values: [] }])
  await database.runBatch([
    {
      statement: 'INSERT INTO t VALUES (?, ?)',
      values: [
        ['x', 1],
        ['[y]', null],
      ],
    },
    { statement: 'DELETE FROM t' },
    { statement: 'INSERT INTO t VALUES (?)', values: [] },
  ])
  // One call carries three runs: two rows and the DELETE with its empty list. The INSERT with no
  // values adds none, and the first batch never reaches the plugin, which would throw on an empty
  // set.
  expect(phone.calls).toEqual(['[["x",1],["[y]",null],[]]'])
})

it('folds the log into the file before it deletes it, and deletes a broken file too', async () => {
  await binding.delete('a')
  expect(phone.calls).toEqual([])

  phone.files.add('a')
  for (const name of await binding.names()) await binding.delete(name)
  // The second entry is the switch of the journal mode, which has to come before the delete.
  expect(phone.calls).toEqual([
    expect.stringContaining('wal_checkpoint'),
    expect.anything(),
    'delete',
    'forget',
  ])

  // Turns 'aSQLite.db' back into 'a'; the '-wal' path becomes 'a-wal', which the set does not
  // hold.
  const remove = async (path: string) => void phone.files.delete(path.replace('SQLite.db', ''))
  provideDeviceFiles({ ...memoryFiles(), remove })
  phone.files.add('a')
  phone.broken = true
  await binding.delete('a')
  expect(await binding.exists('a')).toBe(false)
})
