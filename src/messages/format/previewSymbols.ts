import type { MessageType } from '@/core/storage/messageRecord';

/** Stand before the text wherever one line tells of a message. */
const SYMBOLS: Partial<Record<MessageType, string>> = {
  image: '📷 ',
  video: '🎥 ',
  voice: '🎤 ',
  document: '📄 ',
  unavailable: '🔒 ',
  poll: '📊 ',
  location: '📍 ',
  contact: '👤 ',
  event: '📅 ',
};

export const withSymbol = (type: MessageType, text: string): string =>
  `${SYMBOLS[type] ?? ''}${text}`;

/** For lists that draw an icon instead. A file name keeps all its words. */
export function withoutSymbol(type: MessageType, text: string): string {
  const symbol = SYMBOLS[type] ?? '';
  return text.startsWith(symbol) ? text.slice(symbol.length) : text;
}
