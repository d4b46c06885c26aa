import { supabase } from '@/core/backend';
import { databaseService } from '@/core/storage/databaseService';
import type { DeviceKey } from '@/core/storage/deviceKey';
import type { Database } from '@/platform/database';
import { getSodium } from '@/platform/sodium';
import { verifyIdentityBinding } from './identityKeys';
import { KeyedMutex } from './keyedMutex';
import type { RecipientDevice } from './messageEnvelope';
import type { TrustedDevice } from './sessionManager';

/** Somebody may be putting a device of their own in the place of this one. */
export class KeyMismatchError extends Error {
  override name = 'KeyMismatchError';

  constructor(deviceId: string) {
    super(`Identity key for device ${deviceId} changed unexpectedly`);
  }
}

interface KeyRow {
  device_id: string;
  user_id: string;
  identity_public_key: string;
  revoked_at?: string | null;
}

const CREATE_PIN_TABLE = `
  CREATE TABLE IF NOT EXISTS halu_signing_key_pins (
    device_id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL,
    signing_key TEXT NOT NULL
  )
`;

/**
 * Which key belongs to which device, as this account has first seen it: the backend can add
 * devices, but never change the key of one that is known.
 */
export class KeyDirectory {
  /** Replaced at each sign-in, so that late answers for an earlier account end in its own map. */
  #known = new Map<string, DeviceKey>();
  #signingPins = new Map<string, string>();
  /** Of two answers with different keys, only one may count as the first. */
  readonly #learning = new KeyedMutex();

  reset(): void {
    this.#known = new Map();
    this.#signingPins = new Map();
  }

  /** Of the devices that are known or that the backend can tell about. */
  async getKeys(deviceIds: string[]): Promise<Map<string, DeviceKey>> {
    const known = this.#known;
    const ids = [...new Set(deviceIds)];
    const unknown = () => ids.filter((id) => !known.has(id));

    for (const key of await databaseService.getDeviceKeys(unknown())) known.set(key.deviceId, key);
    if (unknown().length > 0) {
      const { data } = await supabase.rpc('get_device_keys', { p_device_ids: unknown() });
      await this.#learn(known, (data ?? []).map(toDeviceKey));
    }
    const found = new Map<string, DeviceKey>();
    for (const id of ids) {
      const key = known.get(id);
      if (key) found.set(id, key);
    }
    return found;
  }

  async trusted(deviceId: string): Promise<TrustedDevice | null> {
    const key = (await this.getKeys([deviceId])).get(deviceId);
    if (!key) return null;
    const signingKey = await this.pinnedSigningKey(deviceId);
    return { userId: key.userId, identityKey: key.publicKey, signingKey };
  }

  async pinnedSigningKey(deviceId: string): Promise<string | null> {
    const pins = this.#signingPins;
    const pin = pins.get(deviceId) ?? (await withPins((database) => readPin(database, deviceId)));
    if (pin) pins.set(deviceId, pin);
    return pin;
  }

  /** The first key stays. */
  async pinSigningKey(deviceId: string, userId: string, signingKey: string): Promise<void> {
    await withPins((database) =>
      database.run('INSERT OR IGNORE INTO halu_signing_key_pins VALUES (?, ?, ?)', [
        deviceId,
        userId,
        signingKey,
      ]),
    );
    if ((await this.pinnedSigningKey(deviceId)) !== signingKey)
      throw new KeyMismatchError(deviceId);
  }

  /**
   * The signing keys that the backend reports now, where the device's identity vouches for them.
   * A changed one shows in safety numbers, but sessions still go by the first.
   */
  async getSigningKeys(deviceIds: string[]): Promise<Map<string, string>> {
    const signingKeys = new Map<string, string>();
    if (deviceIds.length === 0) return signingKeys;

    const { data } = await supabase
      .rpc('get_device_signing_keys', { p_device_ids: deviceIds })
      .throwOnError();
    const sodium = await getSodium();
    const known = await this.getKeys(deviceIds);
    for (const row of data ?? []) {
      const [deviceId, signingKey] = [row.device_id, row.signing_public_key];
      const device = known.get(deviceId);
      if (!device || device.publicKey !== row.identity_public_key) continue;
      if (
        !verifyIdentityBinding(sodium, device.publicKey, signingKey, row.identity_signature ?? '')
      ) {
        console.warn('[KeyDirectory] invalid identity binding for device', deviceId);
        continue;
      }
      const pin = await this.pinnedSigningKey(deviceId);
      if (!pin) await this.pinSigningKey(deviceId, device.userId, signingKey);
      else if (pin !== signingKey)
        console.warn('[KeyDirectory] signing key changed for device', deviceId);
      signingKeys.set(deviceId, signingKey);
    }
    return signingKeys;
  }

  /** Fails when one of the devices has another key than before. */
  async getConversationRecipients(conversationId: string): Promise<RecipientDevice[]> {
    const known = this.#known;
    const { data } = await supabase
      .rpc('get_conversation_devices', { p_conversation_id: conversationId })
      .throwOnError();
    const keys: DeviceKey[] = (data ?? []).map(toDeviceKey);

    await this.#learning.run('all', async () => {
      // While the database is closed every key would look new.
      await databaseService.db();
      const stored = await databaseService.getDeviceKeys(keys.map((key) => key.deviceId));
      const keyOf = new Map(stored.map((key) => [key.deviceId, key.publicKey]));
      for (const { deviceId, publicKey } of keys) {
        if ((keyOf.get(deviceId) ?? publicKey) !== publicKey) throw new KeyMismatchError(deviceId);
      }
      await this.#store(
        known,
        keys.filter((key) => !keyOf.has(key.deviceId)),
      );
      for (const key of keys) known.set(key.deviceId, key);
    });
    return keys.map(({ deviceId, publicKey }) => ({ deviceId, publicKey }));
  }

  /** All that makes up a person's safety number: identity keys, then signing keys. */
  async getUserKeys(userId: string): Promise<string[]> {
    const { data } = await supabase
      .rpc('get_user_device_keys', { p_user_id: userId })
      .throwOnError();
    const rows: KeyRow[] = data ?? [];
    const signingKeys = await this.getSigningKeys(rows.map((row) => row.device_id));
    return [...rows.map((row) => row.identity_public_key), ...signingKeys.values()];
  }

  /** Refuses what contradicts a key that was learned meanwhile. */
  #learn(known: Map<string, DeviceKey>, keys: DeviceKey[]): Promise<void> {
    return this.#learning.run('all', async () => {
      const trusted = keys.filter((key) => {
        const first = known.get(key.deviceId) ?? key;
        const isSame = first.publicKey === key.publicKey && first.userId === key.userId;
        if (!isSame) console.warn('[KeyDirectory] refusing key change for device', key.deviceId);
        return isSame;
      });
      await this.#store(known, trusted);
      for (const key of trusted) known.set(key.deviceId, key);
    });
  }

  /** Unless another account has signed in: its database is open by now. */
  async #store(known: Map<string, DeviceKey>, keys: DeviceKey[]): Promise<void> {
    if (keys.length > 0 && known === this.#known) await databaseService.saveDeviceKeys(keys);
  }
}

export const keyDirectory = new KeyDirectory();

const toDeviceKey = (row: KeyRow): DeviceKey => ({
  deviceId: row.device_id,
  userId: row.user_id,
  publicKey: row.identity_public_key,
  revokedAt: row.revoked_at,
});

async function withPins<T>(work: (database: Database) => Promise<T>): Promise<T> {
  return databaseService.withConnection(async (database) => {
    await database.execute(CREATE_PIN_TABLE);
    return work(database);
  });
}

async function readPin(database: Database, deviceId: string): Promise<string | null> {
  const row = await database.first<{ signing_key: string }>(
    'SELECT signing_key FROM halu_signing_key_pins WHERE device_id = ?',
    [deviceId],
  );
  return row?.signing_key ?? null;
}
