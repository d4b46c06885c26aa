import {
  MAX_TEXT_LENGTH,
  type MessageMedia,
  type ServerMessageRow,
} from '@/core/storage/messageRecord';
import { sanitizeFileName } from '@/media/fileName';
import { sanitizeWaveform } from '@/media/waveform';
import {
  CARD_KINDS,
  type ExtensionPayload,
  extensionServerType,
  parseExtensionPayload,
} from '../cards/extensionPayload';
import { parseMediaKeys } from './mediaDescriptor';
import {
  type Fields,
  isInteger,
  isMessageId,
  isNumber,
  isObject,
  isOneOf,
  isText,
  matches,
  readJson,
} from './untrusted';

/**
 * The content that devices send each other, encrypted as JSON. Fields without a value are left out.
 */
export type MessagePayload =
  | TextPayload
  | MediaPayload
  /** Null removes the reaction. */
  | { t: 'reaction'; target: string; emoji: string | null }
  /** How long new messages are kept, in seconds. 0 keeps them forever. */
  | { t: 'timer'; seconds: number }
  /** Whether screenshots of the chat are prevented. */
  | { t: 'screen'; on: boolean }
  | EditPayload
  /** Asks for messages again that this payload's sender could not decrypt. */
  | { t: 'resend_req'; ids: string[] }
  /** Sends one of the requested messages again. `ps` is the JSON of its payload. */
  | { t: 'resend'; of: string; ps: string }
  | ExtensionPayload;

export interface TextPayload {
  t: 'text';
  body: string;
  /** How often the text has been forwarded. */
  fwd?: number;
}

export interface MediaPayload {
  t: 'media';
  kind: MediaKind;
  caption?: string;
  media: MessageMedia;
  fwd?: number;
}

export interface EditPayload {
  t: 'edit';
  targetId: string;
  newText: string;
  /** Time on the sender's clock. Edits are checked and ordered by the server's time instead. */
  editedAt: string;
}

export type MediaKind = (typeof MEDIA_KINDS)[number];

export const MAX_RESEND_IDS = 200;
export const MAX_THUMB_LENGTH = 24_000;
export const MAX_FORWARD_HOPS = 1000;

const MAX_RESEND_LENGTH = 64_000;
const MAX_TIMER_SECONDS = 90 * 86_400;
const MAX_DURATION_MS = 86_400_000;
const MAX_SIDE = 30_000;
const MEDIA_KINDS = ['image', 'video', 'voice', 'document'] as const;
const RESENDABLE: MessagePayload['t'][] = ['text', 'media', ...CARD_KINDS];
const EDIT_TIME = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d{1,6})?(Z|[+-]\d\d:\d\d)$/;
const BASE64 = /^[\w+/-]+={0,2}$/;

/** Returns null for payloads that this version cannot read. */
export function parsePayload(text: string): MessagePayload | null {
  const payload = readJson(text);
  if (!isObject(payload)) return null;
  switch (payload.t) {
    case 'text':
      return parseText(payload);
    case 'media':
      return parseMedia(payload);
    case 'reaction':
      return parseReaction(payload);
    case 'timer': {
      const { seconds } = payload;
      return isInteger(seconds, 0, MAX_TIMER_SECONDS) ? { t: 'timer', seconds } : null;
    }
    case 'screen': {
      const { on } = payload;
      return typeof on === 'boolean' ? { t: 'screen', on } : null;
    }
    case 'edit':
      return parseEditPayload(payload, MAX_TEXT_LENGTH);
    case 'resend_req':
      return parseResendRequest(payload);
    case 'resend': {
      const { of, ps } = payload;
      const isAnswer = isMessageId(of) && isText(ps, MAX_RESEND_LENGTH) && resendableInner(ps);
      return isAnswer ? { t: 'resend', of, ps } : null;
    }
    default:
      return parseExtensionPayload(payload);
  }
}

/**
 * Parses the message inside a resend. Null for changes of other messages, which are not sent again.
 */
export function resendableInner(text: string): MessagePayload | null {
  const payload = parsePayload(text);
  return payload && RESENDABLE.includes(payload.t) ? payload : null;
}

export function parseEditPayload(payload: Fields, maxLength: number): EditPayload | null {
  const { targetId, newText, editedAt } = payload;
  const isEdit =
    isText(targetId, 64) &&
    targetId !== '' &&
    isText(newText, maxLength) &&
    matches(editedAt, EDIT_TIME);
  return isEdit ? { t: 'edit', targetId, newText, editedAt } : null;
}

export const isMediaKind = (value: unknown): value is MediaKind => isOneOf(value, MEDIA_KINDS);

export const parseForwardHops = (value: unknown): number | undefined =>
  isInteger(value, 1, MAX_FORWARD_HOPS) ? value : undefined;

/** The type that the server sees. It learns nothing else about the content. */
export function serverTypeFor(payload: MessagePayload): ServerMessageRow['message_type'] {
  switch (payload.t) {
    case 'text':
    case 'media':
    case 'reaction':
      return payload.t;
    case 'timer':
      return 'system';
    case 'screen':
    case 'edit':
    case 'resend_req':
    case 'resend':
      return 'control';
    default:
      return extensionServerType(payload);
  }
}

function parseText({ body, fwd }: Fields): TextPayload | null {
  if (!isText(body, MAX_TEXT_LENGTH)) return null;
  return { t: 'text', body, fwd: parseForwardHops(fwd) };
}

function parseReaction({ target, emoji }: Fields): MessagePayload | null {
  const isReaction = isText(target, 64) && (emoji === null || isText(emoji, 16));
  return isReaction ? { t: 'reaction', target, emoji } : null;
}

function parseResendRequest({ ids }: Fields): MessagePayload | null {
  if (!Array.isArray(ids) || ids.length === 0 || ids.length > MAX_RESEND_IDS) return null;
  return ids.every(isMessageId) ? { t: 'resend_req', ids: [...new Set(ids)] } : null;
}

function parseMedia({ kind, caption, media, fwd }: Fields): MediaPayload | null {
  const keys = parseMediaKeys(media);
  if (!isMediaKind(kind) || !isObject(media) || !keys || !isInteger(keys.size, 0)) return null;
  const { fileName, durationMs, waveform, thumb } = media;
  const hasThumb = kind === 'image' || kind === 'video';
  return {
    t: 'media',
    kind,
    caption: isText(caption, MAX_TEXT_LENGTH) ? caption : undefined,
    media: {
      ...keys,
      fileName: sanitizeFileName(fileName),
      ...parseSides(media),
      durationMs: isNumber(durationMs, 0, MAX_DURATION_MS) ? Math.round(durationMs) : undefined,
      waveform: kind === 'voice' ? sanitizeWaveform(waveform) : undefined,
      thumb: hasThumb && isText(thumb, MAX_THUMB_LENGTH) && BASE64.test(thumb) ? thumb : undefined,
    },
    fwd: parseForwardHops(fwd),
  };
}

/** Returns both sides or neither, because one side alone doesn't show the aspect ratio. */
function parseSides(media: Fields): { width?: number; height?: number } {
  const [width, height] = [media.width, media.height].map((side) =>
    isNumber(side, 0, MAX_SIDE) ? Math.round(side) : 0,
  );
  return width && height ? { width, height } : {};
}

/** The id of the message that this payload changes. */
export function targetOf(payload: MessagePayload): string | null {
  if ('target' in payload) return payload.target;
  return payload.t === 'edit' ? payload.targetId : null;
}
