/*
 * Checks that the backup format opens what it has written and refuses what was changed. One backup
 * key, with a passphrase slot and a recovery slot for the account "asha", is made once and shared
 * by the tests. The helpers write and open default to these values, and withHeader edits the
 * header of a finished file but leaves its records alone. The offsets into that file are worked
 * out by hand, so they must follow the layout in backupFile.
 */
import { expect, test } from 'vitest';
import { concat, fromUtf8, readU32, u32, utf8 } from '@/core/crypto/bytes';
import { getSodium } from '@/platform/crypto/sodium';
import { BackupError } from './backupError';
import { decryptBackup, encryptBackup } from './backupFile';
import {
  type BackupSecret,
  createPassphraseSlot,
  createRecoverySlot,
  generateBackupKey,
  validatePassphrase,
} from './keySlots';
import { generateRecoveryKey, parseRecoveryKey } from './recoveryKey';

const sodium = await getSodium();
const backupKey = generateBackupKey(sodium);
/**
 * The é and the ligature ﬁ change under Unicode normalization, so opening with the NFKD form below
 * succeeds only if both spellings lead to the same key.
 */
const passphrase = 'café of the ﬁnest kind';
const recoveryKey = generateRecoveryKey(sodium);
const recoverySecret = parseRecoveryKey(sodium, recoveryKey);
/**
 * The lowest limits that parseSlot accepts keep the derivation quick, because the test of cuts and
 * bits repeats it for many damaged files.
 */
const slots = [
  await createPassphraseSlot(sodium, backupKey, 'asha', passphrase, {
    opslimit: 1,
    memlimit: 8192,
  }),
  await createRecoverySlot(sodium, backupKey, 'asha', recoverySecret),
];
const write = (plaintext: Uint8Array, used = slots) =>
  encryptBackup(sodium, { backupKey, userId: 'asha', createdAt: 'then', slots: used, plaintext });
const open = (bytes: Uint8Array, secret: BackupSecret = { recoverySecret }, userId = 'asha') =>
  decryptBackup(sodium, bytes, secret, userId);

const file = await write(new Uint8Array(65537));
const bodyAt = 12 + readU32(file, 8);
/**
 * Skips the 24-byte stream header, the 4-byte length and the first record, which is 65536 bytes
 * plus 17 of overhead.
 */
const secondRecordAt = bodyAt + 24 + 4 + 65553;
function withHeader(change: (text: string) => string) {
  const header = utf8(change(fromUtf8(file.subarray(12, bodyAt))));
  return concat(file.subarray(0, 8), u32(header.length), header, file.subarray(bodyAt));
}

test.for([
  [0, 1],
  [65536, 1],
  [65537, 2],
] as const)(
  '%i bytes are stored in %i records, and either secret opens them',
  async ([length, records]) => {
    const plaintext = sodium.randombytes_buf(Math.min(length, 65536));
    const whole = concat(plaintext, new Uint8Array(length - plaintext.length));
    const bytes = await write(whole);
    // A record adds 21 bytes: 4 for its length and 17 for encryption. Even 0 bytes need one
    // record, to carry the final mark.
    expect(bytes).toHaveLength(bodyAt + 24 + length + 21 * records);
    for (const secret of [{ recoverySecret }, { passphrase: passphrase.normalize('NFKD') }])
      expect(Buffer.from((await open(bytes, secret)).plaintext).equals(whole)).toBe(true);
  },
);

// The cases reach different checks. With "bela" in the header the account test passes, but the
// slot was bound to "asha" and does not unwrap. A memlimit of 2000000000 is above 2 ** 30, so the
// slot is dropped and the passphrase counts as missing.
test.for<[string, () => Promise<unknown>]>([
  ['This is not a Halu backup.', () => open(file.subarray(1))],
  ['made by a newer version', () => open(withHeader((text) => text.replace('"v":1', '"v":2')))],
  ['was modified', () => open(withHeader((text) => text.replace('then', 'later')))],
  ['is truncated', () => open(file.subarray(0, secondRecordAt))],
  ['is truncated', () => open(file.subarray(0, secondRecordAt + 2))],
  ['file is damaged', () => open(file.subarray(0, -1))],
  ['trailing data', () => open(concat(file, Uint8Array.of(0)))],
  ['a different account', () => open(file, { recoverySecret }, 'bela')],
  [
    'Wrong recovery key',
    () =>
      open(
        withHeader((text) => text.replace('asha', 'bela')),
        { recoverySecret },
        'bela',
      ),
  ],
  ['Wrong passphrase.', () => open(file, { passphrase: `${passphrase} ` })],
  [
    'has no passphrase',
    () =>
      open(
        withHeader((text) => text.replace('8192', '2000000000')),
        { passphrase },
      ),
  ],
  ['has no recovery key', async () => open(await write(utf8('x'), slots.slice(0, 1)))],
])('a wrong file or secret is rejected with "%s"', async ([message, opening]) => {
  await expect(opening()).rejects.toThrow(message);
});

test('every cut and every changed bit is noticed', async () => {
  const small = await write(utf8('a short history'));
  for (const at of small.keys()) {
    // Flips one bit per byte, at a position that moves along: bit 1 in byte 9, for example.
    const changed = small.map((byte, index) => (index === at ? byte ^ (1 << (at % 8)) : byte));
    for (const bytes of [changed, small.subarray(0, at)])
      for (const secret of [{ recoverySecret }, { passphrase }])
        await expect(open(bytes, secret), `at ${at}`).rejects.toBeInstanceOf(BackupError);
  }
});

test('a passphrase has at least twelve characters, which are not all the same', () => {
  // Ten emoji are 20 UTF-16 units but only 10 characters, so the first is too short and the last,
  // with 12, passes.
  expect(['😀😁'.repeat(5), 'a'.repeat(12), '😀😁'.repeat(6)].map(validatePassphrase)).toEqual([
    'Use at least 12 characters.',
    'Choose a passphrase that is not a single repeated character.',
    null,
  ]);
});

test('a recovery key can be written down and typed again, and mistakes are reported', () => {
  expect(recoveryKey).toMatch(/^([0-9A-HJKMNP-TV-Z]{4}-){15}[0-9A-HJKMNP-TV-Z]{4}$/);
  const copied = recoveryKey
    .toLowerCase()
    .replaceAll('-', ' .\n')
    .replaceAll('0', 'o')
    .replaceAll('1', 'l');
  expect(parseRecoveryKey(sodium, copied)).toBe(recoverySecret);
  for (const [text, message] of [
    ['U', 'not part of a key'],
    [recoveryKey.slice(1), 'has 64 characters; you entered 63.'],
    [recoveryKey.slice(0, -1) + (recoveryKey.endsWith('A') ? 'B' : 'A'), 'has a typo'],
  ] as const)
    expect(() => parseRecoveryKey(sodium, text)).toThrow(message);
});
