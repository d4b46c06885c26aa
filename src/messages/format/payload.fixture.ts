/*
 * Provides valid sample payloads that tests send through the parser, change in one part, or sort
 * by type. They must survive parsing unchanged, so their values are already in the form that the
 * parser returns. Several sit on an edge: the timer has the longest time accepted, the GIF lasts 0
 * ms, the edit has an empty text and the reaction a null emoji. `satisfies` checks each sample but
 * keeps its exact type, so that tests can use `photo.media` directly. It does not demand that
 * every kind is present, so a new kind has to be added by hand.
 */
import type { MessagePayload } from './payload';

/**
 * Stands wherever a sample refers to something else, such as the message of a reaction or the
 * recipient of a payment request.
 */
const TARGET = '5f0c1b9e-0000-4000-8000-000000000001';

/**
 * Spread into each sample with an attachment. `v` and `chunkSize` belong together: without a valid
 * chunk size, version 2 is refused.
 */
const media = {
  mediaId: 'media',
  objectId: 'object',
  key: 'key',
  nonce: 'nonce',
  hash: 'hash',
  size: 1234,
  v: 2,
  chunkSize: 65_536,
} as const;

/** One payload of each kind, with all its optional fields. */
export const SAMPLES = {
  text: { t: 'text', body: 'नमस्ते', fwd: 2 },
  photo: {
    t: 'media',
    kind: 'image',
    caption: 'Sunset',
    media: {
      ...media,
      mimeType: 'image/jpeg',
      fileName: 'sunset.jpg',
      width: 1920,
      height: 1080,
      thumb: 'AAAA',
    },
    fwd: 1,
  },
  reaction: { t: 'reaction', target: TARGET, emoji: null },
  timer: { t: 'timer', seconds: 7_776_000 },
  screen: { t: 'screen', on: false },
  edit: { t: 'edit', targetId: TARGET, newText: '', editedAt: '2026-03-01T10:20:30.123456+05:30' },
  resendRequest: { t: 'resend_req', ids: [TARGET] },
  resend: { t: 'resend', of: TARGET, ps: '{"t":"text","body":"again"}' },
  sticker: { t: 'sticker', ref: { pack: 'halu', id: 'wave-1' }, emoji: '👋' },
  ownSticker: { t: 'sticker', media: { ...media, mimeType: 'image/webp', width: 512.5 } },
  gif: { t: 'gif', media: { ...media, mimeType: 'video/mp4', durationMs: 0 }, title: 'Cat' },
  request: {
    t: 'payment',
    card: {
      ref: 'HLU23456789ABCDEFGHJ',
      kind: 'request',
      method: 'upi',
      amountPaise: 25_050,
      currency: 'INR',
      note: 'Dinner',
      payeeName: 'Asha',
      to: TARGET,
      payeeVpa: 'asha.k@bank',
    },
  },
  paymentStatus: {
    t: 'payment_status',
    target: TARGET,
    status: 'paid',
    txnRef: 'UTR 12_3/4-5',
    verified: true,
  },
  botData: { t: 'bot_data', data: '{"order":[1,2]}' },
  poll: {
    t: 'poll',
    poll: {
      q: 'Lunch?',
      opts: [
        { id: 'o0abc', text: 'Dosa' },
        { id: 'o1abc', text: 'Idli' },
      ],
      multi: false,
      ends: '2026-01-02T00:00:00.000Z',
    },
  },
  vote: { t: 'poll_vote', target: TARGET, opts: ['o1abc'] },
  location: {
    t: 'location',
    loc: { lat: 19.076, lng: -72.8777, acc: 12, name: 'Gate', address: 'MG Road' },
  },
  contact: {
    t: 'contact',
    contact: {
      name: 'Bela',
      phones: ['+91 98200 00000'],
      emails: ['bela@halu.example'],
      org: 'Halu',
    },
  },
  event: {
    t: 'event',
    event: {
      title: 'Wedding',
      start: '2026-03-01T10:00:00.000Z',
      end: '2026-03-01T10:00:00.000Z',
      desc: 'Bring shoes',
      place: 'Pune',
      allDay: true,
    },
  },
  answer: { t: 'event_rsvp', target: TARGET, r: null },
} satisfies Record<string, MessagePayload>;
