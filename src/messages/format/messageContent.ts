import { timerLabel } from '@/core/settings/disappearingTimer';
import type { MessageMedia, MessageRecord, Reaction } from '@/core/storage/messageRecord';
import { t } from '@/i18n/translate';
import {
  type ExtensionContent,
  extensionContent,
  extensionPayloadFromMessage,
} from '../cards/extensionContent';
import { type CardPayload, type ControlPayload, isControlPayload } from '../cards/extensionPayload';
import { toMessageMedia } from './mediaDescriptor';
import { isMediaKind, type MediaPayload, type MessagePayload, type TextPayload } from './payload';
import { isOneOf } from './untrusted';

/** Changes of other messages, and requests between devices. They are never shown as messages. */
export type HiddenPayload =
  Extract<MessagePayload, { t: (typeof HIDDEN)[number] }> | ControlPayload;
export type VisiblePayload = Exclude<MessagePayload, HiddenPayload>;

export interface MessageContent {
  type: MessageRecord['messageType'];
  content?: string;
  media?: MessageMedia;
  ext?: ExtensionContent['ext'];
}

const HIDDEN = ['reaction', 'edit', 'resend_req', 'resend'] as const;

export const isVisiblePayload = (payload: MessagePayload): payload is VisiblePayload =>
  !isControlPayload(payload) && !isOneOf(payload.t, HIDDEN);

/** The fields of a message that are stored and shown. */
export function contentFor(payload: VisiblePayload): MessageContent {
  switch (payload.t) {
    case 'text':
      return { type: 'text', content: payload.body };
    case 'media': {
      const { kind, caption, media } = payload;
      const content = (kind === 'document' && media.fileName) || caption;
      return { type: kind, content, media };
    }
    case 'timer':
      return {
        type: 'system',
        content: t('messages.timer.own', { time: timerLabel(t, payload.seconds) }),
      };
    case 'screen':
      return {
        type: 'system',
        content: t(payload.on ? 'messages.protected.own' : 'messages.unprotected.own'),
      };
    default:
      return extensionContent(payload);
  }
}

/** The notice on all other devices when somebody changes a setting of the chat. */
export function noticeText(
  payload: VisiblePayload,
  { isOwn, senderName: name }: Pick<MessageRecord, 'isOwn' | 'senderName'>,
): string | undefined {
  const who = isOwn ? 'you' : 'other';
  if (payload.t === 'timer') {
    const time = timerLabel(t, payload.seconds).toLowerCase();
    return t(`messages.timer.${who}`, { name, time });
  }
  if (payload.t === 'screen')
    return t(`messages.${payload.on ? 'protected' : 'unprotected'}.${who}`, { name });
  return undefined;
}

/** Each person has at most one reaction. The newest one is last. */
export function applyReaction(
  reactions: Reaction[],
  userId: string,
  emoji: string | null,
): Reaction[] {
  const others = reactions.filter((reaction) => reaction.userId !== userId);
  return emoji ? [...others, { userId, emoji }] : others;
}

/** The payload to send a stored message again. Null for notices and unreadable messages. */
export function payloadFromMessage(
  message: MessageRecord,
): TextPayload | MediaPayload | CardPayload | null {
  const { messageType, content, media, forwardCount: fwd } = message;
  if (messageType === 'text') return content ? { t: 'text', body: content, fwd } : null;
  if (!isMediaKind(messageType) || !media) return extensionPayloadFromMessage(message);
  return {
    t: 'media',
    kind: messageType,
    // The content of a document is its file name.
    caption: (messageType !== 'document' && content) || undefined,
    media: toMessageMedia(media),
    fwd,
  };
}
