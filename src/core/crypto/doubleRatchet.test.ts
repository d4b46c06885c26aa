/*
 * Tests the double ratchet as a conversation between two sides that share a secret and a prekey.
 * Each `Side` passes its state to the pure encrypt and decrypt functions and keeps the state they
 * return, so a call that throws leaves the side as it was. Many tests rely on this: they first
 * provoke a refusal and then read a genuine message with the same side. One test uses no `Side`
 * and repeats the key derivation with Node's own crypto, which pins the format of the bytes.
 */
import { createHmac, hkdfSync } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { concat, utf8 } from './bytes';
import {
  DecryptionError,
  DuplicateMessageError,
  TooManySkippedMessagesError,
} from './decryptionErrors';
import {
  decodeHeader,
  initAlice,
  initBob,
  type RatchetState,
  ratchetDecrypt,
  ratchetEncrypt,
  SKIPPED_KEY_MAX_AGE_MS,
} from './doubleRatchet';
import { generateX25519KeyPair } from './identityKeys';

const sodium = await getSodium();
const data = utf8('associated data');

interface Message {
  header: Uint8Array;
  ciphertext: Uint8Array;
}

/** One device with its newest state, which is frozen so that no code can change it in place. */
class Side {
  state: RatchetState;

  constructor(state: RatchetState) {
    this.state = frozen(state);
  }

  /**
   * The numbers in the texts start again at 0 with each call, while the message numbers in the
   * headers go on. So the first text of any later call is `text 0` too.
   */
  writes(count = 1): Message[] {
    return Array.from({ length: count }, (_, i) => {
      const { state, ...message } = ratchetEncrypt(sodium, this.state, utf8(`text ${i}`), [data]);
      this.state = frozen(state);
      return message;
    });
  }

  /**
   * `now` is 0 unless a test is about age, so stored keys don't expire by the real clock.
   */
  reads(message: Message | undefined, now = 0): string {
    if (!message) throw new Error('there is no such message');
    const header = decodeHeader(sodium, message.header);
    const opened = ratchetDecrypt(sodium, this.state, header, message.ciphertext, [data], now);
    this.state = frozen(opened.state);
    return Buffer.from(opened.plaintext).toString();
  }
}

/**
 * Freezes nested objects and arrays first. This works because the state holds its keys as text:
 * `Object.freeze` throws for a typed array that has elements.
 */
function frozen<T>(value: T): T {
  if (typeof value === 'object' && value !== null) Object.values(value).forEach(frozen);
  return Object.freeze(value);
}

/**
 * `asha` starts the session and can write at once. `bela` has no sending chain until he has read a
 * message.
 */
function conversation(): [asha: Side, bela: Side] {
  const preKey = generateX25519KeyPair(sodium);
  const sk = sodium.randombytes_buf(32);
  return [new Side(initAlice(sodium, sk, preKey.pub)), new Side(initBob(sodium, sk, preKey))];
}

test('the first message can be decrypted by hand, step by step', () => {
  const preKey = generateX25519KeyPair(sodium);
  const sk = sodium.randombytes_buf(32);
  const state = initAlice(sodium, sk, preKey.pub);
  const { header, ciphertext } = ratchetEncrypt(sodium, state, utf8('hello'), [data]);

  const bytesOf = (text: string) => Buffer.from(text, 'base64url');
  // The prekey's private half with the sender's public key gives the same secret as the sender got
  // from the opposite halves.
  const shared = sodium.crypto_scalarmult(bytesOf(preKey.priv), bytesOf(state.dhs.pub));
  // The first 32 bytes are the next root key and the last 32 the key of the sending chain.
  const root = Buffer.from(hkdfSync('sha512', shared, sk, 'Halu-Ratchet-1', 64));
  const messageKey = createHmac('sha512', root.subarray(32)).update('\x01').digest();
  // 56 bytes are a key of 32 and a nonce of 24.
  const keys = new Uint8Array(
    hkdfSync('sha512', messageKey.subarray(0, 32), '', 'Halu-MessageKeys-1', 56),
  );
  // The last eight bytes are two numbers of four bytes, both 0: there was no previous chain, and
  // this is message 0.
  expect(Buffer.from(header)).toEqual(Buffer.concat([bytesOf(state.dhs.pub), Buffer.alloc(8)]));
  // The authenticated data starts with the length of the associated data in four bytes, highest
  // first, and ends with the header. A changed header therefore makes decryption fail.
  const plaintext = sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(
    null,
    ciphertext,
    Buffer.concat([Buffer.from([0, 0, 0, data.length]), data, header]),
    keys.subarray(32),
    keys.subarray(0, 32),
  );
  expect(Buffer.from(plaintext).toString()).toBe('hello');
});

test('messages can be read in any order, but only once', () => {
  const [asha, bela] = conversation();
  const messages = asha.writes(3);
  // Reading number 2 first stores the keys of 0 and 1. Each is removed when its message is read,
  // so none is left.
  expect([2, 0, 1].map((i) => bela.reads(messages[i]))).toEqual(['text 2', 'text 0', 'text 1']);
  expect(bela.state.skipped).toEqual([]);

  const beforeReply = bela.state;
  // The reply gives `asha` a new ratchet key, which her next message carries to `bela`. Her
  // earlier key then moves to his `old` list, and that is how the replayed messages below are
  // recognised.
  asha.reads(bela.writes()[0]);
  bela.reads(asha.writes()[0]);
  expect(bela.state.dhr).not.toBe(beforeReply.dhr);
  for (const message of messages)
    expect(() => bela.reads(message)).toThrow(new DuplicateMessageError());
});

test('a late message can still be read after both sides have changed their ratchet keys', () => {
  const [asha, bela] = conversation();
  const [first, late] = asha.writes(2);
  bela.reads(first);
  asha.reads(bela.writes()[0]);
  // This header says that the previous chain had 2 messages. `bela` has read one of them, so he
  // stores the key of number 1 before he changes to the new chain.
  const [answer] = asha.writes();
  expect(bela.reads(answer)).toBe('text 0');
  expect(bela.reads(late)).toBe('text 1');
});

test('a message can be read if at most 1000 messages before it are missing', () => {
  const [asha, bela] = conversation();
  const messages = asha.writes(1002);
  // With nothing read yet, number 1001 is refused because 0 + 1000 < 1001. Number 1000 is just
  // within the limit and leaves the keys of 0 to 999.
  expect(() => bela.reads(messages[1001])).toThrow(new TooManySkippedMessagesError());
  expect(bela.reads(messages[1000])).toBe('text 1000');
  expect(bela.state.skipped).toHaveLength(1000);
  expect(bela.reads(messages[1001])).toBe('text 1001');
  expect(bela.reads(messages[0])).toBe('text 0');
});

test('a forged message that claims to be far ahead is refused quickly', () => {
  const [asha, bela] = conversation();
  bela.reads(asha.writes()[0]);
  const [message] = asha.writes();
  if (!message) throw new Error('a message was written');
  // Two numbers of four bytes, each 3 × 256 = 768. Both are below the limit of 1000, so the
  // message is refused only when its decryption fails, after the chain has been followed to number
  // 768.
  const numbers = Uint8Array.of(0, 0, 3, 0, 0, 0, 3, 0);
  const header = concat(sodium.crypto_box_keypair().publicKey, numbers);
  const hash = vi.spyOn(sodium, 'crypto_hash');
  // The other tests use the same `sodium` object, so the spy must go even if this test fails.
  onTestFinished(() => hash.mockRestore());
  expect(() => bela.reads({ ...message, header })).toThrow(new DecryptionError());
  // Two hashes for each of the 768 skipped messages, and a few more.
  expect(hash.mock.calls.length).toBeLessThan(1600);
});

test('a late message can be read for 30 days', () => {
  const [asha, bela] = conversation();
  const [first, second, third] = asha.writes(3);
  bela.reads(third, 1);
  // The keys were stored at time 1, so their age is now exactly the maximum, which is still
  // allowed.
  expect(bela.reads(first, 1 + SKIPPED_KEY_MAX_AGE_MS)).toBe('text 0');
  // One millisecond later the key is dropped. Number 1 is below the 3 that the chain has reached,
  // so the message looks like one that was already read.
  expect(() => bela.reads(second, 2 + SKIPPED_KEY_MAX_AGE_MS)).toThrow(new DuplicateMessageError());
});

test('a device can send if it has started the session or read a message', () => {
  const [asha, bela] = conversation();
  expect(() => bela.writes()).toThrow('Session cannot send yet (no sending chain)');
  bela.reads(asha.writes()[0]);
  expect(asha.reads(bela.writes()[0])).toBe('text 0');
});

test('a message with any changed byte is refused, and the original can still be read', () => {
  const [asha, bela] = conversation();
  const [message] = asha.writes();
  if (!message) throw new Error('a message was written');
  for (const part of ['header', 'ciphertext'] as const) {
    for (const at of message[part].keys()) {
      const bytes = message[part].with(at, (message[part][at] ?? 0) ^ 1);
      // The class is checked and not the text, because the reasons differ. A change in the highest
      // byte of a message number, for instance, gives 16777216 and thus
      // `TooManySkippedMessagesError`.
      expect(() => bela.reads({ ...message, [part]: bytes })).toThrow(DecryptionError);
    }
  }
  expect(() => bela.reads({ ...message, header: message.header.subarray(1) })).toThrow(
    new DecryptionError('Malformed ratchet header'),
  );
  expect(bela.reads(message)).toBe('text 0');
});
