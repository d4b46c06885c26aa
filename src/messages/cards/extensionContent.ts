/*
 * Turns a parsed card payload into the fields stored for its message, and turns a stored message
 * back into a payload that can be sent again. On the way in, the kind decides the chat list line
 * and the `ext`, and the media of a sticker or GIF moves into a field of its own. On the way back
 * the two are joined again, and whatever gathered on the card after sending is left behind.
 */
import type { MessageExt } from '@/core/storage/messageExt';
import type { MessageMedia, MessageRecord } from '@/core/storage/messageRecord';
import { toMessageMedia } from '../format/mediaDescriptor';
import { withSymbol } from '../format/previewSymbols';
import type { CardPayload } from './extensionPayload';
import { formatINR } from './paymentCard';

/** What is stored of a card message. `content` is its line in the chat list. */
export interface ExtensionContent {
  type: MessageExt['t'];
  content: string;
  ext: MessageExt;
  media?: MessageMedia;
}

export function extensionContent(payload: CardPayload): ExtensionContent {
  const { content, ext } = cardOf(payload);
  return { type: payload.t, content, ext, media: 'media' in payload ? payload.media : undefined };
}

function cardOf(payload: CardPayload): { content: string; ext: MessageExt } {
  switch (payload.t) {
    case 'sticker': {
      const { t, emoji } = payload;
      // A sticker has either a `ref` or media, so the field has to be looked for before it is
      // read.
      const ref = 'ref' in payload ? payload.ref : undefined;
      return { content: emoji ? `${emoji} Sticker` : 'Sticker', ext: { t, ref, emoji } };
    }
    case 'gif':
      return { content: 'GIF', ext: { t: payload.t, title: payload.title } };
    case 'payment': {
      const { kind, amountPaise } = payload.card;
      const purpose = kind === 'request' ? 'Payment request' : 'Payment';
      return {
        content: `${formatINR(amountPaise)} · ${purpose}`,
        ext: { ...payload, state: { status: 'pending' } },
      };
    }
    case 'bot_data':
      return { content: 'Sent data to the bot', ext: payload };
    case 'poll':
      // Votes start as an empty record that later votes are added to. They live beside `poll`, so
      // sending again can copy `poll` alone.
      return { content: withSymbol('poll', payload.poll.q), ext: { ...payload, votes: {} } };
    case 'location':
      return { content: withSymbol('location', payload.loc.name ?? 'Location'), ext: payload };
    case 'contact':
      return { content: withSymbol('contact', payload.contact.name), ext: payload };
    case 'event':
      return { content: withSymbol('event', payload.event.title), ext: { ...payload, rsvps: {} } };
  }
}

/** The payload to send a stored message again, without votes, answers or payment updates. */
export function extensionPayloadFromMessage({
  ext,
  media: stored,
}: Pick<MessageRecord, 'ext' | 'media'>): CardPayload | null {
  // Fields that belong to this phone's copy, such as `localUri`, must not be sent along.
  const media = stored && toMessageMedia(stored);
  if (!ext) return null;
  switch (ext.t) {
    case 'sticker': {
      const { t, ref, emoji } = ext;
      // A `ref` is enough to send a sticker. Without one the media is needed, and null is returned
      // if that is missing too.
      if (ref) return { t, ref, emoji };
      return media ? { t, media, emoji } : null;
    }
    case 'gif':
      return media ? { t: ext.t, media, title: ext.title } : null;
    case 'payment':
      return { t: ext.t, card: ext.card };
    case 'poll':
      return { t: ext.t, poll: ext.poll };
    case 'event':
      return { t: ext.t, event: ext.event };
    case 'bot_data':
    case 'location':
    case 'contact':
      // `cardOf` stores these kinds unchanged, so their `ext` already is the payload.
      return ext;
  }
}
