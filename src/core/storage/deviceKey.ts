import type { Connection } from '@/platform/storage/database';

/** Another device's identity key, as this device knows it. */
export interface DeviceKey {
  deviceId: string;
  userId: string;
  publicKey: string;
  revokedAt?: string | null;
}

/** Keys by device id, without unknown devices. */
export async function getDeviceKeys(
  connection: Connection,
  deviceIds: string[],
): Promise<Map<string, DeviceKey>> {
  const keys = await connection.all<DeviceKey>(
    `SELECT device_id AS deviceId, user_id AS userId, public_key AS publicKey,
      revoked_at AS revokedAt
    FROM device_keys WHERE device_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(deviceIds)],
  );
  return new Map(keys.map((key) => [key.deviceId, key]));
}

/** Keys of a person's devices that are not known to be revoked. */
export const getActiveDeviceKeys = (connection: Connection, userId: string): Promise<DeviceKey[]> =>
  connection.all<DeviceKey>(
    `SELECT device_id AS deviceId, user_id AS userId, public_key AS publicKey
    FROM device_keys WHERE user_id = ? AND revoked_at IS NULL`,
    [userId],
  );

/** Keeps the first key that was seen for a device. Later calls can only add that it was revoked. */
export const saveDeviceKeys = (connection: Connection, keys: DeviceKey[]): Promise<void> =>
  connection.runMany(
    `INSERT INTO device_keys (device_id, user_id, public_key, revoked_at) VALUES (?, ?, ?, ?)
    ON CONFLICT (device_id) DO UPDATE SET revoked_at = excluded.revoked_at
    WHERE excluded.revoked_at IS NOT NULL`,
    keys.map((key) => [key.deviceId, key.userId, key.publicKey, key.revokedAt ?? null]),
  );
