/**
 * Inserts a row or changes the stored one in place. Never INSERT OR REPLACE: that deletes the stored row first, and with
 * it everything that hangs on it. `merged` says what a column becomes instead of the new value; false keeps the old one.
 */
export function upsertInto<Column extends string>(
  table: string,
  columns: readonly Column[],
  merged: Partial<Record<Column, string | false>>,
): string {
  const changes = columns
    .filter((column) => column !== 'id' && merged[column] !== false)
    .map((column) => `${column} = ${merged[column] || `excluded.${column}`}`)
  return `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${placeholders(columns)})
    ON CONFLICT (id) DO UPDATE SET ${changes.join(', ')}`
}

export const placeholders = (values: readonly unknown[]): string => values.map(() => '?').join(', ')
