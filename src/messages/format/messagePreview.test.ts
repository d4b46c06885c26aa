/*
 * Tests the one-line texts that stand for a message: in the chat list, next to an icon, and in
 * place of a message that could not be decrypted.
 */
import { expect, test } from 'vitest';
import {
  DecryptionError,
  DuplicateMessageError,
  NotAddressedToDeviceError,
  OwnMessageUnavailableError,
  SessionNotFoundError,
  UntrustedIdentityError,
} from '@/core/crypto/decryptionErrors';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { after, messageWith } from '../message.fixture';
import { decryptFailureText } from './decryptFailureText';
import { messagePreview, previewLine } from './messagePreview';
import { withoutSymbol } from './previewSymbols';

// Each row changes a message that is otherwise an own text reading "hello". That is why the video
// shows "hello" as its caption, while the voice message shows a fixed text in spite of its
// content. Notices and deleted messages name no sender, even in a group.
test.each<[Partial<MessageRecord>, string]>([
  [{}, 'You: hello'],
  [{ messageType: 'image', content: undefined }, 'You: 📷 Photo'],
  [{ messageType: 'video', isOwn: false, senderName: 'Bela' }, 'Bela: 🎥 hello'],
  [{ messageType: 'voice', isOwn: false }, 'Someone: 🎤 Voice message'],
  [{ messageType: 'document', content: 'Rent of May.pdf' }, 'You: 📄 Rent of May.pdf'],
  [{ messageType: 'document', content: '' }, 'You: 📄 Document'],
  [{ messageType: 'unavailable' }, 'You: 🔒 Encrypted message'],
  [{ messageType: 'poll', content: '📊 Lunch?' }, 'You: 📊 Lunch?'],
  [{ messageType: 'system' }, 'hello'],
  [{ revokedAt: after(0) }, '🚫 You deleted this message'],
  [{ revokedAt: after(0), isOwn: false }, '🚫 This message was deleted'],
])('in the chat list, %o reads "%s"', (changes, line) => {
  const message = messageWith(changes);
  expect(previewLine(message, true)).toBe(line);
  // Outside groups the same line is expected without its sender, so the prefix is cut off. Lines
  // that have none stay as they are.
  expect(previewLine(message, false)).toBe(line.replace(/^(You|Bela|Someone): /, ''));
});

// The symbol goes only where the type puts one. A text that starts with 📊 was typed that way and
// keeps it, and a poll loses the first symbol but not the 🎉 of its question.
test.each([
  ['document', messagePreview('document', 'Rent of May.pdf'), 'Rent of May.pdf'],
  ['document', 'Rent of May.pdf', 'Rent of May.pdf'],
  ['poll', '📊 🎉 Party?', '🎉 Party?'],
  ['text', '📊 Sales rose', '📊 Sales rose'],
] as const)('next to an icon, the %s "%s" reads "%s"', (type, preview, text) => {
  expect(withoutSymbol(type, preview)).toBe(text);
});

test('a message that cannot be decrypted shows the reason', () => {
  // In the order of the texts below. The last two, a plain `DecryptionError` and a string, both
  // get the general text.
  const errors = [
    new OwnMessageUnavailableError(),
    new NotAddressedToDeviceError(),
    new SessionNotFoundError(),
    new UntrustedIdentityError(),
    new DuplicateMessageError(),
    new DecryptionError(),
    'anything',
  ];
  expect(errors.map(decryptFailureText)).toEqual([
    'Sent from this device before it was reset; no copy is kept here.',
    'This message was sent before this device was linked.',
    "This message couldn't be decrypted: the secure session was out of sync and has been reset. Ask the sender to send it again.",
    "This message couldn't be decrypted: the sender's security key doesn't match.",
    "This message couldn't be decrypted again on this device.",
    "This message couldn't be decrypted.",
    "This message couldn't be decrypted.",
  ]);
});
