/*
 * Builds the tables, indexes and triggers on the connection it is given, in three steps that
 * depend on each other: the base tables, then the missing columns of `messages`, then everything
 * that may refer to those columns. Every CREATE has IF NOT EXISTS and columns are compared first,
 * so the same steps fit an empty database and one that already has some of the parts. A part that
 * exists is left as it is, even if its definition here differs. The function opens no transaction
 * of its own, so whether a failure undoes the earlier steps is up to the caller.
 */
import type { Connection } from '@/platform/storage/database';
import { RATCHET_TABLE } from './sealedSessionStore';

/**
 * Creates an account's database as it is in the first release. Until that release, add and change
 * tables and columns here. Afterwards, never edit this file, but add each change to `LATER_STEPS`
 * in `accountDatabase.ts`. CONTRIBUTING.md says how.
 *
 * Device links and backups copy rows under the names of these tables and columns, so the names
 * can't change.
 */
export async function makeFirstRelease(connection: Connection): Promise<void> {
  // Has to run first. For a table that doesn't exist, `table_info` returns no rows, and the ALTER
  // TABLE below would fail.
  await connection.execute(MESSAGES);
  // Read after the table surely exists. A new database lists the 17 columns of `MESSAGES` here, an
  // older one whatever it was created with and has gained since.
  const columns = await connection.all<{ name: string }>('PRAGMA table_info(messages)');
  for (const [name, type] of Object.entries(LATER_COLUMNS)) {
    // SQLite has no IF NOT EXISTS for columns, and adding one twice is an error. A table that
    // already has `ext_json` and `edited_at` gets only `revoked_at` and `forward_count`, while a
    // new table gets all four.
    if (columns.some((column) => column.name === name)) continue;
    // Names can't be bound as parameters, so they are put into the SQL, which is fine only for
    // constants like these. Rows that exist already get NULL in the new column. A type with NOT
    // NULL would therefore also need a default.
    await connection.execute(`ALTER TABLE messages ADD COLUMN ${name} ${type}`);
  }
  // Comes after the loop because the trigger `copies_of_deleted` reads `revoked_at`, which a new
  // database has only by then. The texts are joined with just a space, so each must end its last
  // statement with a semicolon.
  await connection.execute(`${OTHER_TABLES} ${COPIES}`);
}

/**
 * Times are ISO texts, so comparing and sorting them as text gives their order in time. `content`
 * may be NULL because a message deleted on this device keeps its row but loses its text. The first
 * index serves reading a conversation from its newest message backwards.
 */
const MESSAGES = `
  CREATE TABLE IF NOT EXISTS messages (
    id TEXT PRIMARY KEY,
    conversation_id TEXT NOT NULL,
    sender_device_id TEXT NOT NULL,
    sender_user_id TEXT NOT NULL,
    sender_name TEXT,
    content TEXT,
    message_type TEXT NOT NULL,
    media_json TEXT,
    reply_to_id TEXT,
    reply_preview TEXT,
    reactions_json TEXT,
    status TEXT NOT NULL,
    is_own INTEGER NOT NULL DEFAULT 0,
    is_read INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    expires_at TEXT,
    deleted_at TEXT
  );
  CREATE INDEX IF NOT EXISTS idx_messages_conv_created
    ON messages (conversation_id, created_at DESC);
  CREATE INDEX IF NOT EXISTS idx_messages_expires
    ON messages (expires_at) WHERE expires_at IS NOT NULL;

  CREATE TABLE IF NOT EXISTS conversations_cache (
    id TEXT PRIMARY KEY,
    json TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS device_keys (
    device_id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL,
    public_key TEXT NOT NULL,
    revoked_at TEXT
  );
  CREATE TABLE IF NOT EXISTS safety_numbers (
    user_id TEXT PRIMARY KEY,
    verified_number TEXT NOT NULL,
    verified_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS conversation_settings (
    conversation_id TEXT PRIMARY KEY,
    timer_seconds INTEGER NOT NULL DEFAULT 0
  );

  CREATE TABLE IF NOT EXISTS call_logs (
    id TEXT PRIMARY KEY,
    peer_id TEXT NOT NULL,
    peer_name TEXT NOT NULL,
    call_type TEXT NOT NULL,
    direction TEXT NOT NULL,
    duration INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_call_logs_created ON call_logs (created_at DESC);
`;

/** Columns of `messages` that are missing in older databases of version 1. */
const LATER_COLUMNS = {
  ext_json: 'TEXT',
  edited_at: 'TEXT',
  revoked_at: 'TEXT',
  forward_count: 'INTEGER',
};

/**
 * SQLite uses a partial index only if the query's own condition implies the index's condition.
 * That is why queries for unread messages must spell out `is_read = 0`; with a bound parameter,
 * `idx_messages_unread` would not be used. The trigger `message_updates_end` fires only when a row
 * is really removed, so updates stay when merely `deleted_at` is set.
 */
const OTHER_TABLES = `
  CREATE INDEX IF NOT EXISTS idx_messages_unread
    ON messages (conversation_id, created_at) WHERE is_read = 0;
  CREATE INDEX IF NOT EXISTS idx_messages_sending
    ON messages (conversation_id, created_at) WHERE status = 'sending';

  CREATE TABLE IF NOT EXISTS message_edits (
    id TEXT PRIMARY KEY,
    target_id TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    sender_user_id TEXT NOT NULL,
    previous_text TEXT,
    new_text TEXT NOT NULL,
    edited_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_message_edits_target ON message_edits (target_id);

  CREATE TABLE IF NOT EXISTS message_stars (
    message_id TEXT PRIMARY KEY,
    conversation_id TEXT NOT NULL,
    starred INTEGER NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS sync_state (
    key TEXT PRIMARY KEY,
    value TEXT
  );

  -- The newest part of each conversation: from when until when this device has read every row of the
  -- backend. Messages up to the time at which the chat was cleared are never read again.
  CREATE TABLE IF NOT EXISTS known_history (
    conversation_id TEXT PRIMARY KEY,
    -- empty if the conversation was read from its beginning
    since TEXT NOT NULL,
    until TEXT NOT NULL,
    cleared_at TEXT
  );

  -- Earlier parts of conversations that are complete, mostly from another device or a backup.
  -- Between two of them, and before known_history, messages may be missing.
  CREATE TABLE IF NOT EXISTS earlier_history (
    conversation_id TEXT NOT NULL,
    since TEXT NOT NULL,
    until TEXT NOT NULL,
    PRIMARY KEY (conversation_id, since)
  );

  -- Reactions, votes, event answers and payments, also those that arrived before their message.
  CREATE TABLE IF NOT EXISTS message_updates (
    -- time of the message that contained the update
    id TEXT PRIMARY KEY,
    target_id TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    actor_id TEXT NOT NULL,
    at TEXT NOT NULL,
    payload_json TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_message_updates_target ON message_updates (target_id);
  CREATE TRIGGER IF NOT EXISTS message_updates_end AFTER DELETE ON messages BEGIN
    DELETE FROM message_updates WHERE target_id = old.id;
  END;

  -- Decrypted payloads that this version of the app can't read. They wait for an update.
  CREATE TABLE IF NOT EXISTS newer_payloads (
    id TEXT PRIMARY KEY,
    -- id of the message that the payload changes, or else its own id
    target_id TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    sender_device_id TEXT NOT NULL,
    sender_user_id TEXT NOT NULL,
    sender_name TEXT,
    message_type TEXT NOT NULL,
    reply_to_message_id TEXT,
    created_at TEXT NOT NULL,
    expires_at TEXT,
    -- the last version of the app that tried to read the payload
    app_version TEXT NOT NULL,
    payload TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_newer_payloads_target ON newer_payloads (target_id);

  -- Events that the person's other devices have not received yet.
  CREATE TABLE IF NOT EXISTS self_sync_outbox (
    key TEXT PRIMARY KEY,
    item_json TEXT NOT NULL
  );

  -- What this device still has to send to others: receipts, requests for unreadable messages, and
  -- answers to such requests.
  CREATE TABLE IF NOT EXISTS owed (
    kind TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    -- the time of a receipt, or the id of a message
    subject TEXT NOT NULL,
    -- empty if it is for everybody in the conversation
    user_id TEXT NOT NULL,
    PRIMARY KEY (kind, conversation_id, subject, user_id)
  );

  -- The backup files that this device may replace without asking. This table is never copied to
  -- other devices.
  CREATE TABLE IF NOT EXISTS own_backups (
    place TEXT NOT NULL,
    size INTEGER NOT NULL,
    -- milliseconds by the server's clock, like tried_at; empty until the upload is confirmed
    written_at INTEGER,
    tried_at INTEGER
  );

  -- Data of the encryption sessions. Each value is encrypted by itself.
  CREATE TABLE IF NOT EXISTS ${RATCHET_TABLE} (
    ns TEXT NOT NULL,
    k TEXT NOT NULL,
    -- empty if the value was deleted
    v TEXT NOT NULL,
    -- id of the message that the value belongs to
    ref TEXT,
    -- milliseconds, like created
    exp INTEGER,
    created INTEGER NOT NULL,
    PRIMARY KEY (ns, k)
  );
  CREATE INDEX IF NOT EXISTS idx_halu_ratchet_kv_exp
    ON ${RATCHET_TABLE} (exp) WHERE exp IS NOT NULL;
  CREATE INDEX IF NOT EXISTS idx_halu_ratchet_kv_ref
    ON ${RATCHET_TABLE} (ref) WHERE ref IS NOT NULL;

  -- The first signing key that this device has seen of each other device.
  CREATE TABLE IF NOT EXISTS halu_signing_key_pins (
    device_id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL,
    signing_key TEXT NOT NULL
  );
`;

/**
 * When a message is deleted in any way, this deletes the copies of its text. They are in quotes,
 * among the decrypted texts, and in edits that this version can't read.
 */
const FORGET_COPIES = `
  UPDATE messages SET reply_preview = NULL WHERE reply_to_id = old.id;
  DELETE FROM newer_payloads WHERE target_id = old.id;
  DELETE FROM ${RATCHET_TABLE} WHERE ref = old.id;
`;
/**
 * If message A gets a `deleted_at`, a reply B with `reply_to_id` = A loses its preview, and the
 * payloads and session values that point to A are removed. The triggers run once for each row, so
 * without the index, clearing a long conversation would search all messages for every deleted one.
 * WHEN skips updates that leave both times NULL. Changing `reply_preview` doesn't fire
 * `copies_of_deleted` again, since it watches only the two time columns. Rows of `message_edits`
 * are not covered here, so code that deletes messages has to remove them itself, as `purgeExpired`
 * does.
 */
const COPIES = `
  CREATE INDEX IF NOT EXISTS idx_messages_replies
    ON messages (reply_to_id) WHERE reply_to_id IS NOT NULL;
  CREATE TRIGGER IF NOT EXISTS copies_of_removed AFTER DELETE ON messages
    BEGIN ${FORGET_COPIES} END;
  CREATE TRIGGER IF NOT EXISTS copies_of_deleted AFTER UPDATE OF deleted_at, revoked_at ON messages
    WHEN coalesce(new.deleted_at, new.revoked_at) IS NOT NULL
    BEGIN ${FORGET_COPIES} END;
`;
