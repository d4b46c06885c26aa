import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { DecryptionError, NotAddressedToDeviceError } from './decryptionErrors';
import { generateIdentityKeyPair } from './identityKeys';
import { type MessageEnvelope, parseAnyEnvelope, serializeEnvelope } from './messageEnvelope';
import { decryptEnvelope, encryptEnvelope } from './staticEnvelope';

const sodium = await getSodium();
const context = { conversationId: 'chat', messageId: 'message', senderDeviceId: 'phone' };
const [sender, reader, stranger] = [1, 2, 3].map(() => generateIdentityKeyPair(sodium));
if (!sender || !reader || !stranger) throw new Error('three keys were made');

const envelope = encryptEnvelope(sodium, 'नमस्ते', context, sender.secretKey, [
  { deviceId: 'tablet', publicKey: reader.publicKey },
  { deviceId: 'tablet', publicKey: stranger.publicKey },
]);

const open = (changes: Partial<MessageEnvelope> = {}, ids = context, from = sender.publicKey) =>
  decryptEnvelope(sodium, { ...envelope, ...changes }, ids, 'tablet', reader.secretKey, from);

test('a device can read its envelope, and the first entry counts if it is listed twice', () => {
  expect(Object.keys(envelope.k)).toEqual(['tablet']);
  expect(envelope.k.tablet).toHaveLength(139);
  expect(open(parseAnyEnvelope(serializeEnvelope(envelope)))).toBe('नमस्ते');
});

test.each<[string, () => string, Error]>([
  [
    'from somebody else',
    () => open({}, context, stranger.publicKey),
    new DecryptionError('Key slot could not be opened (wrong sender key or tampered)'),
  ],
  [
    'copied into another message',
    () => open({}, { ...context, messageId: 'other' }),
    new DecryptionError('Key slot is bound to a different message'),
  ],
  ['with a damaged body', () => open({ c: `A${envelope.c}` }), new DecryptionError()],
  [
    'without a slot for this device, damaged or not',
    () => open({ k: {}, c: '' }),
    new NotAddressedToDeviceError(),
  ],
])('an envelope %s is refused', (_, attempt, error) => {
  expect(attempt).toThrow(error);
});

test('encrypting without recipients fails', () => {
  expect(() => encryptEnvelope(sodium, '', context, sender.secretKey, [])).toThrow(
    'No recipient devices to encrypt for',
  );
});
