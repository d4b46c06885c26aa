import type { Answer, Arguments, Database, Procedure } from '@schema';
import type { SupabaseClient } from '@supabase/supabase-js';
import type { PreKeyBundle } from './preKeys';

export interface PreKeyStatus {
  /** One-time prekeys that nobody has claimed yet. */
  oneTime: number;
  /** Id of the signed prekey that other devices get. */
  signedPreKeyId: number | null;
}

/**
 * This device's keys as other devices get them. Fields are undefined if an older backend does not
 * report them.
 */
export interface PublishedKeys {
  signingKey?: string | null;
  identitySignature?: string | null;
  signedPreKey?: string | null;
  signedPreKeySignature?: string | null;
}

export interface PublishedPreKey {
  id: number;
  publicKey: string;
}

/** The backend's procedures that the session engine uses. */
export interface PreKeyServer {
  claimBundles(deviceIds: string[]): Promise<PreKeyBundle[]>;
  publishSigningKey(deviceId: string, signingKey: string, identitySignature: string): Promise<void>;
  /** Returns the number of unclaimed one-time prekeys. */
  uploadPreKeys(
    deviceId: string,
    signedPreKey: (PublishedPreKey & { signature: string }) | null,
    oneTimePreKeys: PublishedPreKey[],
  ): Promise<number>;
  preKeyStatus(deviceId: string): Promise<PreKeyStatus & PublishedKeys>;
}

/** The backend accepts at most this many one-time prekeys in one request. */
const UPLOAD_LIMIT = 100;

export function createPreKeyServer(client: Pick<SupabaseClient<Database>, 'rpc'>): PreKeyServer {
  async function call<Name extends Procedure>(procedure: Name, parameters: Arguments<Name>) {
    const { data } = await client.rpc(procedure, parameters).throwOnError();
    return data as unknown as Answer<Name>;
  }

  return {
    async claimBundles(deviceIds) {
      if (deviceIds.length === 0) return [];
      const rows = await call('claim_prekey_bundle', { p_device_ids: deviceIds });
      return (rows ?? []).flatMap((row: unknown) => bundleFromRow(row) ?? []);
    },

    async publishSigningKey(deviceId, signingKey, identitySignature) {
      await call('publish_device_signing_key', {
        p_device_id: deviceId,
        p_signing_key: signingKey,
        p_identity_signature: identitySignature,
      });
    },

    async uploadPreKeys(deviceId, signedPreKey, oneTimePreKeys) {
      let count = 0;
      let at = 0;
      // Send at least one request, because there may be only a signed prekey.
      do {
        const answer = await call('upload_prekeys', {
          p_device_id: deviceId,
          p_signed_prekey: at === 0 && signedPreKey ? toRow(signedPreKey) : null,
          p_one_time_prekeys: oneTimePreKeys.slice(at, at + UPLOAD_LIMIT).map(toRow),
        });
        if (typeof answer === 'number') count = answer;
        at += UPLOAD_LIMIT;
      } while (at < oneTimePreKeys.length);
      return count;
    },

    async preKeyStatus(deviceId) {
      const answer = await call('get_prekey_status', { p_device_id: deviceId });
      const row = Array.isArray(answer) ? answer[0] : answer;
      const [count, id] = [row?.one_time_count, row?.signed_prekey_id];
      return {
        oneTime: typeof count === 'number' ? count : 0,
        signedPreKeyId: typeof id === 'number' ? id : null,
        signingKey: row?.signing_public_key,
        identitySignature: row?.identity_signature,
        signedPreKey: row?.signed_prekey,
        signedPreKeySignature: row?.signed_prekey_signature,
      };
    },
  };
}

/** Returns null if the device has not published its keys. Their signatures are checked later. */
export function bundleFromRow(row: unknown): PreKeyBundle | null {
  const fields = (row ?? {}) as Record<string, unknown>;
  const needed = ['device_id', 'identity_public_key', 'signing_public_key', 'signed_prekey'];
  if (needed.some((name) => typeof fields[name] !== 'string')) return null;
  return {
    deviceId: fields.device_id,
    userId: fields.user_id,
    identityKey: fields.identity_public_key,
    signingKey: fields.signing_public_key,
    identitySignature: fields.identity_signature,
    signedPreKeyId: fields.signed_prekey_id,
    signedPreKey: fields.signed_prekey,
    signedPreKeySignature: fields.signed_prekey_signature,
    oneTimePreKeyId: fields.one_time_prekey_id ?? null,
    oneTimePreKey: fields.one_time_prekey ?? null,
  } as PreKeyBundle;
}

const toRow = ({ publicKey, ...preKey }: PublishedPreKey) => ({ ...preKey, public_key: publicKey });
