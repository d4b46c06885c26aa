import { supabase } from '@/core/backend';
import { keyDirectory } from '@/core/crypto/keyDirectory';
import type { DeviceKey } from '@/core/storage/deviceKey';

/**
 * Of the devices that the backend knows. The directory is silent when it could not ask; here that
 * is a failure, so that no message counts as unreadable because of it.
 */
export async function readDeviceKeys(deviceIds: string[]): Promise<Map<string, DeviceKey>> {
  const ids = [...new Set(deviceIds)];
  const keys = await keyDirectory.getKeys(ids);
  const missing = ids.filter((id) => !keys.has(id));
  if (missing.length === 0) return keys;
  const { data } = await supabase.rpc('get_device_keys', { p_device_ids: missing }).throwOnError();
  if (data.length > 0) throw new Error('The keys of some devices could not be read');
  return keys;
}
