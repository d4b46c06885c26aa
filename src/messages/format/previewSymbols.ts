import type { MessageType } from '@/core/storage/messageRecord';

/** Symbols in front of the text wherever one line describes a message. */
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

/**
 * For lists that draw an icon instead. Text without the symbol, such as a file name, is unchanged.
 */
export function withoutSymbol(type: MessageType, text: string): string {
  const symbol = SYMBOLS[type] ?? '';
  return text.startsWith(symbol) ? text.slice(symbol.length) : text;
}
