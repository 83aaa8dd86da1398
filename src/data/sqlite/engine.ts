// SQLite's own WebAssembly build at work on one open database: in the page's worker, and in memory for tests.
import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { runsOf, type BatchEntry, type SqlValue } from './binding'
import type { EngineCall, Rows } from './connection'

const noRows: Rows = { columns: [], rows: [] }

export function perform(sqlite: Sqlite3Static, database: Database, call: EngineCall): Rows {
  if ('query' in call) return query(sqlite, database, call.query, call.values)
  if ('execute' in call) database.exec(call.execute)
  else if (call.inTransaction) database.transaction(() => runAll(database, call.batch))
  else runAll(database, call.batch)
  return noRows
}

/** A row's values, without the checks of the engine's own reader: those take most of the time of a wide row. */
function readRow({ capi, wasm }: Sqlite3Static, { pointer, columnCount }: PreparedStatement): SqlValue[] {
  const { sqlite3_column_type: typeOf, sqlite3_column_double: numberAt } = wasm.exports
  return Array.from({ length: columnCount }, (_, column) => {
    const type: number = typeOf(pointer, column)
    if (type === capi.SQLITE_NULL) return null
    return type === capi.SQLITE_TEXT ? capi.sqlite3_column_text(pointer!, column) : numberAt(pointer, column)
  })
}

function query(sqlite: Sqlite3Static, database: Database, statement: string, values: SqlValue[]): Rows {
  const prepared = database.prepare(statement)
  try {
    if (values.length) prepared.bind(values)
    const rows: SqlValue[][] = []
    while (prepared.step()) rows.push(readRow(sqlite, prepared))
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
