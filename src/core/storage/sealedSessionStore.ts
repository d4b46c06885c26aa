import { concat, fromUtf8 } from '@/core/crypto/bytes';
import { DecryptionError } from '@/core/crypto/decryptionErrors';
import { STORE_LABEL } from '@/core/crypto/labels';
import { serverNow } from '@/core/serverClock';
import type { Sodium } from '@/platform/crypto/sodium';
import type { Connection, Database } from '@/platform/storage/database';

export const RATCHET_TABLE = 'halu_ratchet_kv';

/** How long a decrypted text is kept while its message is not stored. */
const ORPHAN_AGE_MS = 10 * 60_000;

export interface StoreWrite {
  ns: string;
  key: string;
  /** Any value that JSON can contain. Null deletes the key. */
  value: unknown;
  /** Id of the message that the value belongs to. */
  ref?: string;
  /** Milliseconds since 1970. */
  expiresAt?: number;
}

/**
 * Stores the session engine's data. Every value is encrypted before it is written to the database.
 */
export class SqliteRatchetStore {
  readonly #sodium: Sodium;
  readonly #storeKey: Uint8Array;
  readonly #clock: () => number;
  readonly #connect: () => Promise<Database>;
  #firstPurgeAt: number | undefined;

  constructor(
    sodium: Sodium,
    connection: () => Promise<Database>,
    storeKey: Uint8Array,
    clock = serverNow,
  ) {
    this.#sodium = sodium;
    this.#storeKey = storeKey;
    this.#clock = clock;
    this.#connect = connection;
  }

  /** The type is not checked, because the caller knows what it has stored. */
  async get<T>(ns: string, key: string): Promise<T | null> {
    return (await this.getAll<T>(ns, [key])).get(key) ?? null;
  }

  /** Values by key, without keys that have no value. */
  async getAll<T>(ns: string, keys: string[]): Promise<Map<string, T>> {
    const database = await this.#connect();
    const rows = await database.all<{ k: string; v: string }>(
      `SELECT k, v FROM ${RATCHET_TABLE}
      WHERE ns = ? AND k IN (SELECT value FROM json_each(?))
        AND v <> '' AND (exp IS NULL OR exp > ?)`,
      [ns, JSON.stringify(keys), this.#clock()],
    );
    const open = (k: string, v: string) => openRow(this.#sodium, this.#storeKey, ns, k, v) as T;
    return new Map(rows.map(({ k, v }) => [k, open(k, v)]));
  }

  async keys(ns: string): Promise<string[]> {
    const database = await this.#connect();
    const rows = await database.all<{ k: string }>(
      `SELECT k FROM ${RATCHET_TABLE} WHERE ns = ? AND v <> '' AND (exp IS NULL OR exp > ?)`,
      [ns, this.#clock()],
    );
    return rows.map(({ k }) => k);
  }

  /**
   * Writes all entries in one statement, so that either all or none are stored. A session, the text
   * that it decrypted and the prekey that it used up belong together.
   */
  async write(entries: StoreWrite[]): Promise<void> {
    if (entries.length === 0) return;
    const rows = entries.map(({ ns, key, value, ref = null, expiresAt = null }) =>
      value === null
        ? [ns, key, '', ref, null]
        : [ns, key, sealRow(this.#sodium, this.#storeKey, ns, key, value), ref, expiresAt],
    );
    const database = await this.#connect();
    await database.run(
      `REPLACE INTO ${RATCHET_TABLE} (ns, k, v, ref, exp, created)
      SELECT value ->> 0, value ->> 1, value ->> 2, value ->> 3, value ->> 4, ? FROM json_each(?)`,
      [this.#clock(), JSON.stringify(rows)],
    );
  }

  /** Removes deleted and expired values, and decrypted texts whose message no longer exists. */
  async purge(at: number): Promise<void> {
    const database = await this.#connect();
    await database.run(`DELETE FROM ${RATCHET_TABLE} WHERE v = '' OR exp <= ?`, [at]);

    // Don't remove texts right after a start. After a crash, they can be the only copies of
    // messages that were not stored in time.
    this.#firstPurgeAt ??= at;
    if (this.#firstPurgeAt > at - ORPHAN_AGE_MS) return;
    await database.run(
      `DELETE FROM ${RATCHET_TABLE}
      WHERE ns = 'pt' AND ref IS NOT NULL AND k NOT GLOB 'story:*' AND created <= ?
        AND NOT EXISTS (
          SELECT 1 FROM messages
          WHERE id = ref AND deleted_at IS NULL AND revoked_at IS NULL
            AND (expires_at IS NULL OR expires_at > ?)
        )`,
      [at - ORPHAN_AGE_MS, new Date(at).toISOString()],
    );
  }

  async wipe(): Promise<void> {
    const database = await this.#connect();
    await database.run(`DELETE FROM ${RATCHET_TABLE}`);
  }
}

/** Removes the decrypted texts of deleted messages or stories, by their ids. */
export async function forgetPlaintexts(connection: Connection, ids: string[]): Promise<void> {
  await connection.run(
    `DELETE FROM ${RATCHET_TABLE} WHERE ref IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  );
}

/** Encrypts a value. Returns the nonce and the ciphertext together in base64. */
export function sealRow(
  sodium: Sodium,
  storeKey: Uint8Array,
  ns: string,
  key: string,
  value: unknown,
): string {
  const nonce = sodium.randombytes_buf(sodium.crypto_aead_xchacha20poly1305_ietf_NPUBBYTES);
  const ciphertext = sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(
    JSON.stringify(value),
    placeOf(ns, key),
    null,
    nonce,
    storeKey,
  );
  return sodium.to_base64(concat(nonce, ciphertext));
}

export function openRow(
  sodium: Sodium,
  storeKey: Uint8Array,
  ns: string,
  key: string,
  text: string,
): unknown {
  const nonceLength = sodium.crypto_aead_xchacha20poly1305_ietf_NPUBBYTES;
  try {
    const bytes = sodium.from_base64(text);
    const value = sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(
      null,
      bytes.subarray(nonceLength),
      placeOf(ns, key),
      bytes.subarray(0, nonceLength),
      storeKey,
    );
    return JSON.parse(fromUtf8(value));
  } catch {
    throw new DecryptionError('Local session store row could not be opened');
  }
}

/** Associated data that binds a value to its row, so that it can't be moved to another one. */
const placeOf = (ns: string, key: string): string => [STORE_LABEL, ns, key].join('|');
