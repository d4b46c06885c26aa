/*
 * Tests the parser that turns decrypted text from other devices into payloads, starting from the
 * valid samples and damaging them in many ways. Two outcomes are kept apart: a bad required field
 * makes the whole payload null, while a bad optional field is only left out. Other tests cover
 * what the server is told about a payload and which payloads may be sent again.
 */
import { expect, test } from 'vitest';
import { parsePayload, resendableInner, serverTypeFor } from './payload';
import { SAMPLES } from './payload.fixture';

const ID = '0f9a-B7c1';
/**
 * Goes through JSON as a real message does, which also drops fields set to `undefined`.
 */
const parse = (payload: unknown) => parsePayload(JSON.stringify(payload));
const { photo } = SAMPLES;

// `toEqual` treats a field that is `undefined` like a missing one; the tests below rely on this
// too.
test.each(Object.entries(SAMPLES))('%s arrives as it was sent', (_, sample) => {
  expect(parse(sample)).toEqual(sample);
});

test('the server learns only a rough type of each payload', () => {
  // Kinds with two samples, such as stickers, appear twice here, and `fromEntries` keeps the later
  // entry.
  const types = Object.values(SAMPLES).map((sample) => [sample.t, serverTypeFor(sample)]);
  expect(Object.fromEntries(types)).toEqual({
    text: 'text',
    media: 'media',
    reaction: 'reaction',
    timer: 'system',
    screen: 'control',
    edit: 'control',
    resend_req: 'control',
    resend: 'control',
    sticker: 'media',
    gif: 'media',
    payment: 'text',
    payment_status: 'reaction',
    bot_data: 'text',
    poll: 'text',
    poll_vote: 'reaction',
    location: 'text',
    contact: 'text',
    event: 'text',
    event_rsvp: 'reaction',
  });
});

test('only messages can be sent again, not changes of other messages', () => {
  const kinds = Object.values(SAMPLES).filter((sample) => resendableInner(JSON.stringify(sample)));
  expect([...new Set(kinds.map(({ t }) => t))]).toEqual([
    'text',
    'media',
    'sticker',
    'gif',
    'payment',
    'bot_data',
    'poll',
    'location',
    'contact',
    'event',
  ]);
});

// `constructor` and `__proto__` exist on every plain object, so a careless lookup by type would
// find something for them. The array `["text"]` would turn into the key `text` in such a lookup.
test.each([
  ['[]'],
  ['7'],
  ['null'],
  ['{'],
  ['{}'],
  ['{"t":"constructor"}'],
  ['{"t":"__proto__","target":"00000000"}'],
  ['{"__proto__":{"t":"text","body":"x"}}'],
  ['{"t":["text"],"body":"x"}'],
])('%s is not a message', (text) => {
  expect(parsePayload(text)).toBeNull();
});

// The pairs mark the limits: 200 ids pass and 201 don't, and an id of 7 characters is too short. A
// resend can't contain another resend. The last row is valid because version 1 ignores the chunk
// size.
test.each([
  [{ t: 'text', body: '' }, true],
  [{ t: 'reaction', target: 'x' }, false],
  [{ t: 'timer', seconds: 0 }, true],
  [{ t: 'timer', seconds: 7_776_001 }, false],
  [{ t: 'timer', seconds: 1.5 }, false],
  [{ t: 'edit', targetId: '', newText: '', editedAt: '2026-01-01T00:00:00Z' }, false],
  [{ t: 'edit', targetId: 'x', newText: '', editedAt: '2026-01-01 00:00:00Z' }, false],
  [{ t: 'resend_req', ids: Array(200).fill(ID) }, true],
  [{ t: 'resend_req', ids: Array(201).fill(ID) }, false],
  [{ t: 'resend_req', ids: [] }, false],
  [{ t: 'resend_req', ids: ['0123456'] }, false],
  [{ t: 'resend', of: ID, ps: JSON.stringify(SAMPLES.resend) }, false],
  [{ ...photo, kind: 'sticker' }, false],
  [{ ...photo, media: { ...photo.media, size: 10.5 } }, false],
  [{ ...photo, media: { ...photo.media, size: -1 } }, false],
  [{ ...photo, media: { ...photo.media, v: 3 } }, false],
  [{ ...photo, media: { ...photo.media, v: '2' } }, false],
  [{ ...photo, media: { ...photo.media, chunkSize: 1023 } }, false],
  [{ ...photo, media: { ...photo.media, v: 1 } }, true],
])('%o is valid: %s', (payload, isValid) => {
  expect(parse(payload) !== null).toBe(isValid);
});

// Each case is the given value and the one kept. Where the second is missing, `kept` is
// `undefined`, so the field must be gone while the rest of the payload stays.
test.each([
  ['fwd', [1, 1], [1000, 1000], [0], [1001], [2.5], ['3']],
  ['caption', ['', ''], [7]],
])('an invalid %s is left out', (field, ...cases) => {
  for (const [given, kept] of cases)
    expect(parse({ ...photo, [field]: given })).toEqual({ ...photo, [field]: kept });
});

// Only the part after the last slash or backslash of a file name is kept. The long name has 254 +
// 2 = 256 UTF-16 units, one too many, and the emoji goes as a whole instead of being split. A
// duration of 1.5 is rounded to 2.
test.each([
  [
    'fileName',
    ['../../../etc/x.pdf', 'x.pdf'],
    ['a\\b.txt', 'b.txt'],
    ['..hidden', 'hidden'],
    ['...'],
  ],
  ['fileName', ['\u202egpj.exe\0', 'gpj.exe'], [`${'x'.repeat(254)}😀`, 'x'.repeat(254)], [7]],
  ['durationMs', [0, 0], [1.5, 2], [86_400_000, 86_400_000], [86_400_001], ['1']],
  ['thumb', ['a+/_-9==', 'a+/_-9=='], [''], ['a==='], ['a b']],
])("an attachment's %s is cleaned, or left out if invalid", (field, ...cases) => {
  for (const [given, kept] of cases)
    expect(parse({ ...photo, media: { ...photo.media, [field]: given } })).toEqual({
      ...photo,
      media: { ...photo.media, [field]: kept },
    });
});

// Width and height are kept only as a pair: one bad or missing side removes both.
test.each([
  [1919.6, 1080, 1920, 1080],
  [0.4, 100, undefined, undefined],
  [30_000.4, 100, undefined, undefined],
  [100, undefined, undefined, undefined],
])('a photo of %s × %s is stored as %s × %s', (width, height, ...kept) => {
  const payload = parse({ ...photo, media: { ...photo.media, width, height } });
  expect(payload).toEqual({
    ...photo,
    media: { ...photo.media, width: kept[0], height: kept[1] },
  });
});

test('only photos and videos have a preview, and only voice messages a waveform', () => {
  const media = { ...photo.media, waveform: [0, 100] };
  const kept = (['image', 'video', 'voice', 'document'] as const).map((kind) => {
    const payload = parse({ ...photo, kind, media });
    // Gives false if the payload was refused, so a refusal can't pass for a missing preview.
    return payload?.t === 'media' && [Boolean(payload.media.thumb), payload.media.waveform];
  });
  expect(kept).toEqual([
    [true, undefined],
    [true, undefined],
    [false, [0, 100]],
    [false, undefined],
  ]);
  // Empty, above 100, below 0, not whole, and one value too many.
  for (const waveform of [[], [101], [-1], [2.5], Array(257).fill(1)])
    expect(parse({ ...photo, kind: 'voice', media: { ...media, waveform } })).not.toHaveProperty(
      'media.waveform',
      expect.anything(),
    );
});

test.each<[keyof typeof SAMPLES, string, number]>([
  ['text', 'body', 5000],
  ['photo', 'caption', 5000],
  ['photo', 'media.key', 512],
  ['photo', 'media.thumb', 24_000],
  ['reaction', 'target', 64],
  ['reaction', 'emoji', 16],
  ['edit', 'targetId', 64],
  ['edit', 'newText', 5000],
  ['sticker', 'emoji', 16],
  ['sticker', 'ref.id', 48],
  ['ownSticker', 'media.fileName', 255],
  ['gif', 'title', 140],
  ['request', 'card.note', 80],
  ['request', 'card.payeeName', 64],
  ['request', 'card.ref', 35],
  ['paymentStatus', 'txnRef', 64],
  ['poll', 'poll.q', 255],
  ['poll', 'poll.opts.0.text', 100],
  ['poll', 'poll.opts.0.id', 8],
  ['location', 'loc.name', 128],
  ['location', 'loc.address', 256],
  ['contact', 'contact.name', 128],
  ['contact', 'contact.org', 128],
  ['event', 'event.title', 128],
  ['event', 'event.desc', 1000],
  ['event', 'event.place', 200],
])(
  'in a %s, %s has at most %i characters, and a longer one is dropped instead of cut',
  (name, path, max) => {
    const taken = [max, max + 1].map((length) =>
      JSON.stringify(parse(withPart(SAMPLES[name], path.split('.'), 'x'.repeat(length)))),
    );
    expect(taken[0]).toContain('x'.repeat(max));
    // A text that was cut would still contain `xx`. This also holds if the whole payload was
    // refused, as the result is then the text `null`.
    expect(taken[1]).not.toContain('xx');
  },
);

test('odd values from other devices never throw, and unknown fields are removed', () => {
  // Includes half of a surrogate pair, and a text longer than any limit tested above.
  const odd = [null, true, -1, 0.5, '', '__proto__', '\ud800', 'x'.repeat(70_000), [], {}, [{}]];
  for (const sample of Object.values(SAMPLES))
    for (const variant of [...variantsOf(sample, odd), withMore(sample)]) {
      const taken = parse(variant);
      expect(JSON.stringify(taken)).not.toContain('"more"');
      // Parsing must be stable: what was cleaned once comes out the same the second time.
      if (taken) expect(parse(taken)).toEqual(taken);
    }
  // Shows that unknown fields don't cause a refusal; a null result would pass the checks in the
  // loop.
  expect(parse(withMore(SAMPLES.poll))).toEqual(SAMPLES.poll);
});

/** Copies of the value, each with one part replaced by an odd value. */
function variantsOf(value: unknown, odd: unknown[]): unknown[] {
  // For `{ a: 1 }` and two odd values this gives four variants: two replace the whole object and
  // two replace `a`.
  if (typeof value !== 'object' || value === null) return odd;
  const inner = Object.entries(value).flatMap(([key, part]) =>
    variantsOf(part, odd).map((other) => withPart(value, [key], other)),
  );
  return [...odd, ...inner];
}

/** The value with an unknown field added to each of its objects. */
function withMore(value: unknown): unknown {
  // An array gets no field of its own, only the objects in it do.
  if (Array.isArray(value)) return value.map(withMore);
  if (typeof value !== 'object' || value === null) return value;
  const fields = Object.entries(value).map(([key, part]) => [key, withMore(part)]);
  return { ...Object.fromEntries(fields), more: 1 };
}

/**
 * Follows the path one key per call and copies each level on the way, so that the shared samples
 * stay unchanged.
 */
function withPart(value: unknown, [key = '', ...inner]: string[], part: unknown): unknown {
  // `Object` turns null or a missing value into an empty object, so reading a key from it can't
  // throw.
  const fields = Object(value);
  const changed = inner.length > 0 ? withPart(fields[key], inner, part) : part;
  return Array.isArray(value) ? value.with(Number(key), changed) : { ...fields, [key]: changed };
}
