// SQLite's own WebAssembly build at work on one open database: in the page's worker, and in memory for tests.
import type { Database } from '@sqlite.org/sqlite-wasm'
import { runsOf, type BatchEntry, type SqlValue } from './binding'
import type { EngineCall, Rows } from './connection'

const noRows: Rows = { columns: [], rows: [] }

export function perform(database: Database, call: EngineCall): Rows {
  if ('query' in call) return query(database, call.query, call.values)
  if ('execute' in call) database.exec(call.execute)
  else if (call.inTransaction) database.transaction(() => runAll(database, call.batch))
  else runAll(database, call.batch)
  return noRows
}

function query(database: Database, statement: string, values: SqlValue[]): Rows {
  const prepared = database.prepare(statement)
  try {
    if (values.length) prepared.bind(values)
    const rows: SqlValue[][] = []
    while (prepared.step()) rows.push(prepared.get([]) as SqlValue[])
    return { columns: prepared.getColumnNames(), rows }
  } finally {
    prepared.finalize()
  }
}

function runAll(database: Database, entries: BatchEntry[]): void {
  for (const entry of entries) {
    const runs = runsOf(entry)
    if (!runs.length) continue
    const prepared = database.prepare(entry.statement)
    try {
      for (const values of runs) {
        if (values.length) prepared.bind(values)
        prepared.stepReset()
      }
    } finally {
      prepared.finalize()
    }
  }
}
