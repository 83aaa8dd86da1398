// What the rest of the app asks of SQLite, wherever it runs: in the page's worker, in the phone's plugin, in tests.

export type SqlValue = string | number | null
export type SqlRow = Record<string, SqlValue>

export interface BatchEntry {
  statement: string
  /** One list of values, or a list of such lists: then the statement runs once for each of them */
  values?: SqlValue[] | SqlValue[][]
}

export interface DatabaseConnection {
  /** Rows are records keyed by column name; `Row` says which columns the statement selects. */
  query<Row extends object = SqlRow>(statement: string, values?: SqlValue[]): Promise<{ values: Row[] }>
  run(statement: string, values?: SqlValue[]): Promise<void>
  /** For statements that a transaction would refuse or ignore, such as PRAGMA */
  execute(statement: string): Promise<void>
  /** One round trip for all entries; in a transaction either all of them count or none. */
  runBatch(entries: BatchEntry[], inTransaction?: boolean): Promise<void>
  isOpen(): Promise<boolean>
  close(): Promise<void>
}

export interface SqliteBinding {
  /** Opens the database of this name and makes it when there is none. Fails when it is open elsewhere. */
  open(name: string): Promise<DatabaseConnection>
  exists(name: string): Promise<boolean>
  /** The names of all there are */
  names(): Promise<string[]>
  /** Removes a closed database with everything that belongs to it; nothing happens when there is none. */
  delete(name: string): Promise<void>
}

/** The runs of an entry. One with placeholders and an empty list has nothing to write, and must not write NULLs. */
export function runsOf({ statement, values = [] }: BatchEntry): SqlValue[][] {
  if (!values.length) return statement.includes('?') ? [] : [[]]
  return Array.isArray(values[0]) ? (values as SqlValue[][]) : [values as SqlValue[]]
}
