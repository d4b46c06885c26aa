/*
 * Checks unknown payloads and turns them into typed card or control payloads, or null. The kind in
 * `t` picks the parser, and a control payload must also name the message it changes. Required
 * parts that are invalid refuse the whole payload, while many optional ones are just left out. The
 * lists of kinds are tied to the types, so a new kind has to be added in both places before the
 * code compiles.
 */
import type {
  ContactCard,
  EventCard,
  EventRsvps,
  LocationCard,
  PaymentCard,
  PaymentStatus,
  PollCard,
} from '@/core/storage/messageExt';
import type { MessageMedia, ServerMessageRow } from '@/core/storage/messageRecord';
import { parseMediaKeys } from '../format/mediaDescriptor';
import {
  type Fields,
  isMessageId,
  isNumber,
  isObject,
  isOneOf,
  isText,
  matches,
  readJson,
  textOf,
} from '../format/untrusted';
import { parseContact } from './contactCard';
import { EVENT_ANSWERS, parseEvent } from './event';
import { parseLocation } from './location';
import { parsePaymentCard } from './paymentCard';
import { MAX_POLL_OPTIONS, POLL_OPTION_ID, parsePoll } from './poll';

/** Messages that are more than text or a file. */
export type CardPayload =
  | { t: 'sticker'; ref: StickerRef; emoji?: string }
  | { t: 'sticker'; media: MessageMedia; emoji?: string }
  | { t: 'gif'; media: MessageMedia; title?: string }
  | { t: 'payment'; card: PaymentCard }
  /** JSON for the chat's bot. */
  | { t: 'bot_data'; data: string }
  | { t: 'poll'; poll: PollCard }
  | { t: 'location'; loc: LocationCard }
  | { t: 'contact'; contact: ContactCard }
  | { t: 'event'; event: EventCard };

/** Changes of a card message. They are never shown as messages. */
export type ControlPayload =
  | PaymentStatusPayload
  /** All chosen options. An empty list takes the vote back. */
  | { t: 'poll_vote'; target: string; opts: string[] }
  /** Null removes the answer. */
  | { t: 'event_rsvp'; target: string; r: EventRsvps[string]['r'] };

/** With `satisfies`, the compiler reports a kind that is missing here. */
export const CARD_KINDS = Object.keys({
  sticker: true,
  gif: true,
  payment: true,
  bot_data: true,
  poll: true,
  location: true,
  contact: true,
  event: true,
} satisfies Record<CardPayload['t'], true>) as CardPayload['t'][];

/**
 * Decides which payloads need a `target`. A kind belongs to this list or to `CARD_KINDS`, not to
 * both.
 */
const CONTROL_KINDS = Object.keys({
  payment_status: true,
  poll_vote: true,
  event_rsvp: true,
} satisfies Record<ControlPayload['t'], true>) as ControlPayload['t'][];

export interface PaymentStatusPayload {
  t: 'payment_status';
  target: string;
  /**
   * A card gets "pending" when it is stored, and no update can bring it back to that.
   */
  status: Exclude<PaymentStatus, 'pending'>;
  txnRef?: string;
  /**
   * Either true or absent, so false never has to be told apart from a missing value.
   */
  verified?: true;
}

export type ExtensionPayload = CardPayload | ControlPayload;

/** A sticker that is part of the app. */
export interface StickerRef {
  pack: string;
  id: string;
}

/**
 * Counted in UTF-8 bytes, not in characters.
 */
export const MAX_BOT_DATA_BYTES = 4096;

/**
 * One to 48 lower-case letters, digits or hyphens, and no hyphen at the start. "Wave" is refused
 * for its capital letter.
 */
const STICKER_NAME = /^[a-z\d][a-z\d-]{0,47}$/;
const STICKER_TYPES = ['image/webp', 'image/png', 'image/gif', 'image/jpeg'];
const GIF_TYPES = ['video/mp4', 'image/gif', 'image/webp'];
/**
 * `as const` keeps the exact words, so that a checked status has the type that
 * `PaymentStatusPayload` asks for.
 */
const NEW_STATUSES = ['paid', 'failed', 'declined', 'cancelled'] as const;
const TRANSACTION = /^[\w /-]+$/;

/**
 * Control kinds are tried first because they need a valid `target`; on a card that field is
 * ignored. The parsers build a new object from known fields, so extra fields at the top level do
 * not get through. An unknown kind gives null.
 */
export function parseExtensionPayload(payload: unknown): ExtensionPayload | null {
  if (!isObject(payload)) return null;
  const { t, target } = payload;
  if (isOneOf(t, CONTROL_KINDS))
    return isMessageId(target) ? parseControl(t, target, payload) : null;
  return isOneOf(t, CARD_KINDS) ? parseCard(t, payload) : null;
}

/**
 * Looks at `t` alone. The other fields are not checked, so a payload from outside has to go
 * through `parseExtensionPayload` first.
 */
export const isControlPayload = (payload: { t: string }): payload is ControlPayload =>
  isOneOf(payload.t, CONTROL_KINDS);

/**
 * The server knows fewer types than there are kinds here. Control payloads go as "reaction",
 * stickers and GIFs as "media", and the remaining cards as "text".
 */
export function extensionServerType(payload: ExtensionPayload): ServerMessageRow['message_type'] {
  if (isControlPayload(payload)) return 'reaction';
  return payload.t === 'sticker' || payload.t === 'gif' ? 'media' : 'text';
}

/** Parses attachments of stickers and GIFs, which have fewer known fields than photos. */
export function parseWireMedia(value: unknown): MessageMedia | null {
  // Without valid keys the attachment is refused. The name and the measures below are optional and
  // are only dropped when they are wrong.
  const keys = parseMediaKeys(value);
  if (!isObject(value) || !keys) return null;
  // Negative values and those from 1,000,000,000 upwards become undefined, so a width of -1 does
  // not cost the sender the whole GIF.
  const measureOf = (measure: unknown) =>
    isNumber(measure, 0) && measure < 1_000_000_000 ? measure : undefined;
  return {
    ...keys,
    fileName: isText(value.fileName, 255) ? value.fileName : undefined,
    width: measureOf(value.width),
    height: measureOf(value.height),
    durationMs: measureOf(value.durationMs),
  };
}

export const utf8Length = (text: string): number => new TextEncoder().encode(text).length;

function parseCard(t: CardPayload['t'], payload: Fields): CardPayload | null {
  switch (t) {
    case 'sticker':
      return parseSticker(payload);
    case 'gif': {
      const media = parseWireMedia(payload.media);
      // The type is checked per kind: image/png is fine for a sticker but not for a GIF.
      if (!media || !GIF_TYPES.includes(media.mimeType)) return null;
      return { t: 'gif', media, title: textOf(payload.title, 140) };
    }
    case 'payment': {
      const card = parsePaymentCard(payload.card);
      // `card &&` passes on the null of a card that was refused. The cases below do the same.
      return card && { t: 'payment', card };
    }
    case 'bot_data': {
      const { data } = payload;
      return isBotData(data) ? { t: 'bot_data', data } : null;
    }
    case 'poll': {
      const poll = parsePoll(payload.poll);
      return poll && { t: 'poll', poll };
    }
    case 'location': {
      const loc = parseLocation(payload.loc);
      return loc && { t: 'location', loc };
    }
    case 'contact': {
      const contact = parseContact(payload.contact);
      return contact && { t: 'contact', contact };
    }
    case 'event': {
      const event = parseEvent(payload.event);
      return event && { t: 'event', event };
    }
  }
}

function parseSticker({ ref, media, emoji }: Fields): CardPayload | null {
  const sticker = { t: 'sticker' as const, emoji: textOf(emoji, 16) };
  // Only a missing `ref` leads to the media. A `ref` that is null or malformed refuses the sticker
  // even when valid media is present, and with a valid `ref` any media is ignored.
  if (ref === undefined) {
    const image = parseWireMedia(media);
    return image && STICKER_TYPES.includes(image.mimeType) ? { ...sticker, media: image } : null;
  }
  if (!isObject(ref)) return null;
  const { pack, id } = ref;
  const isNamed = matches(pack, STICKER_NAME) && matches(id, STICKER_NAME);
  return isNamed ? { ...sticker, ref: { pack, id } } : null;
}

/**
 * A text never has fewer UTF-8 bytes than `length` units, so the first check turns away very long
 * texts before they are encoded. The second counts the bytes, and the last requires JSON: the bare
 * word order is refused, but "order" with its quotes is accepted.
 */
const isBotData = (data: unknown): data is string =>
  isText(data, MAX_BOT_DATA_BYTES) &&
  utf8Length(data) <= MAX_BOT_DATA_BYTES &&
  readJson(data) !== undefined;

function parseControl(
  t: ControlPayload['t'],
  target: string,
  payload: Fields,
): ControlPayload | null {
  switch (t) {
    case 'payment_status': {
      const { status, verified } = payload;
      const txnRef = textOf(payload.txnRef, 64);
      // A reference with other characters, like "#1", refuses the update. One that is not text,
      // like the number 7, is merely left out.
      if (!isOneOf(status, NEW_STATUSES) || (txnRef && !TRANSACTION.test(txnRef))) return null;
      return {
        t: 'payment_status',
        target,
        status,
        txnRef,
        verified: verified === true || undefined,
      };
    }
    case 'poll_vote': {
      const { opts } = payload;
      // The length is checked before duplicates are removed, so 13 equal ids are refused too.
      if (!Array.isArray(opts) || opts.length > MAX_POLL_OPTIONS) return null;
      const areIds = opts.every((id) => matches(id, POLL_OPTION_ID));
      // A `Set` keeps the order of first appearance: b, a, b becomes b, a. An empty list passes,
      // since it takes a vote back.
      return areIds ? { t: 'poll_vote', target, opts: [...new Set(opts)] } : null;
    }
    case 'event_rsvp': {
      const { r } = payload;
      // Null is a valid answer here, but a missing `r` is not, so a forgotten field cannot remove
      // someone's answer.
      return r === null || isOneOf(r, EVENT_ANSWERS) ? { t: 'event_rsvp', target, r } : null;
    }
  }
}
