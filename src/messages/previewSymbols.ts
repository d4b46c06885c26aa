import type { MessageType } from '@/core/storage/messageRecord';

/** Stand before the text wherever one line tells of a message. */
const SYMBOLS = {
  image: '📷',
  video: '🎥',
  voice: '🎤',
  document: '📄',
  unavailable: '🔒',
  poll: '📊',
  location: '📍',
  contact: '👤',
  event: '📅',
};

type WithSymbol = keyof typeof SYMBOLS;

export const withSymbol = (type: WithSymbol, text: string): string => `${SYMBOLS[type]} ${text}`;

/** For lists that draw an icon instead. A file name keeps all its words. */
export function withoutSymbol(type: MessageType, text: string): string {
  const symbol = Object.hasOwn(SYMBOLS, type) ? withSymbol(type as WithSymbol, '') : '';
  return text.startsWith(symbol) ? text.slice(symbol.length) : text;
}
