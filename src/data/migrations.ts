// The local database's schema, as the steps that built it. A step that has gone out is never changed: databases on
// people's devices stand at any of them.
import type { BatchEntry, DatabaseConnection } from './sqlite/binding'

/**
 * One step of the schema. stepOf turns it into batch entries, and runMigrations decides by its
 * version whether a database still needs it.
 */
export interface SchemaMigration {
  /**
   * Must be unique and grow along the list. It is the primary key of _migrations, and only the
   * highest applied number is compared: on a database at 20, a step added later with number 15
   * would never run.
   */
  version: number
  description: string
  /**
   * Run in this order, without bound values, in one batch with the row that logs the step. Later
   * statements may rely on earlier ones, as in step 12, where the index needs the column added
   * just before it.
   */
  statements: string[]
}

/**
 * Stored in _schema_meta when a database is built and compared exactly at each run. Changing this
 * text makes every existing database count as foreign: its tables are dropped and built empty,
 * unsent outbox rows included. For a change that should keep the data, add a step instead.
 */
const format = 'chat-cache-v1'

/**
 * New steps go at the end with the next number. An added column that is NOT NULL needs a default,
 * since SQLite must have a value for the rows already there. ADD COLUMN has no IF NOT EXISTS form,
 * so these steps cannot run twice and depend on the log being exact. Step 17 shows how to change a
 * constraint: create a second table, copy the rows by named columns, drop the old one, rename, and
 * create the indexes again, because they vanish with the dropped table. Messages, attachments and
 * reactions follow their conversation by cascade, but only while foreign keys are enforced.
 */
export const schemaMigrations: SchemaMigration[] = [
  {
    version: 1,
    description: 'core_chat_cache',
    statements: [
      `CREATE TABLE IF NOT EXISTS conversations (
        id INTEGER PRIMARY KEY,
        type TEXT NOT NULL,
        name TEXT,
        peer_user_id TEXT,
        unread_count INTEGER NOT NULL DEFAULT 0,
        is_pinned INTEGER NOT NULL DEFAULT 0,
        pin_order INTEGER,
        is_muted INTEGER NOT NULL DEFAULT 0,
        last_message_at TEXT,
        last_message_preview TEXT,
        last_message_photo_count INTEGER NOT NULL DEFAULT 0,
        last_message_video_count INTEGER NOT NULL DEFAULT 0,
        last_message_voice_count INTEGER NOT NULL DEFAULT 0,
        last_message_file_count INTEGER NOT NULL DEFAULT 0,
        last_message_sender_id TEXT,
        last_message_status TEXT,
        last_message_is_reply INTEGER NOT NULL DEFAULT 0,
        last_message_id INTEGER,
        last_message_type TEXT DEFAULT 'text',
        last_message_read_by_others INTEGER NOT NULL DEFAULT 0,
        last_message_is_listened INTEGER NOT NULL DEFAULT 0,
        history_revision INTEGER NOT NULL DEFAULT 0,
        messages_synced_revision INTEGER,
        community_id TEXT,
        channel_id TEXT,
        created_at TEXT NOT NULL,
        updated_at TEXT NOT NULL
      )`,
      'CREATE INDEX IF NOT EXISTS idx_conversations_type ON conversations (type)',
      'CREATE INDEX IF NOT EXISTS idx_conversations_list ON conversations (is_pinned DESC, last_message_at DESC)',
      `CREATE TABLE IF NOT EXISTS messages (
        id INTEGER PRIMARY KEY,
        conversation_id INTEGER NOT NULL,
        sender_id TEXT NOT NULL,
        sender_name TEXT,
        type TEXT NOT NULL DEFAULT 'text',
        content TEXT,
        status TEXT NOT NULL DEFAULT 'sent',
        is_edited INTEGER NOT NULL DEFAULT 0,
        is_forwarded INTEGER NOT NULL DEFAULT 0,
        forwarded_from_id TEXT,
        forwarded_from_name TEXT,
        created_at TEXT NOT NULL,
        client_message_id TEXT,
        duration_seconds REAL,
        waveform_peaks TEXT,
        transcript TEXT,
        media_size INTEGER,
        is_listened INTEGER NOT NULL DEFAULT 0,
        reply_to_id INTEGER,
        reply_to_sender_id TEXT,
        reply_to_sender_name TEXT,
        reply_to_body TEXT,
        reply_to_type TEXT,
        reply_to_has_attachments INTEGER NOT NULL DEFAULT 0,
        reply_to_attachment_type TEXT,
        reply_to_attachment_thumbnail TEXT,
        link_preview_url TEXT,
        link_preview_domain TEXT,
        link_preview_title TEXT,
        link_preview_description TEXT,
        link_preview_image TEXT,
        FOREIGN KEY (conversation_id) REFERENCES conversations (id) ON DELETE CASCADE
      )`,
      'CREATE INDEX IF NOT EXISTS idx_messages_conversation_id ON messages (conversation_id)',
      'CREATE INDEX IF NOT EXISTS idx_messages_created_at ON messages (conversation_id, created_at)',
      'CREATE INDEX IF NOT EXISTS idx_messages_client_message_id ON messages (client_message_id)',
      `CREATE TABLE IF NOT EXISTS message_attachments (
        id INTEGER PRIMARY KEY,
        message_id INTEGER NOT NULL,
        media_id TEXT NOT NULL,
        type TEXT NOT NULL DEFAULT 'file',
        file_name TEXT,
        mime_type TEXT,
        file_size INTEGER,
        width INTEGER,
        height INTEGER,
        duration_seconds REAL,
        thumbnail_media_id TEXT,
        is_video_circle INTEGER NOT NULL DEFAULT 0,
        FOREIGN KEY (message_id) REFERENCES messages (id) ON DELETE CASCADE
      )`,
      'CREATE INDEX IF NOT EXISTS idx_attachments_message_id ON message_attachments (message_id)',
      `CREATE TABLE IF NOT EXISTS message_reactions (
        message_id INTEGER NOT NULL,
        emoji TEXT NOT NULL,
        count INTEGER NOT NULL DEFAULT 0,
        self INTEGER NOT NULL DEFAULT 0,
        user_ids TEXT NOT NULL DEFAULT '[]',
        PRIMARY KEY (message_id, emoji),
        FOREIGN KEY (message_id) REFERENCES messages (id) ON DELETE CASCADE
      )`,
      'CREATE INDEX IF NOT EXISTS idx_reactions_message_id ON message_reactions (message_id)',
    ],
  },
  {
    version: 2,
    description: 'users_profiles_contacts',
    statements: [
      `CREATE TABLE IF NOT EXISTS users (
        id TEXT PRIMARY KEY,
        phone TEXT,
        first_name TEXT,
        last_name TEXT,
        nickname TEXT,
        avatar_media_id TEXT,
        profile_completed INTEGER DEFAULT 0,
        profile_visibility TEXT,
        name_visibility TEXT,
        nickname_visibility TEXT,
        phone_visibility TEXT,
        dm_visibility TEXT,
        avatar_visibility TEXT,
        cover_visibility TEXT,
        has_password INTEGER DEFAULT 0
      )`,
      `CREATE TABLE IF NOT EXISTS user_profiles (
        user_id TEXT PRIMARY KEY,
        first_name TEXT,
        last_name TEXT,
        nickname TEXT,
        phone TEXT,
        avatar_media_id TEXT,
        profile_completed INTEGER DEFAULT 0,
        updated_at TEXT NOT NULL
      )`,
      'CREATE INDEX IF NOT EXISTS idx_user_profiles_updated_at ON user_profiles (updated_at)',
      `CREATE TABLE IF NOT EXISTS contacts (
        user_id TEXT PRIMARY KEY,
        relationship TEXT NOT NULL DEFAULT 'none',
        local_alias TEXT,
        request_id INTEGER
      )`,
    ],
  },
  {
    version: 3,
    description: 'communities',
    statements: [
      `CREATE TABLE IF NOT EXISTS communities (
        id TEXT PRIMARY KEY,
        name TEXT NOT NULL,
        description TEXT,
        icon_url TEXT,
        is_public INTEGER DEFAULT 1,
        owner_id TEXT,
        created_at TEXT
      )`,
      `CREATE TABLE IF NOT EXISTS categories (
        id TEXT PRIMARY KEY,
        community_id TEXT NOT NULL,
        name TEXT NOT NULL,
        position INTEGER DEFAULT 0,
        created_at TEXT
      )`,
      'CREATE INDEX IF NOT EXISTS idx_categories_community ON categories (community_id)',
      `CREATE TABLE IF NOT EXISTS channels (
        id TEXT PRIMARY KEY,
        community_id TEXT NOT NULL,
        type TEXT NOT NULL DEFAULT 'text',
        name TEXT NOT NULL,
        position INTEGER DEFAULT 0,
        category_id TEXT,
        created_at TEXT
      )`,
      'CREATE INDEX IF NOT EXISTS idx_channels_community ON channels (community_id)',
      'CREATE INDEX IF NOT EXISTS idx_channels_category ON channels (category_id)',
      `CREATE TABLE IF NOT EXISTS roles (
        id TEXT PRIMARY KEY,
        community_id TEXT NOT NULL,
        name TEXT NOT NULL,
        color INTEGER DEFAULT 0,
        position INTEGER DEFAULT 0,
        permissions INTEGER DEFAULT 0,
        is_everyone INTEGER DEFAULT 0,
        mentionable INTEGER DEFAULT 0,
        show_separately INTEGER DEFAULT 0,
        created_at TEXT
      )`,
      'CREATE INDEX IF NOT EXISTS idx_roles_community ON roles (community_id)',
      `CREATE TABLE IF NOT EXISTS members (
        community_id TEXT NOT NULL,
        user_id TEXT NOT NULL,
        role_ids TEXT,
        nickname TEXT,
        joined_at TEXT,
        PRIMARY KEY (community_id, user_id)
      )`,
      `CREATE TABLE IF NOT EXISTS channel_overrides (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        channel_id TEXT NOT NULL,
        role_id TEXT,
        user_id TEXT,
        allow INTEGER DEFAULT 0,
        deny INTEGER DEFAULT 0
      )`,
    ],
  },
  {
    version: 4,
    description: 'outbox',
    statements: [
      `CREATE TABLE IF NOT EXISTS outbox (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        operation TEXT NOT NULL,
        payload TEXT NOT NULL,
        created_at TEXT NOT NULL,
        status TEXT NOT NULL DEFAULT 'pending',
        retry_count INTEGER DEFAULT 0,
        last_error TEXT
      )`,
      'CREATE INDEX IF NOT EXISTS idx_outbox_status ON outbox (status)',
      'CREATE INDEX IF NOT EXISTS idx_outbox_created ON outbox (created_at)',
    ],
  },
  {
    version: 5,
    description: 'media_cache_outbox_voice',
    statements: [
      `CREATE TABLE IF NOT EXISTS media_cache (
        media_id TEXT NOT NULL,
        kind TEXT NOT NULL DEFAULT 'full' CHECK (kind IN ('thumbnail', 'full')),
        local_path TEXT NOT NULL,
        mime_type TEXT,
        file_size INTEGER,
        cached_at TEXT NOT NULL,
        PRIMARY KEY (media_id, kind)
      )`,
      'CREATE INDEX IF NOT EXISTS idx_media_cache_cached_at ON media_cache (cached_at ASC)',
      'CREATE INDEX IF NOT EXISTS idx_media_cache_mime ON media_cache (mime_type)',
      `CREATE TABLE IF NOT EXISTS media_outbox (
        client_message_id TEXT PRIMARY KEY,
        message_temp_id INTEGER NOT NULL,
        conversation_id INTEGER NOT NULL,
        sender_id TEXT NOT NULL,
        sender_name TEXT,
        caption TEXT,
        reply_to_message_id INTEGER,
        message_type TEXT NOT NULL,
        files_json TEXT NOT NULL,
        status TEXT NOT NULL DEFAULT 'pending',
        created_at TEXT NOT NULL,
        last_error TEXT,
        retries INTEGER NOT NULL DEFAULT 0,
        duration_seconds REAL,
        waveform_peaks TEXT
      )`,
      'CREATE INDEX IF NOT EXISTS idx_media_outbox_pending ON media_outbox (status, created_at ASC)',
      `CREATE TABLE IF NOT EXISTS voice_cache (
        message_id INTEGER PRIMARY KEY,
        conversation_id INTEGER NOT NULL,
        local_path TEXT NOT NULL,
        mime_type TEXT,
        file_size INTEGER,
        cached_at TEXT NOT NULL
      )`,
      'CREATE INDEX IF NOT EXISTS idx_voice_cache_cached_at ON voice_cache (cached_at ASC)',
    ],
  },
  {
    version: 6,
    description: 'presence_voice_volumes',
    statements: [
      `CREATE TABLE IF NOT EXISTS user_presence (
        user_id TEXT PRIMARY KEY,
        is_online INTEGER NOT NULL DEFAULT 0,
        last_seen_at TEXT,
        updated_at TEXT NOT NULL
      )`,
      `CREATE TABLE IF NOT EXISTS user_voice_volumes (
        user_id TEXT PRIMARY KEY,
        volume INTEGER NOT NULL,
        updated_at TEXT NOT NULL
      )`,
      'CREATE INDEX IF NOT EXISTS idx_user_voice_volumes_updated_at ON user_voice_volumes (updated_at)',
      `CREATE TABLE IF NOT EXISTS user_screen_share_volumes (
        user_id TEXT PRIMARY KEY,
        volume INTEGER NOT NULL,
        updated_at TEXT NOT NULL
      )`,
      `CREATE INDEX IF NOT EXISTS idx_user_screen_share_volumes_updated_at
        ON user_screen_share_volumes (updated_at)`,
    ],
  },
  {
    version: 7,
    description: 'user_profiles_is_bot',
    statements: ['ALTER TABLE user_profiles ADD COLUMN is_bot INTEGER NOT NULL DEFAULT 0'],
  },
  {
    version: 8,
    description: 'messages_reply_quote',
    statements: [
      'ALTER TABLE messages ADD COLUMN reply_to_quote TEXT',
      'ALTER TABLE messages ADD COLUMN reply_to_quote_stale INTEGER NOT NULL DEFAULT 0',
      'ALTER TABLE messages ADD COLUMN reply_to_deleted INTEGER NOT NULL DEFAULT 0',
    ],
  },
  {
    version: 9,
    description: 'conversations_peer_deleted',
    statements: [
      'ALTER TABLE conversations ADD COLUMN peer_deleted INTEGER NOT NULL DEFAULT 0',
      'ALTER TABLE conversations ADD COLUMN peer_is_bot INTEGER NOT NULL DEFAULT 0',
    ],
  },
  {
    version: 10,
    description: 'conversations_avatar_media_id',
    statements: ['ALTER TABLE conversations ADD COLUMN avatar_media_id TEXT'],
  },
  {
    version: 11,
    description: 'conversations_last_message_sender_name',
    statements: ['ALTER TABLE conversations ADD COLUMN last_message_sender_name TEXT'],
  },
  {
    version: 12,
    description: 'messages_thread_root_id',
    statements: [
      'ALTER TABLE messages ADD COLUMN thread_root_id INTEGER',
      'CREATE INDEX IF NOT EXISTS idx_messages_thread_root ON messages (conversation_id, thread_root_id)',
    ],
  },
  {
    version: 13,
    description: 'messages_mentions_json',
    statements: ['ALTER TABLE messages ADD COLUMN mentions_json TEXT'],
  },
  {
    version: 14,
    description: 'conversations_last_reaction',
    statements: [
      'ALTER TABLE conversations ADD COLUMN last_reaction_emoji TEXT',
      'ALTER TABLE conversations ADD COLUMN last_reaction_user_name TEXT',
      'ALTER TABLE conversations ADD COLUMN last_reaction_message_kind TEXT',
      'ALTER TABLE conversations ADD COLUMN last_reaction_preview TEXT',
      'ALTER TABLE conversations ADD COLUMN last_reaction_at TEXT',
    ],
  },
  {
    version: 15,
    description: 'messages_pinned',
    statements: [
      'ALTER TABLE messages ADD COLUMN pinned_at TEXT',
      'ALTER TABLE messages ADD COLUMN pinned_by TEXT',
      `CREATE INDEX IF NOT EXISTS idx_messages_pinned ON messages (conversation_id, pinned_at)
        WHERE pinned_at IS NOT NULL`,
    ],
  },
  {
    version: 16,
    description: 'messages_post_share_json',
    statements: ['ALTER TABLE messages ADD COLUMN post_share_json TEXT'],
  },
  {
    version: 17,
    description: 'media_cache_sticker_kind',
    // SQLite cannot widen a check in place.
    statements: [
      `CREATE TABLE media_cache_new (
        media_id TEXT NOT NULL,
        kind TEXT NOT NULL DEFAULT 'full' CHECK (kind IN ('thumbnail', 'full', 'sticker')),
        local_path TEXT NOT NULL,
        mime_type TEXT,
        file_size INTEGER,
        cached_at TEXT NOT NULL,
        PRIMARY KEY (media_id, kind)
      )`,
      `INSERT INTO media_cache_new (media_id, kind, local_path, mime_type, file_size, cached_at)
        SELECT media_id, kind, local_path, mime_type, file_size, cached_at FROM media_cache`,
      'DROP TABLE media_cache',
      'ALTER TABLE media_cache_new RENAME TO media_cache',
      'CREATE INDEX IF NOT EXISTS idx_media_cache_cached_at ON media_cache (cached_at ASC)',
      'CREATE INDEX IF NOT EXISTS idx_media_cache_mime ON media_cache (mime_type)',
    ],
  },
  {
    version: 18,
    description: 'conversations_block_flags',
    statements: [
      'ALTER TABLE conversations ADD COLUMN peer_blocked INTEGER NOT NULL DEFAULT 0',
      'ALTER TABLE conversations ADD COLUMN i_blocked INTEGER NOT NULL DEFAULT 0',
    ],
  },
  {
    version: 19,
    description: 'community_cache_fields',
    statements: [
      'ALTER TABLE communities ADD COLUMN cover_id TEXT',
      'ALTER TABLE channels ADD COLUMN discussion_channel_id TEXT',
      'ALTER TABLE members ADD COLUMN cover_id TEXT',
    ],
  },
  {
    version: 20,
    description: 'messages_link_preview_json',
    statements: ['ALTER TABLE messages ADD COLUMN link_preview_json TEXT'],
  },
]

/**
 * Holds the format mark that isOurs looks for. Without this table a database counts as not ours.
 */
const createMeta = 'CREATE TABLE IF NOT EXISTS _schema_meta (key TEXT PRIMARY KEY, value TEXT NOT NULL)'
/**
 * One row for each applied step. The primary key refuses a second row for the same version, so a
 * step that ran twice by mistake would fail instead of being logged again.
 */
const createLog =
  'CREATE TABLE IF NOT EXISTS _migrations (version INTEGER PRIMARY KEY, applied_at TEXT NOT NULL)'

/**
 * Puts the log row behind the step's own statements, in the same batch, so a version is recorded
 * only together with its changes. Step 12 gives three entries: the ALTER TABLE, the CREATE INDEX,
 * and the INSERT with 12 and the time. The time is taken from the device's clock when the entries
 * are made, not when they run, so in a fresh build all steps carry nearly the same one.
 */
const stepOf = ({ version, statements }: SchemaMigration): BatchEntry[] => [
  ...statements.map((statement) => ({ statement })),
  {
    statement: 'INSERT INTO _migrations (version, applied_at) VALUES (?, ?)',
    values: [version, new Date().toISOString()],
  },
]

/**
 * Tells whether the steps can be continued on this database or it has to be built anew. A wrong
 * false costs the user all local data, because runMigrations then drops every table.
 */
async function isOurs(db: DatabaseConnection): Promise<boolean> {
  // Looks in SQLite's own catalogue first, since selecting from a table that does not exist is an
  // error, not an empty result.
  const tables = await db.query("SELECT name FROM sqlite_master WHERE name = '_schema_meta'")
  // A brand-new database ends here, as does one made under another schema without this table.
  if (!tables.values.length) return false
  const marks = await db.query<{ value: string }>("SELECT value FROM _schema_meta WHERE key = 'format'")
  // Without a row for the key this is false, just as with a different value.
  return marks.values.some(({ value }) => value === format)
}

/**
 * Brings the schema up to date, step by step. A new database, and one without the mark of the format, is built in one go,
 * whole or not at all: its user is waiting.
 */
export async function runMigrations(db: DatabaseConnection, migrations = schemaMigrations): Promise<void> {
  // Dropping and building are two separate batches. If the build fails after the drop, the
  // database is left without the mark, so the next start comes through here again and begins from
  // nothing.
  if (!(await isOurs(db))) {
    // Leftover tables have to go first. The steps use CREATE TABLE IF NOT EXISTS, so an old
    // conversations table with only id and title would be kept, and the index on its missing type
    // column would then fail.
    await dropAllTables(db)
    // The two bookkeeping tables come first because the entries of each step insert into
    // _migrations. The mark comes last, after the whole list of steps. With the full list, the log
    // then holds versions 1 to 20 and the next run finds nothing to do.
    await db.runBatch([
      { statement: createMeta },
      { statement: createLog },
      ...migrations.flatMap(stepOf),
      { statement: "INSERT INTO _schema_meta (key, value) VALUES ('format', ?)", values: [format] },
    ])
    return
  }
  // MAX over an empty log still gives one row, with null as its version. That null and a missing
  // row both become 0 below, so every step would count as new.
  const applied = await db.query<{ version: number }>('SELECT MAX(version) AS version FROM _migrations')
  const current = applied.values[0]?.version ?? 0
  // Each step gets its own batch and is awaited before the next, as later steps build on the
  // tables and columns of earlier ones. A failure leaves the loop and reaches the caller, while
  // the steps before it stay applied. From version 16 the steps 17 to 20 run; if 18 fails, the log
  // ends at 17 and the next start takes up 18 again. Where the database is already further than
  // the list, nothing happens.
  for (const step of migrations) if (step.version > current) await db.runBatch(stepOf(step))
}

/**
 * Removes the bookkeeping tables along with the data, so the next runMigrations no longer finds
 * the mark and builds everything anew. Indexes disappear with their tables and need no statement
 * of their own. Foreign keys are enforced afterwards, whatever the connection's setting was before
 * the call.
 */
export async function dropAllTables(db: DatabaseConnection): Promise<void> {
  // SQLite's internal tables are left out because it refuses to drop them. One of them,
  // sqlite_sequence, exists here because outbox and channel_overrides use AUTOINCREMENT.
  const tables = await db.query<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
  )
  // An older schema may have references without a cascade, which would refuse to lose their parent table.
  await db.execute('PRAGMA foreign_keys = OFF')
  try {
    // With enforcement off the tables can go in whatever order the catalogue lists them. Names may
    // come from a foreign database, so quotes inside them are doubled: a table called odd "name"
    // is dropped as "odd ""name""".
    await db.runBatch(
      tables.values.map(({ name }) => ({
        statement: `DROP TABLE IF EXISTS "${name.replaceAll('"', '""')}"`,
      })),
    )
  } finally {
    // Also runs when a drop fails. Otherwise the connection would go on without enforcement, and
    // deleting a conversation would leave its messages behind.
    await db.execute('PRAGMA foreign_keys = ON')
  }
}
