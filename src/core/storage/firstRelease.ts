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
  await connection.execute(MESSAGES);
  const columns = await connection.all<{ name: string }>('PRAGMA table_info(messages)');
  for (const [name, type] of Object.entries(LATER_COLUMNS)) {
    if (columns.some((column) => column.name === name)) continue;
    await connection.execute(`ALTER TABLE messages ADD COLUMN ${name} ${type}`);
  }
  await connection.execute(`${OTHER_TABLES} ${COPIES}`);
}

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

  -- The newest part of each conversation: the time from which and until which this device has read
  -- every row of the backend. What is not newer than the clearing is never read again.
  CREATE TABLE IF NOT EXISTS known_history (
    conversation_id TEXT PRIMARY KEY,
    -- empty: from the beginning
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

  -- Reactions, votes, answers and payments, also those whose message has not come yet.
  CREATE TABLE IF NOT EXISTS message_updates (
    -- of the message that brought it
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
    -- the message that it changes, or its own id
    target_id TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    sender_device_id TEXT NOT NULL,
    sender_user_id TEXT NOT NULL,
    sender_name TEXT,
    message_type TEXT NOT NULL,
    reply_to_message_id TEXT,
    created_at TEXT NOT NULL,
    expires_at TEXT,
    -- the last version that tried to read it
    app_version TEXT NOT NULL,
    payload TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_newer_payloads_target ON newer_payloads (target_id);

  -- What the person's other devices have still to be told.
  CREATE TABLE IF NOT EXISTS self_sync_outbox (
    key TEXT PRIMARY KEY,
    item_json TEXT NOT NULL
  );

  -- What this device has still to tell others: receipts, and the two halves of sending again.
  CREATE TABLE IF NOT EXISTS owed (
    kind TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    -- a time or a message
    subject TEXT NOT NULL,
    -- empty: to everybody
    user_id TEXT NOT NULL,
    PRIMARY KEY (kind, conversation_id, subject, user_id)
  );

  -- The backup files that this device may replace without a question. Never copied.
  CREATE TABLE IF NOT EXISTS own_backups (
    place TEXT NOT NULL,
    size INTEGER NOT NULL,
    -- milliseconds by the server's clock, as is tried_at; empty while the upload has no answer
    written_at INTEGER,
    tried_at INTEGER
  );

  -- What the session engine keeps, sealed value by value.
  CREATE TABLE IF NOT EXISTS ${RATCHET_TABLE} (
    ns TEXT NOT NULL,
    k TEXT NOT NULL,
    -- empty when deleted
    v TEXT NOT NULL,
    -- message that the value belongs to
    ref TEXT,
    -- milliseconds, as is created
    exp INTEGER,
    created INTEGER NOT NULL,
    PRIMARY KEY (ns, k)
  );
  CREATE INDEX IF NOT EXISTS idx_halu_ratchet_kv_exp
    ON ${RATCHET_TABLE} (exp) WHERE exp IS NOT NULL;
  CREATE INDEX IF NOT EXISTS idx_halu_ratchet_kv_ref
    ON ${RATCHET_TABLE} (ref) WHERE ref IS NOT NULL;

  -- The signing keys of other devices, as they were first seen.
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
const COPIES = `
  CREATE INDEX IF NOT EXISTS idx_messages_replies
    ON messages (reply_to_id) WHERE reply_to_id IS NOT NULL;
  CREATE TRIGGER IF NOT EXISTS copies_of_removed AFTER DELETE ON messages
    BEGIN ${FORGET_COPIES} END;
  CREATE TRIGGER IF NOT EXISTS copies_of_deleted AFTER UPDATE OF deleted_at, revoked_at ON messages
    WHEN coalesce(new.deleted_at, new.revoked_at) IS NOT NULL
    BEGIN ${FORGET_COPIES} END;
`;
