/*
 * Checks the parsers of card and control payloads with tables that change one valid sample at a
 * time, so that the changed field alone decides the result. The first tables separate payloads
 * that are refused as a whole from those that only lose their bad optional parts. Later tests
 * cover the time limits of polls, payment links, amounts in rupees, and the round trip from
 * payload to stored message and back. The server clock is shared by the tests, so the one that
 * moves it also sets it back.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { noticeServerTime } from '@/core/serverClock';
import { SAMPLES } from '../format/payload.fixture';
import { callOrMailUrl, cleanPhone, parseContact } from './contactCard';
import { parseEvent } from './event';
import { extensionContent, extensionPayloadFromMessage } from './extensionContent';
import { isControlPayload, parseExtensionPayload } from './extensionPayload';
import { placeUrl } from './location';
import { formatINR, isTrustedPaymentLink } from './paymentCard';
import { parsePoll } from './poll';

// Imports run before the rest of a module, and the payment hosts are read while `paymentCard`
// loads. Hoisting sets them earlier still; otherwise the default hosts would apply and the example
// links below would be refused.
vi.hoisted(() => {
  process.env.EXPO_PUBLIC_PAYMENT_SHORT_LINK_HOST = 'short.example';
  process.env.EXPO_PUBLIC_PAYMENT_DOMAIN = 'gateway.example';
});

const { ownSticker, gif, request, paymentStatus, vote, answer, location, contact, event } = SAMPLES;
const { poll } = SAMPLES.poll;
/**
 * Merges changes into the card of the valid request, one level deeper than a plain spread of the
 * payload would.
 */
const card = (change: object) => ({ ...request, card: { ...request.card, ...change } });
const link = { method: 'link', linkUrl: 'https://short.example/i/a_b-1.x' };
const option = (id: string, text = 'x') => ({ id, text });
/**
 * Gives the ids o0, o1 and so on, which are distinct and match the id pattern, so only the count
 * can make a poll invalid.
 */
const options = (count: number) => Array.from({ length: count }, (_, index) => option(`o${index}`));

// Several rows sit right at a limit. With its two quotes, the text of 4094 letters is exactly 4096
// bytes, and one letter more is too long. The 2000 Devanagari letters take three bytes each, so
// they are too long in bytes though not in characters. The long UPI address fits the pattern, but
// its 256 + 1 + 64 = 321 characters exceed the limit of 320. A latitude of 90.0000004 would round
// to 90, but the range is checked first.
test.each([
  [{ ...ownSticker, ref: { pack: 'halu', id: 'Wave' } }, false],
  [{ ...ownSticker, ref: null }, false],
  [{ ...ownSticker, media: { ...ownSticker.media, mimeType: 'image/svg+xml' } }, false],
  [{ ...ownSticker, media: { ...ownSticker.media, size: 10.5 } }, true],
  [{ ...gif, media: { ...gif.media, mimeType: 'image/png' } }, false],
  [card({ amountPaise: 99 }), false],
  [card({ amountPaise: 150.5 }), false],
  [card({ amountPaise: 10_000_001 }), false],
  [card({ currency: 'USD' }), false],
  [card({ to: null }), false],
  [card({ ref: 'HLU-1234' }), false],
  [card({ payeeVpa: 'asha@bank@bank' }), false],
  [card({ payeeVpa: `${'a'.repeat(256)}@${'b'.repeat(64)}` }), false],
  [card({ method: 'cash' }), false],
  [card(link), true],
  [card({ ...link, linkUrl: 'https://evil.example' }), false],
  [{ ...paymentStatus, status: 'pending' }, false],
  [{ ...paymentStatus, txnRef: '#1' }, false],
  [{ ...paymentStatus, target: '0123456' }, false],
  [{ t: 'bot_data', data: `"${'x'.repeat(4094)}"` }, true],
  [{ t: 'bot_data', data: `"${'x'.repeat(4095)}"` }, false],
  [{ t: 'bot_data', data: `"${'अ'.repeat(2000)}"` }, false],
  [{ t: 'bot_data', data: 'order' }, false],
  [{ ...vote, opts: [] }, true],
  [{ ...vote, opts: Array(13).fill('a') }, false],
  [{ ...vote, opts: ['constructor'] }, false],
  [{ ...answer, r: undefined }, false],
  [{ ...answer, r: 'yes' }, false],
  [{ ...location, loc: { lat: 90.0000004, lng: 0 } }, false],
  [{ ...contact, contact: { name: 'Bela', phones: ['12', 'call me'], emails: [] } }, false],
  [{ ...event, event: { title: 'x', start: 'March 7' } }, false],
  [{ ...event, event: { title: 'x', start: '2026-03-07T10:00:00' } }, false],
])('%o is valid: %s', (payload, isValid) => {
  expect(parseExtensionPayload(payload) !== null).toBe(isValid);
});

// Each row pairs an input with what is left of it. The event starts at 15:30 in a zone 5:30 ahead,
// which is 10:00 UTC, so an end at 09:59:59 UTC lies before the start and is dropped. An accuracy
// of 1,000,000 is just outside its limit. Of the eight phone numbers the first is too short, and
// five of the other seven are kept.
test.each([
  [{ ...ownSticker, ref: SAMPLES.sticker.ref, emoji: '👋' }, SAMPLES.sticker],
  [
    {
      ...gif,
      media: { ...gif.media, width: -1, height: 1e9, thumb: 'AAAA' },
      title: '',
    },
    { ...gif, title: undefined },
  ],
  [card({ payeeName: '' }), card({ payeeName: undefined })],
  [
    { ...paymentStatus, txnRef: 7, verified: 1 },
    { ...paymentStatus, txnRef: undefined, verified: undefined },
  ],
  [
    { ...vote, opts: ['b', 'a', 'b'] },
    { ...vote, opts: ['b', 'a'] },
  ],
  [
    { ...location, loc: { lat: 12.3456785, lng: 180, acc: 1_000_000, name: ' ' } },
    { ...location, loc: { lat: 12.345679, lng: 180 } },
  ],
  [
    {
      ...contact,
      contact: { name: ' Bela ', phones: ['1', ...Array(7).fill(' 100 ')], emails: 'b@c.d' },
    },
    { ...contact, contact: { name: 'Bela', phones: Array(5).fill('100'), emails: [] } },
  ],
  [
    {
      ...event,
      event: {
        title: 'x',
        start: '2026-03-01 15:30:00+05:30',
        end: '2026-03-01T09:59:59Z',
        allDay: 1,
      },
    },
    { ...event, event: { title: 'x', start: '2026-03-01T10:00:00.000Z' } },
  ],
])('only the valid parts of %o are kept', (payload, kept) => {
  // `toEqual` treats a key that is undefined like a missing one, so dropped fields may be written
  // either way in the table.
  expect(parseExtensionPayload(payload)).toEqual(kept);
});

// Twelve options are the most a poll can have. An id that occurs twice, an id with a capital
// letter or a blank text refuses the whole poll, not just that option.
test.each([
  [{ q: ' ' }, false],
  [{ opts: options(1) }, false],
  [{ opts: options(12) }, true],
  [{ opts: options(13) }, false],
  [{ opts: [option('a'), option('a')] }, false],
  [{ opts: [option('a'), option('B')] }, false],
  [{ opts: [option('a'), option('b', ' ')] }, false],
])('a poll with %o is valid: %s', (change, isValid) => {
  expect(parsePoll({ ...poll, ...change }) !== null).toBe(isValid);
});

test("a poll's end is ignored before 2026, or more than 32 days from now", () => {
  // A fixed time makes the limit exact: 1 June plus 31 days and one day of tolerance is 3 July at
  // 00:00, which is itself excluded.
  const now = Date.parse('2026-06-01T00:00:00Z');
  const endOf = (ends: string) => parsePoll({ ...poll, ends }, now)?.ends;
  expect(endOf('2026-01-01T00:00:00Z')).toBeUndefined();
  expect(endOf('2026-01-01T00:00:00.001Z')).toBe('2026-01-01T00:00:00.001Z');
  expect(endOf('2026-07-02T23:59:59Z')).toBe('2026-07-02T23:59:59.000Z');
  expect(endOf('2026-07-03T00:00:00Z')).toBeUndefined();
});

test("a poll's end is read correctly on a phone whose clock is months behind", () => {
  // The end must lie more than 32 days ahead of the phone's own clock. It would then be dropped if
  // `parsePoll` measured from that clock and not from the server's.
  const inMonths = Date.now() + 100 * 86_400_000;
  // Registered before the clock is moved, so that the following tests get the real time back even
  // if this one fails.
  onTestFinished(() => noticeServerTime(Date.now()));
  noticeServerTime(inMonths);
  const ends = new Date(inMonths + 60_000).toISOString();
  expect(parsePoll({ ...poll, ends })?.ends).toBe(ends);
});

// The short link host has to match exactly, while the payment domain may also have subdomains.
// Ports, queries, capital letters in the host and user names before an @ do not fit the link
// pattern. The last address is refused for its length of 278 characters.
test.each([
  ['https://short.example', true],
  ['https://gateway.example/pay', true],
  ['https://pay.gateway.example/x', true],
  ['https://evilgateway.example/x', false],
  ['https://sub.short.example/x', false],
  ['http://short.example/x', false],
  ['https://short.example:443/x', false],
  ['https://short.example/x?y', false],
  ['https://SHORT.example/x', false],
  ['https://short.example@evil.example/x', false],
  [`https://short.example/${'x'.repeat(256)}`, false],
])('%s is accepted as a payment link: %s', (address, isTrusted) => {
  expect(isTrustedPaymentLink(address)).toBe(isTrusted);
});

// The last three digits of the rupees form one group and the digits before them go in pairs, so
// the third comma position differs from Western grouping.
test.each([
  [100, '₹1'],
  [150, '₹1.50'],
  [12_305, '₹123.05'],
  [100_000, '₹1,000'],
  [10_000_000, '₹1,00,000'],
  [123_456_789, '₹12,34,567.89'],
])('%i paise are shown as %s', (paise, text) => {
  expect(formatINR(paise)).toBe(text);
});

test('every card gets a preview text, and can be sent again', () => {
  // The samples also contain votes, answers and status updates, which have no preview and are
  // never stored as messages of their own.
  const cards = Object.values(SAMPLES).filter(
    (sample) => parseExtensionPayload(sample) && !isControlPayload(sample),
  ) as Parameters<typeof extensionContent>[0][];
  const stored = cards.map(extensionContent);
  expect(stored.map(({ content }) => content)).toEqual([
    '👋 Sticker',
    'Sticker',
    'GIF',
    '₹250.50 · Payment request',
    'Sent data to the bot',
    '📊 Lunch?',
    '📍 Gate',
    '👤 Bela',
    '📅 Wedding',
  ]);
  // Adds fields that only a stored attachment has, to show that they do not come out again when
  // the card is sent once more.
  const withPlace = stored.map(({ ext, media }) => ({
    ext,
    media: media && { ...media, localUri: 'file:///x', playedAt: 'x' },
  }));
  expect(withPlace.map(extensionPayloadFromMessage)).toEqual(cards);
});

test('half a character in a card does not break the links that open its place or contact', () => {
  // `encodeURIComponent` throws on half of a surrogate pair, so the parser has to remove it. The
  // complete pair of the rain cloud must survive.
  const event = parseEvent({ title: 'Tea', start: '2027-01-01T10:00:00Z', place: '\ud83dPune 🌧' });
  expect(placeUrl(event?.place ?? '')).toMatch(/=Pune%20%F0%9F%8C%A7$/);
  const contact = parseContact({ name: 'Asha', emails: ['asha\udc00@halu.test'] });
  expect(contact && callOrMailUrl(contact)).toBe('mailto:asha@halu.test');
});

// Direction marks are removed, and the special space and hyphen become plain ones. The link keeps
// only the digits and a leading plus, and also leaves out a (0) after a country code, which is
// still shown.
test.each([
  ['(+65) 9123 4567', '+65 9123 4567', 'tel:+6591234567'],
  ['(022) 2345 6789', '022 2345 6789', 'tel:02223456789'],
  ['\u202a+91\u00a098765\u201143210\u202c', '+91 98765-43210', 'tel:+919876543210'],
  ['+44 (0)20 7946 0958', '+44 (0)20 7946 0958', 'tel:+442079460958'],
])('a shared contact keeps the phone number %j', (written, shown, url) => {
  // The number goes through both `cleanPhone` and `parseContact`, so neither may spoil what the
  // other has kept.
  const contact = parseContact({ name: 'Asha', phones: [cleanPhone(written)] });
  expect(contact?.phones).toEqual([shown]);
  expect(contact && callOrMailUrl(contact)).toBe(url);
});
