// The connection over a SQLite engine, wherever the engine's calls are performed.
import type { BatchEntry, DatabaseConnection, SqlRow, SqlValue } from './binding'

/** Rows travel as plain lists under one list of column names, so that a page of messages is one small message. */
export interface Rows {
  columns: string[]
  rows: SqlValue[][]
}

export type EngineCall =
  | { query: string; values: SqlValue[] }
  | { batch: BatchEntry[]; inTransaction: boolean }
  | { execute: string }

export interface EngineAccess {
  perform(call: EngineCall): Promise<Rows>
  isOpen(): boolean
  close(): Promise<void>
}

export function connectionOver(engine: EngineAccess): DatabaseConnection {
  const run = async (batch: BatchEntry[], inTransaction: boolean) => {
    await engine.perform({ batch, inTransaction })
  }
  return {
    async query<Row extends object>(query: string, values: SqlValue[] = []) {
      const { columns, rows } = await engine.perform({ query, values })
      const record = (row: SqlValue[]) => {
        const fields: SqlRow = {}
        for (const [index, value] of row.entries()) fields[columns[index]!] = value
        return fields as Row
      }
      return { values: rows.map(record) }
    },
    run: (statement, values) => run([{ statement, values }], false),
    runBatch: (entries, inTransaction = true) => run(entries, inTransaction),
    async execute(statement) {
      await engine.perform({ execute: statement })
    },
    isOpen: async () => engine.isOpen(),
    close: () => engine.close(),
  }
}
