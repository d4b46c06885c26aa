/*
 * Passes small state changes, stars and read positions, between the devices of one account as
 * encrypted rows in self_sync_events. A sending device passes the recipients from otherDevices to
 * sendEvent. A receiving device passes a page from fetchEvents to readEvents, which decrypts only
 * events from the account's other devices. Both directions build the encryption context with
 * contextOf, so account, event id and sending device must be the same on both sides.
 */
import type { SessionSnapshot } from '@/core/auth/session';
import { generateUUID, ROW_EXISTS, supabase } from '@/core/backend';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { DecryptionError, NotAddressedToDeviceError } from '@/core/crypto/decryptionErrors';
import { keyDirectory } from '@/core/crypto/keyDirectory';
import type { RecipientDevice } from '@/core/crypto/messageEnvelope';
import type { DeviceKey } from '@/core/storage/deviceKey';
import { parseSelfSyncPayload, type SelfSyncPayload } from './selfSyncPayload';

/** An encrypted event between the devices of one person, as the backend stores it. */
interface SelfSyncEvent {
  id: string;
  sender_device_id: string;
  ciphertext: string;
  created_at: string;
}

export const EVENTS_AT_ONCE = 100;

/** This account's other devices for which events can be encrypted. */
export async function otherDevices({
  userId,
  deviceId,
}: SessionSnapshot): Promise<RecipientDevice[]> {
  // The query excludes revoked devices and this one but names no account. The check of userId on
  // the returned keys limits the result to this account.
  const { data } = await supabase
    .from('devices')
    .select('id')
    .is('revoked_at', null)
    .neq('id', deviceId)
    .throwOnError();
  const keys = await keyDirectory.getKeys(data.map(({ id }) => id));
  return [...keys.values()].filter((key) => key.userId === userId && !key.revokedAt);
}

/**
 * Encrypts without a session. A broken session would lose events, because devices never request
 * them again.
 */
export async function sendEvent(
  { userId, deviceId }: SessionSnapshot,
  payload: SelfSyncPayload,
  devices: RecipientDevice[],
): Promise<void> {
  // Chosen before encrypting, because the id is part of the context as well as the key of the row.
  const id = generateUUID();
  const ciphertext = await cryptoManager.encryptStaticEnvelope(
    userId,
    JSON.stringify(payload),
    contextOf(userId, id, deviceId),
    devices,
  );
  const { error } = await supabase
    .from('self_sync_events')
    .insert({ id, sender_device_id: deviceId, ciphertext });
  // A repeated request. The event is already stored.
  if (error && error.code !== ROW_EXISTS) throw error;
}

export async function fetchEvents(cursor: string): Promise<SelfSyncEvent[]> {
  // Oldest first, so a full page holds the earliest events after the cursor and later ones are
  // left for the next call.
  const { data } = await supabase
    .from('self_sync_events')
    .select('id, sender_device_id, ciphertext, created_at')
    .gt('created_at', cursor)
    .order('created_at')
    .limit(EVENTS_AT_ONCE)
    .throwOnError();
  return data;
}

export async function readEvents(
  session: SessionSnapshot,
  events: SelfSyncEvent[],
): Promise<SelfSyncPayload[]> {
  const keys = await keyDirectory.getKeys(events.map((event) => event.sender_device_id));
  const payloads: SelfSyncPayload[] = [];
  for (const event of events) {
    const sender = keys.get(event.sender_device_id);
    // A sender without a key has an undefined userId, which differs from the session's, so its
    // events are skipped too.
    if (event.sender_device_id === session.deviceId || sender?.userId !== session.userId) continue;
    // Events are read one after another, so the payloads keep the order of the page and a later
    // change comes after an earlier one.
    const payload = await readEvent(session, event, sender);
    if (payload) payloads.push(payload);
  }
  return payloads;
}

async function readEvent(
  { userId, deviceId }: SessionSnapshot,
  { id, ciphertext }: SelfSyncEvent,
  sender: DeviceKey,
): Promise<SelfSyncPayload | null> {
  const context = contextOf(userId, id, sender.deviceId);
  try {
    return parseSelfSyncPayload(
      await cryptoManager.decryptMessage(userId, deviceId, ciphertext, context, sender.publicKey),
    );
  } catch (error) {
    // The event was sent before this device was linked.
    if (error instanceof NotAddressedToDeviceError) return null;
    // Other errors end readEvents, so the caller gets no partial list that looks complete.
    if (!(error instanceof DecryptionError)) throw error;
    console.warn('[SelfSync] skipped an event:', error.message);
    return null;
  }
}

const contextOf = (userId: string, messageId: string, senderDeviceId: string) => ({
  conversationId: `self:${userId}`,
  messageId,
  senderDeviceId,
});
