import type { Sodium } from '@/platform/crypto/sodium';
import { unb64, wipe } from './bytes';
import {
  DecryptionError,
  DuplicateMessageError,
  PreKeyNotFoundError,
  SessionMismatchError,
  SessionNotFoundError,
  TooManySkippedMessagesError,
  UntrustedIdentityError,
} from './decryptionErrors';
import {
  canSend,
  decodeHeader,
  initAlice,
  initBob,
  MAX_STORED_SKIPPED_KEYS,
  type RatchetState,
  ratchetDecrypt,
  ratchetEncrypt,
} from './doubleRatchet';
import type { KeySlot } from './keySlot';
import type { OneTimePreKeyRecord, PinnedKeys, PreKeyBundle, SignedPreKeyRecord } from './preKeys';
import {
  type Agreement,
  type LocalDevice,
  type X3dhHeader,
  x3dhInitiate,
  x3dhRespond,
} from './x3dh';

/** Replaced sessions are kept, because messages that were encrypted with them may still arrive. */
export const MAX_PREVIOUS_SESSIONS = 5;

export interface SessionState {
  v: 1;
  ratchet: RatchetState;
  /** Associated data from the key agreement that started the session. */
  ad: string;
  /** The initiator's ephemeral key, which identifies the session on both devices. */
  baseKey: string;
  remoteIdentityKey: string;
  /** Sent in every slot until the other device has answered. */
  pendingPreKey: X3dhHeader | null;
  createdAt: number;
}

/** All sessions with one remote device. */
export interface SessionRecord {
  /** The session that encrypts new messages. */
  active: SessionState | null;
  /** Earlier sessions, newest first. */
  previous: SessionState[];
}

export interface SlotReader {
  local: LocalDevice;
  remoteDeviceId: string;
  /** The identity key that this device trusts for the remote one. */
  remoteIdentityKey: string;
  loadSignedPreKey(id: number): Promise<SignedPreKeyRecord | null>;
  loadOneTimePreKey(id: number): Promise<OneTimePreKeyRecord | null>;
  now?: number;
}

export interface OpenedSlot {
  /** The content key. The caller wipes it. */
  payload: Uint8Array;
  record: SessionRecord;
  /** Id of the used one-time prekey. Delete the prekey in the same write that stores the record. */
  consumedOneTimePreKey?: number;
}

export const emptyRecord = (): SessionRecord => ({ active: null, previous: [] });

/** Makes this session the active one. */
export function installSession(record: SessionRecord | null, session: SessionState): SessionRecord {
  const others = heldSessions(record).filter(({ baseKey }) => baseKey !== session.baseKey);
  const left = MAX_STORED_SKIPPED_KEYS - session.ratchet.skipped.length;
  return { active: session, previous: withKeys(others.slice(0, MAX_PREVIOUS_SESSIONS), left) };
}

export function archiveActive(record: SessionRecord | null): SessionRecord {
  return { active: null, previous: heldSessions(record).slice(0, MAX_PREVIOUS_SESSIONS) };
}

export function initiateSession(
  sodium: Sodium,
  local: LocalDevice,
  bundle: PreKeyBundle,
  pinned: PinnedKeys,
  createdAt = Date.now(),
): SessionState {
  const { sk, ad, header } = x3dhInitiate(sodium, local, bundle, pinned);
  try {
    return {
      v: 1,
      ratchet: initAlice(sodium, sk, bundle.signedPreKey),
      ad: sodium.to_base64(ad),
      baseKey: header.ek,
      remoteIdentityKey: bundle.identityKey,
      pendingPreKey: header,
      createdAt,
    };
  } finally {
    wipe(sk);
  }
}

export function encryptSlot(
  sodium: Sodium,
  record: SessionRecord,
  contentKey: Uint8Array,
  binding: Uint8Array,
): { slot: KeySlot; record: SessionRecord } {
  const { active } = record;
  if (!active || !canSend(active.ratchet)) throw new SessionNotFoundError();

  const data = slotData(sodium, active, binding);
  const { state, header, ciphertext } = ratchetEncrypt(sodium, active.ratchet, contentKey, data);
  const slot: KeySlot = { h: header, c: ciphertext };
  if (active.pendingPreKey) slot.p = active.pendingPreKey;
  return { slot, record: { ...record, active: { ...active, ratchet: state } } };
}

/**
 * Never changes the given record, so it is still valid after a failure. Waits only for prekeys from
 * the store.
 */
export async function decryptSlot(
  sodium: Sodium,
  record: SessionRecord | null,
  slot: KeySlot,
  binding: Uint8Array,
  reader: SlotReader,
): Promise<OpenedSlot> {
  const header = decodeHeader(sodium, slot.h);
  const openWith: OpenWith = (session) => {
    const { state, plaintext } = ratchetDecrypt(
      sodium,
      session.ratchet,
      header,
      slot.c,
      slotData(sodium, session, binding),
      reader.now,
    );
    return { payload: plaintext, record: installSession(record, { ...session, ratchet: state }) };
  };
  return slot.p
    ? openPreKeySlot(sodium, record, slot.p, reader, openWith)
    : openPlainSlot(record, header.dh, reader, openWith);
}

/** Decrypts the slot with this session, which then becomes the active one. */
type OpenWith = (session: SessionState) => OpenedSlot;

async function openPreKeySlot(
  sodium: Sodium,
  record: SessionRecord | null,
  header: X3dhHeader,
  reader: SlotReader,
  openWith: OpenWith,
): Promise<OpenedSlot> {
  if (header.ik !== reader.remoteIdentityKey) throw new UntrustedIdentityError();

  const known = heldSessions(record).find(
    ({ baseKey, remoteIdentityKey }) => baseKey === header.ek && remoteIdentityKey === header.ik,
  );
  if (known) return openWith(known);

  const opened = openWith(await answerSession(sodium, header, reader));
  return header.o === undefined ? opened : { ...opened, consumedOneTimePreKey: header.o };
}

/** Creates the responder's side of the session that the header starts. */
async function answerSession(
  sodium: Sodium,
  header: X3dhHeader,
  reader: SlotReader,
): Promise<SessionState> {
  const signedPreKey = await reader.loadSignedPreKey(header.s);
  if (!signedPreKey) throw new PreKeyNotFoundError(`signed prekey ${header.s}`);
  const oneTimePreKey = header.o === undefined ? null : await reader.loadOneTimePreKey(header.o);
  if (header.o !== undefined && !oneTimePreKey)
    throw new PreKeyNotFoundError(`one-time prekey ${header.o}`);

  const { local, remoteDeviceId, now = Date.now() } = reader;
  let agreement: Agreement;
  try {
    agreement = x3dhRespond(sodium, local, remoteDeviceId, header, signedPreKey, oneTimePreKey);
  } catch {
    throw new DecryptionError('Invalid X3DH header');
  }
  const ratchet = initBob(sodium, agreement.sk, signedPreKey);
  wipe(agreement.sk);
  return {
    v: 1,
    ratchet,
    ad: sodium.to_base64(agreement.ad),
    baseKey: header.ek,
    remoteIdentityKey: header.ik,
    pendingPreKey: null,
    createdAt: now,
  };
}

function openPlainSlot(
  record: SessionRecord | null,
  ratchetKey: string,
  reader: SlotReader,
  openWith: OpenWith,
): OpenedSlot {
  const held = heldSessions(record);
  if (held.length === 0) throw new SessionNotFoundError();

  const candidates = held.filter(
    ({ remoteIdentityKey }) => remoteIdentityKey === reader.remoteIdentityKey,
  );
  const knowing = candidates.filter(({ ratchet }) => knowsRatchetKey(ratchet, ratchetKey));
  const others = candidates.filter((session) => !knowing.includes(session));
  const failures: { error: DecryptionError; knew: boolean }[] = [];
  for (const session of [...knowing, ...others]) {
    try {
      // The prekey header is no longer needed, because this answer proves that the other device has
      // the session.
      return openWith({ ...session, pendingPreKey: null });
    } catch (error) {
      if (!(error instanceof DecryptionError)) throw error;
      failures.push({ error, knew: knowing.includes(session) });
    }
  }
  throw worstOf(failures);
}

const knowsRatchetKey = ({ dhr, skipped, old = [] }: RatchetState, dh: string): boolean =>
  dhr === dh || skipped.some((key) => key.dh === dh) || old.includes(dh);

/** Chooses the error that best explains why no session could decrypt the message. */
function worstOf(failures: { error: DecryptionError; knew: boolean }[]): DecryptionError {
  const isTooFar = (error: DecryptionError) => error instanceof TooManySkippedMessagesError;

  if (failures.some(({ error }) => error instanceof DuplicateMessageError))
    return new DuplicateMessageError();
  if (failures.some(({ error, knew }) => knew && !isTooFar(error)))
    return new DecryptionError('Message failed authentication (tampered or corrupted)');
  if (failures.some(({ error }) => isTooFar(error))) return new TooManySkippedMessagesError();
  return new SessionMismatchError();
}

/** Associated data that binds the slot to both devices and to one message. */
const slotData = (sodium: Sodium, session: SessionState, binding: Uint8Array): Uint8Array[] => [
  unb64(sodium, session.ad),
  binding,
];

/**
 * Keeps at most `left` keys for late messages, those of the newest sessions. Each message reads and
 * writes the whole record, so its sender could otherwise make the record large enough to keep a
 * phone busy.
 */
function withKeys([session, ...older]: SessionState[], left: number): SessionState[] {
  if (!session) return [];
  const skipped = left > 0 ? session.ratchet.skipped.slice(-left) : [];
  const limited = { ...session, ratchet: { ...session.ratchet, skipped } };
  return [limited, ...withKeys(older, left - skipped.length)];
}

const heldSessions = (record: SessionRecord | null): SessionState[] =>
  record ? [...(record.active ? [record.active] : []), ...record.previous] : [];
