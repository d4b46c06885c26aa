/*
 * Checks the one-line texts for messages: labels by type, previews in the chat list and translated
 * quotes. The tables run in English, while two tests switch to Hindi to prove that stored English
 * words are translated when shown. The language is shared by the tests in this file, so those two
 * must put it back.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { ConversationRecord, LastMessage } from '@/core/storage/conversationRecord';
import type { MessageType } from '@/core/storage/messageRecord';
import { applyLanguage, t } from '@/i18n/translate';
import { previewBody } from '@/messages/format/messagePreview';
import { after, messageWith } from '@/messages/message.fixture';
import { conversationPreview, quoteText, typeLabel } from './messageLabels';

// The columns are type, content, expected icon and expected text. An image ignores its caption,
// while a document shows its own title without the symbol. With the symbol alone no title is left,
// so the name of the type is used.
test.each<[MessageType, string | undefined, string | undefined, string]>([
  ['text', 'hello there', undefined, 'hello there'],
  ['system', undefined, undefined, ''],
  ['image', 'a caption', 'image', 'Photo'],
  ['document', '📄 my tax return.pdf', 'file', 'my tax return.pdf'],
  ['document', 'my tax return.pdf', 'file', 'my tax return.pdf'],
  ['document', '📄 ', 'file', 'Document'],
  ['poll', '📊 Where to eat?', 'poll', 'Where to eat?'],
  ['event', undefined, 'calendar', 'Event'],
])(
  'a message of the type %s with the content %j has a one-line description',
  (type, content, icon, text) => {
    // toEqual ignores undefined properties, so an undefined icon also matches a label that has no
    // icon key.
    expect(typeLabel(t, type, content)).toEqual({ icon, text });
  },
);

// A row lists only the fields that differ from the defaults below. The notice stays without "You:"
// although it is own, and a typed 🚫 must not be taken for a deleted message.
test.each<[Partial<LastMessage>, string, string | undefined]>([
  [{ content: 'hello' }, 'Ann: hello', undefined],
  [{ content: 'hello', isOwn: true }, 'You: hello', undefined],
  [{ messageType: 'image' }, 'Ann: Photo', 'image'],
  [{ messageType: 'system', content: 'You left', isOwn: true }, 'You left', undefined],
  [
    { content: previewBody(messageWith({ revokedAt: after(0) })) },
    'This message was deleted',
    'ban',
  ],
  [{ content: '🚫 no parking' }, 'Ann: 🚫 no parking', undefined],
])('the chat list describes the last message %j', (changes, text, icon) => {
  const lastMessage = { content: '', messageType: 'text', isOwn: false, ...changes };
  // A group, because a direct chat would show no sender. Ann Lee is shortened to Ann in the
  // expected texts.
  const group = {
    conversationType: 'group',
    lastMessage: { ...lastMessage, senderName: 'Ann Lee' },
  } as ConversationRecord;
  expect(conversationPreview(t, group)).toEqual({ icon, text });
});

test('labels of payments, unnamed places and bot data are in the chosen language', async () => {
  // Registered before the switch, so that English returns even if an assertion fails.
  onTestFinished(() => applyLanguage('en'));
  await applyLanguage('hi');
  // The contents are stored in English. Payments keep their amount and translate the words after
  // it, and a place titled just "Location" counts as unnamed.
  const labels = [
    typeLabel(t, 'payment', '₹250 · Payment request'),
    typeLabel(t, 'payment', '₹99.50 · Payment'),
    typeLabel(t, 'location', '📍 Location'),
    typeLabel(t, 'bot_data', 'Sent data to the bot'),
  ];
  expect(labels.map(({ text }) => text)).toEqual([
    '₹250 · पेमेंट का अनुरोध',
    '₹99.50 · पेमेंट',
    'लोकेशन',
    'बॉट को डेटा भेजा',
  ]);
});

test('a chat without messages says that it is encrypted', () => {
  // Without a lastMessage the preview returns early, so the cast record needs no other fields.
  const chat = { conversationType: 'direct' } as ConversationRecord;
  expect(conversationPreview(t, chat)).toEqual({ icon: 'lock', text: 'End-to-end encrypted' });
});

test('a quote translates the words of the app, and leaves what people wrote', async () => {
  onTestFinished(() => applyLanguage('en'));
  await applyLanguage('hi');
  // Has to be built after applyLanguage, because t gives the texts of the language in use at the
  // time of the call.
  const said = {
    '📷 Photo': `📷 ${t('preview.photo')}`,
    '🎤 Voice message': `🎤 ${t('preview.voice')}`,
    '📍 Location': `📍 ${t('attach.location')}`,
    '₹1,250.50 · Payment request': `₹1,250.50 · ${t('preview.paymentRequest')}`,
    '❤️ Sticker': `❤️ ${t('stickers.sticker')}`,
  };
  for (const [quote, text] of Object.entries(said)) expect(quoteText(t, quote)).toBe(text);
  // Near misses stay as they are, since a quote must match as a whole: "Photo" lacks its symbol,
  // "Nice" is plain ASCII before "Sticker", and the payment has no amount.
  for (const words of ['📷 Photo of us', 'Photo', 'Nice Sticker', 'Thanks for the Payment'])
    expect(quoteText(t, words)).toBe(words);
});
