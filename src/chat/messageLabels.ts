import type { ConversationRecord } from '@/core/storage/conversationRecord';
import type { MessageRecord, MessageType } from '@/core/storage/messageRecord';
import { type Phrase, tx } from '@/i18n/phrases';
import type { TextKey, Translate } from '@/i18n/translate';
import { isRevokedBody, messagePreview } from '@/messages/format/messagePreview';
import { withoutSymbol, withSymbol } from '@/messages/format/previewSymbols';
import type { IconName } from '@/ui/icons/Icon';

/** One line that describes a message. */
export interface MessageLabel {
  icon?: IconName;
  text: string;
}

interface Kind {
  icon: IconName;
  name: TextKey;
  /** The message has its own title, such as the name of a file or a place. */
  hasTitle?: true;
}

/** Null for types that are described by their content. */
const KINDS: Record<MessageType, Kind | null> = {
  text: null,
  system: null,
  sticker: null,
  gif: null,
  payment: null,
  image: { icon: 'image', name: 'preview.photo' },
  video: { icon: 'video', name: 'preview.video' },
  voice: { icon: 'mic', name: 'preview.voice' },
  unavailable: { icon: 'lock', name: 'preview.unavailable' },
  document: { icon: 'file', name: 'preview.document', hasTitle: true },
  bot_data: { icon: 'grid', name: 'preview.botData' },
  poll: { icon: 'poll', name: 'attach.poll', hasTitle: true },
  location: { icon: 'mapPin', name: 'attach.location', hasTitle: true },
  contact: { icon: 'user', name: 'attach.contact', hasTitle: true },
  event: { icon: 'calendar', name: 'attach.event', hasTitle: true },
};

export function typeLabel(t: Translate, type: MessageType, content = ''): MessageLabel {
  // The content begins with the sticker's emoji, which stays.
  if (type === 'sticker') return { text: content.replace(/Sticker$/, t('stickers.sticker')) };
  if (type === 'payment') return { icon: 'wallet', text: paymentText(t, content) };
  const kind = KINDS[type];
  if (!kind) return { text: content };
  const title = kind.hasTitle && withoutSymbol(type, content);
  const isUnnamedPlace = type === 'location' && title === 'Location';
  return { icon: kind.icon, text: title && !isUnnamedPlace ? title : t(kind.name) };
}

/** Translates the words after the amount. */
const paymentText = (t: Translate, content: string) =>
  content.replace(/Payment( request)?$/, (_, isRequest) =>
    t(isRequest ? 'preview.paymentRequest' : 'preview.payment'),
  );

/**
 * A quote is stored as one English line, without the type of its message. Translates the texts that
 * the app has written there, and leaves what people wrote.
 */
export function quoteText(t: Translate, quote: string): string {
  if (/^₹[\d,.]+ · Payment( request)?$/.test(quote)) return paymentText(t, quote);
  if (/^(\P{ASCII}+ )?Sticker$/u.test(quote)) return typeLabel(t, 'sticker', quote).text;
  const type = UNTITLED.get(quote);
  return type ? withSymbol(type, typeLabel(t, type).text) : quote;
}

const UNTITLED = new Map<string, MessageType>([
  ...(['image', 'video', 'voice', 'document', 'unavailable'] as const).map(
    (type) => [messagePreview(type, undefined), type] as const,
  ),
  [withSymbol('location', 'Location'), 'location'],
  ['Sent data to the bot', 'bot_data'],
]);

/** Only photos and videos can have a caption. */
export const captionOf = ({ messageType, content }: MessageRecord): string | undefined =>
  messageType === 'image' || messageType === 'video' ? content : undefined;

export const revokedLabel = (t: Translate, isOwn: boolean): MessageLabel => ({
  icon: 'ban',
  text: t(isOwn ? 'preview.youDeleted' : 'preview.deleted'),
});

/** Describes the last message in a row of the chat list. */
export function conversationPreview(
  t: Translate,
  { lastMessage, conversationType }: ConversationRecord,
): MessageLabel {
  if (!lastMessage) return { icon: 'lock', text: t('preview.empty') };
  const { content, messageType, isOwn, senderName } = lastMessage;
  if (isRevokedBody(content)) return revokedLabel(t, isOwn);

  const label = typeLabel(t, messageType, content);
  // The text of a notice already says who did something.
  if (messageType === 'system') return label;
  if (isOwn) return { ...label, text: t('preview.you', { text: label.text }) };
  if (conversationType === 'direct' || !senderName) return label;
  const [name] = senderName.split(' ');
  return { ...label, text: t('preview.from', { name, text: label.text }) };
}

/** The text that screen readers read for two ticks. */
export const spokenTicks = (t: Translate, status?: string): string =>
  status === 'read' ? t('thread.read') : status === 'delivered' ? t('thread.delivered') : '';

/** Translates why a message could not be read. The reason is stored as an English sentence. */
export const unreadableLabel = (t: Translate, reason: string | undefined): string =>
  reason ? tx(reason as Phrase) : t('preview.unavailable');
