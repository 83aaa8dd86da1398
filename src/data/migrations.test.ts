// @vitest-environment node
import { beforeEach, expect, it } from 'vitest'
import { runMigrations, schemaMigrations } from './migrations'
import type { DatabaseConnection } from './sqlite/binding'
import { memorySqlite } from './sqlite/memory'

/**
 * Replaced before each test, so the helpers below work on the database of the test that is
 * running.
 */
let db: DatabaseConnection
beforeEach(async () => {
  db = await memorySqlite().open('test')
  await db.execute('PRAGMA foreign_keys = ON')
})

/**
 * Slicing by version works because the steps stand in order from 1 without a gap: slice(0, 12)
 * ends with step 12. The run also sets the format mark, so a later full run continues from there
 * instead of rebuilding.
 */
const upTo = (version: number) => runMigrations(db, schemaMigrations.slice(0, version))
const rows = async (statement: string) => (await db.query(statement)).values
/**
 * Count and maximum together show a log without gaps: 20 rows with a maximum of 20.
 */
const versions = () => rows('SELECT COUNT(*) AS count, MAX(version) AS last FROM _migrations')

/**
 * Uses columns that exist from step 12 on; thread_root_id comes with that step, so 12 is the
 * lowest version it can fill. The parents go in first because foreign keys are enforced.
 */
const fill = async () => {
  await db.execute(`
    INSERT INTO conversations (id, type, name, messages_synced_revision, created_at, updated_at)
      VALUES (1, 'group', 'Friends', 9, 'then', 'then');
    INSERT INTO messages (id, conversation_id, sender_id, content, created_at, thread_root_id)
      VALUES (5, 1, 'anna', 'Hi', 'then', 3);
    INSERT INTO message_attachments (id, message_id, media_id) VALUES (8, 5, 'photo');
    INSERT INTO media_cache (media_id, kind, local_path, cached_at) VALUES ('photo', 'thumbnail', 'a.jpg', 'then');
    INSERT INTO media_outbox (client_message_id, message_temp_id, conversation_id, sender_id, message_type,
      files_json, created_at) VALUES ('c1', 8000000000000001, 1, 'anna', 'image', '[]', 'then')`)
}

// Version 16 stands right before the step that rebuilds media_cache, and at 20 nothing is left to
// do.
it.each([12, 16, 20])('keeps everything of a database at version %i', async (version) => {
  await upTo(version)
  await fill()
  await runMigrations(db)

  expect(await versions()).toEqual([{ count: 20, last: 20 }])
  // From 12, pinned_at is added by step 15 and i_blocked by step 18, so the old row must show
  // their defaults, null and 0.
  expect(
    await rows(`SELECT name, messages_synced_revision, i_blocked, content, thread_root_id, pinned_at, media_id
      FROM conversations c JOIN messages m ON m.conversation_id = c.id JOIN message_attachments a ON a.message_id = m.id`),
  ).toEqual([
    {
      name: 'Friends',
      messages_synced_revision: 9,
      i_blocked: 0,
      content: 'Hi',
      thread_root_id: 3,
      pinned_at: null,
      media_id: 'photo',
    },
  ])
  expect(await rows('SELECT client_message_id FROM media_outbox')).toHaveLength(1)
  expect(await rows('SELECT kind, local_path FROM media_cache')).toEqual([
    { kind: 'thumbnail', local_path: 'a.jpg' },
  ])
  const cache = (kind: string) =>
    db.run("INSERT INTO media_cache (media_id, kind, local_path, cached_at) VALUES ('x', ?, 'b', 'now')", [
      kind,
    ])
  // Step 17 lets this kind in, while the rebuilt table must still refuse an unlisted one.
  await cache('sticker')
  await expect(cache('poster')).rejects.toThrow(/CHECK/)
})

it('builds a foreign database anew, also where its tables refer to each other', async () => {
  await db.execute(`
    CREATE TABLE conversations (id INTEGER PRIMARY KEY, title TEXT);
    CREATE TABLE "odd ""name""" (chat INTEGER REFERENCES conversations (id));
    INSERT INTO conversations VALUES (1, 'old'); INSERT INTO "odd ""name""" VALUES (1)`)
  await runMigrations(db)
  // An empty result, not an error, shows that the table was built again without its old row.
  expect(await rows('SELECT * FROM conversations')).toEqual([])
  expect(await rows("SELECT name FROM sqlite_master WHERE name LIKE 'odd%'")).toEqual([])
  expect(await rows('PRAGMA foreign_keys')).toEqual([{ foreign_keys: 1 }])
})

it('undoes a step that fails and takes it again at the next start', async () => {
  await upTo(11)
  await fillConversation()
  // The bad statement comes after the step's ALTER TABLE. Had that column stayed behind, the next
  // run would fail on adding it twice.
  const broken = schemaMigrations.map((step) =>
    step.version === 12 ? { ...step, statements: [...step.statements, 'SELECT nonsense'] } : step,
  )
  await expect(runMigrations(db, broken)).rejects.toThrow()
  expect(await versions()).toEqual([{ count: 11, last: 11 }])

  await runMigrations(db)
  expect(await versions()).toEqual([{ count: 20, last: 20 }])
  // The surviving row shows that the second run continued and did not rebuild.
  expect(await rows('SELECT id FROM conversations')).toEqual([{ id: 1 }])
})

const fillConversation = () =>
  db.run("INSERT INTO conversations (id, type, created_at, updated_at) VALUES (1, 'direct', 'then', 'then')")
