/*
 * Limits how far messages spread by counting their forwards. A selection is checked first, and the
 * count each message would have after this forward decides how many chats are allowed. The payload
 * is then built per message with that same raised count, so the next person's limit and label
 * follow from it.
 */
import type { MessageRecord } from '@/core/storage/messageRecord';
import { tx } from '@/i18n/phrases';
import { payloadFromMessage } from '../format/messageContent';
import { isDeleted, isUnsent } from '../format/messageFlags';
import {
  isMediaKind,
  MAX_FORWARD_HOPS,
  type MediaPayload,
  type TextPayload,
} from '../format/payload';
import { refuse, type Verdict } from './verdict';

/**
 * The chat limit compares this with the count after forwarding, the label with the count a message
 * already has. A message with count 4 is therefore labelled 'Forwarded' but can go to only one
 * chat.
 */
export const FREQUENTLY_FORWARDED_HOPS = 5;
export const MAX_FORWARD_CHATS = 5;
/** The limit for messages that count as forwarded many times after this. */
export const MAX_FREQUENT_FORWARD_CHATS = 1;
export const MAX_FORWARD_MESSAGES = 30;

/** The person sees the first reason that applies. */
export function checkForwardSelection(messages: MessageRecord[], chatCount: number): Verdict {
  if (messages.length === 0) return refuse('Select at least one message.');
  if (messages.length > MAX_FORWARD_MESSAGES)
    return refuse(
      tx('You can forward up to {{limit}} messages at a time.', { limit: MAX_FORWARD_MESSAGES }),
    );
  if (!messages.every(isForwardable)) return refuse('Some of these messages can’t be forwarded.');
  if (chatCount === 0) return refuse('Choose at least one chat.');
  // One message near the threshold lowers the limit for the whole selection.
  const limit = maxForwardTargets(messages);
  if (chatCount <= limit) return { ok: true };
  // The limit itself tells which reason applies, so the two chat limits must stay different.
  if (limit === MAX_FREQUENT_FORWARD_CHATS)
    return refuse('Messages forwarded many times can only be sent to one chat at a time.');
  return refuse(`You can forward to up to ${MAX_FORWARD_CHATS} chats at a time.`);
}

/**
 * A text needs content, and an attachment needs its media data. Other kinds, such as polls, are
 * refused.
 */
export function isForwardable(message: MessageRecord): boolean {
  if (isDeleted(message) || isUnsent(message)) return false;
  return message.messageType === 'text'
    ? Boolean(message.content)
    : isMediaKind(message.messageType) && message.media !== undefined;
}

export const maxForwardTargets = (messages: MessageRecord[]): number =>
  messages.some((message) => isFrequentlyForwarded(nextHopCount(message)))
    ? MAX_FREQUENT_FORWARD_CHATS
    : MAX_FORWARD_CHATS;

/**
 * A missing count is taken as 0, so a first forward gives 1.
 */
export const nextHopCount = ({ forwardCount = 0 }: MessageRecord): number =>
  Math.min(forwardCount + 1, MAX_FORWARD_HOPS);

export const isFrequentlyForwarded = (count = 0): boolean => count >= FREQUENTLY_FORWARDED_HOPS;

export function forwardLabel(count = 0): string | null {
  if (count < 1) return null;
  return isFrequentlyForwarded(count) ? 'Forwarded many times' : 'Forwarded';
}

/** `mediaId` names the copy of the attachment that the other chat may use. */
export function buildForwardPayload(
  message: MessageRecord,
  mediaId: string | null,
): TextPayload | MediaPayload | null {
  // Checked again here, because a message may have been deleted since it was selected.
  const payload = isForwardable(message) ? payloadFromMessage(message) : null;
  const fwd = nextHopCount(message);
  if (payload?.t === 'text') return { ...payload, fwd };
  if (payload?.t !== 'media' || !mediaId) return null;
  // Builds new objects, so the stored message's media keeps its own id.
  return { ...payload, media: { ...payload.media, mediaId }, fwd };
}
