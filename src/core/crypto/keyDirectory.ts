import { supabase } from '@/core/backend';
import { databaseService } from '@/core/storage/databaseService';
import {
  type DeviceKey,
  getActiveDeviceKeys,
  getDeviceKeys,
  saveDeviceKeys,
} from '@/core/storage/deviceKey';
import { getSodium } from '@/platform/crypto/sodium';
import type { Database } from '@/platform/storage/database';
import { cryptoManager } from './cryptoManager';
import { verifyIdentityBinding } from './identityKeys';
import type { RecipientDevice } from './messageEnvelope';
import type { TrustedDevice } from './sessionManager';

/** A known device has another key or owner, so somebody may be trying to take its place. */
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

/**
 * The key and the owner of each device, as this account has first seen them. The backend can add
 * devices, but never change the key or the owner of a known one. Each call keeps using the database
 * with which it began, so that nothing is stored for the next account.
 */
export class KeyDirectory {
  /**
   * Keys by device id, without devices that are unknown both here and to the backend. Throws if the
   * backend is needed but can't be reached.
   */
  async getKeys(deviceIds: string[]): Promise<Map<string, DeviceKey>> {
    return findKeys(await databaseService.db(), deviceIds);
  }

  /**
   * Returns null for a device that is logged out. Always asks the backend, because nothing else
   * reports that.
   */
  async getActiveKey(deviceId: string): Promise<DeviceKey | null> {
    const database = await databaseService.db();
    const listed = await fetchKeys([deviceId]);
    const key = (await learn(database, listed, warnOfKeyChange)).get(deviceId);
    return key && !key.revokedAt && !listed[0]?.revokedAt ? key : null;
  }

  async trusted(deviceId: string): Promise<TrustedDevice | null> {
    const database = await databaseService.db();
    const key = (await findKeys(database, [deviceId])).get(deviceId);
    if (!key) return null;
    const signingKey = await pinnedSigningKey(database, deviceId);
    return { userId: key.userId, identityKey: key.publicKey, signingKey };
  }

  /** Keeps the first signing key of a device, and throws for a different one. */
  async pinSigningKey(deviceId: string, userId: string, signingKey: string): Promise<void> {
    await pinSigningKey(await databaseService.db(), deviceId, userId, signingKey);
  }

  /** Throws if one of the devices has another key or owner than before. */
  async getConversationRecipients(conversationId: string): Promise<RecipientDevice[]> {
    const database = await databaseService.db();
    const { data } = await supabase
      .rpc('get_conversation_devices', { p_conversation_id: conversationId })
      .throwOnError();
    const keys = await withoutThirdPeople(database, conversationId, (data ?? []).map(toDeviceKey));
    const recipients = await checkRecipients(database, keys);
    return recipients.map(({ deviceId, publicKey }) => ({ deviceId, publicKey }));
  }

  /**
   * The devices of these people and of the story's author, and nobody else's. Throws if one of them
   * has another key or owner than before.
   */
  async getStoryRecipients(authorId: string, userIds: string[]): Promise<DeviceKey[]> {
    const database = await databaseService.db();
    const { data } = await supabase
      .rpc('get_story_audience_devices', { p_user_ids: userIds })
      .throwOnError();
    const wanted = new Set([authorId, ...userIds]);
    return checkRecipients(
      database,
      data.map(toDeviceKey).filter(({ userId }) => wanted.has(userId)),
    );
  }

  /** Leaves out revoked devices and changed keys, instead of failing for all devices. */
  async withPinnedKeys(keys: DeviceKey[]): Promise<DeviceKey[]> {
    const refused = new Set<string>();
    const known = await learn(await databaseService.db(), keys, (deviceId) => {
      console.warn('[KeyDirectory] refusing key change for device', deviceId);
      refused.add(deviceId);
    });
    return keys.filter(({ deviceId }) => !refused.has(deviceId) && !known.get(deviceId)?.revokedAt);
  }

  /**
   * The public keys that make up a person's safety number, identity keys first and then signing
   * keys. For the signed-in person they always include this device's keys. Otherwise the backend
   * could answer both people of a chat with the same false keys, and their numbers would agree.
   */
  async getUserKeys(userId: string): Promise<string[]> {
    const isOwn = userId === databaseService.userId;
    const database = await databaseService.db();
    const thisDevice = isOwn ? await cryptoManager.getPublicKeys(userId) : [];
    const devices = await countedDevices(database, userId);
    const deviceIds = new Set(devices.map(({ deviceId }) => deviceId));
    const reported = [
      ...devices.map(({ publicKey }) => publicKey),
      ...(await getSigningKeys(database, [...deviceIds], thisDevice)),
    ];
    return [...reported, ...thisDevice.filter((key) => !reported.includes(key))];
  }

  /** The identity keys in the signed-in person's safety number that are not this device's. */
  async getOtherIdentityKeys(userId: string): Promise<string[]> {
    const database = await databaseService.db();
    const thisDevice = await cryptoManager.getPublicKeys(userId);
    const keys = (await countedDevices(database, userId)).map(({ publicKey }) => publicKey);
    return keys.filter((key) => !thisDevice.includes(key));
  }
}

export const keyDirectory = new KeyDirectory();

async function findKeys(database: Database, deviceIds: string[]): Promise<Map<string, DeviceKey>> {
  const known = await getDeviceKeys(database, deviceIds);
  const unknown = [...new Set(deviceIds)].filter((id) => !known.has(id));
  if (unknown.length === 0) return known;

  const learned = await learn(database, await fetchKeys(unknown), warnOfKeyChange);
  return new Map([...known, ...learned]);
}

/** Leaves out revoked devices. Throws if a device has another key or owner than before. */
async function checkRecipients(database: Database, keys: DeviceKey[]): Promise<DeviceKey[]> {
  const known = await learn(database, keys, (deviceId) => {
    throw new KeyMismatchError(deviceId);
  });
  return keys.filter(({ deviceId }) => !known.get(deviceId)?.revokedAt);
}

async function fetchKeys(deviceIds: string[]): Promise<DeviceKey[]> {
  const { data } = await supabase
    .rpc('get_device_keys', { p_device_ids: deviceIds })
    .throwOnError();
  return (data ?? []).map(toDeviceKey);
}

const warnOfKeyChange = (deviceId: string) =>
  console.warn('[KeyDirectory] refusing key change for device', deviceId);

/**
 * Leaves out other people's devices in a direct chat, because its safety number covers only two
 * people.
 */
async function withoutThirdPeople(
  database: Database,
  conversationId: string,
  keys: DeviceKey[],
): Promise<DeviceKey[]> {
  const ownId = databaseService.userId;
  const chat = await database.first<{ otherId: string | null }>(
    `SELECT json ->> '$.otherUser.id' AS otherId FROM conversations_cache WHERE id = ?`,
    [conversationId],
  );
  if (!chat?.otherId) return keys;
  return keys.filter(({ userId }) => userId === ownId || userId === chat.otherId);
}

/**
 * The devices in a person's safety number. These are the devices that the backend lists now, and
 * all others that it has ever listed for this person and that are not revoked. Nothing is encrypted
 * for a revoked device again.
 */
async function countedDevices(database: Database, userId: string): Promise<DeviceKey[]> {
  const { data } = await supabase.rpc('get_user_device_keys', { p_user_id: userId }).throwOnError();
  const listed = (data ?? []).map((row) => toDeviceKey({ ...row, user_id: userId }));
  return [...listed, ...(await activeBeside(database, userId, listed))];
}

/**
 * A person's known devices that are not revoked, but that the backend doesn't list or lists with
 * another key.
 */
async function activeBeside(
  database: Database,
  userId: string,
  listed: DeviceKey[],
): Promise<DeviceKey[]> {
  const unlisted = (await getActiveDeviceKeys(database, userId)).filter(
    (key) =>
      !listed.some((one) => one.deviceId === key.deviceId && one.publicKey === key.publicKey),
  );
  if (unlisted.length === 0) return [];
  const { data } = await supabase
    .rpc('get_device_keys', { p_device_ids: unlisted.map(({ deviceId }) => deviceId) })
    .throwOnError();
  const revoked = (data ?? []).map(toDeviceKey).filter(({ revokedAt }) => revokedAt);
  await database.transaction((connection) => saveDeviceKeys(connection, revoked));
  return unlisted.filter((key) => !revoked.some(({ deviceId }) => deviceId === key.deviceId));
}

/**
 * Stores the keys of new devices, and returns the first known key of each device. Calls `refuse`,
 * which may throw, for a device with another key or owner than before.
 */
function learn(
  database: Database,
  keys: DeviceKey[],
  refuse: (deviceId: string) => void,
): Promise<Map<string, DeviceKey>> {
  return database.transaction(async (connection) => {
    const known = await getDeviceKeys(
      connection,
      keys.map(({ deviceId }) => deviceId),
    );
    const unknown: DeviceKey[] = [];
    for (const key of keys) {
      const first = known.get(key.deviceId);
      if (!first) {
        known.set(key.deviceId, key);
        unknown.push(key);
      } else if (first.publicKey !== key.publicKey || first.userId !== key.userId)
        refuse(key.deviceId);
    }
    if (unknown.length > 0) await saveDeviceKeys(connection, unknown);
    return known;
  });
}

/**
 * The signing keys that the backend reports now, if their identity binding is valid. Sessions still
 * use the first signing key that was seen, so if the two differ, both are returned.
 *
 * @param thisDevice this device's own keys, for which nothing that the backend reports is pinned
 */
async function getSigningKeys(
  database: Database,
  deviceIds: string[],
  thisDevice: string[],
): Promise<string[]> {
  const signingKeys: string[] = [];
  if (deviceIds.length === 0) return signingKeys;

  const { data } = await supabase
    .rpc('get_device_signing_keys', { p_device_ids: deviceIds })
    .throwOnError();
  const sodium = await getSodium();
  const known = await findKeys(database, deviceIds);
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
    signingKeys.push(signingKey);
    if (thisDevice.includes(device.publicKey)) continue;
    const pin = await pinnedSigningKey(database, deviceId);
    if (!pin) await pinSigningKey(database, deviceId, device.userId, signingKey);
    else if (pin !== signingKey) {
      console.warn('[KeyDirectory] signing key changed for device', deviceId);
      signingKeys.push(pin);
    }
  }
  return signingKeys;
}

async function pinnedSigningKey(database: Database, deviceId: string): Promise<string | null> {
  const row = await database.first<{ signing_key: string }>(
    'SELECT signing_key FROM halu_signing_key_pins WHERE device_id = ?',
    [deviceId],
  );
  return row?.signing_key ?? null;
}

async function pinSigningKey(
  database: Database,
  deviceId: string,
  userId: string,
  signingKey: string,
): Promise<void> {
  await database.run(
    `INSERT OR IGNORE INTO halu_signing_key_pins (device_id, user_id, signing_key)
    VALUES (?, ?, ?)`,
    [deviceId, userId, signingKey],
  );
  if ((await pinnedSigningKey(database, deviceId)) !== signingKey)
    throw new KeyMismatchError(deviceId);
}

const toDeviceKey = (row: KeyRow): DeviceKey => ({
  deviceId: row.device_id,
  userId: row.user_id,
  publicKey: row.identity_public_key,
  revokedAt: row.revoked_at,
});
