import { foldText } from '@/core/foldText';
import type { PollCard } from '@/core/storage/messageExt';
import { MAX_POLL_OPTIONS } from '@/messages/cards/poll';

/** Returns the ids of all chosen options after a tap on one option. */
export function choiceAfterPress({ multi }: PollCard, chosen: string[], id: string): string[] {
  if (chosen.includes(id)) return chosen.filter((other) => other !== id);
  return multi ? [...chosen, id] : [id];
}

/**
 * Returns the option fields of a new poll after typing into one. Typing into the last field adds an
 * empty one, up to the maximum.
 */
export function withTypedOption(fields: string[], index: number, text: string): string[] {
  const typed = fields.map((old, at) => (at === index ? text : old));
  const grows = index === fields.length - 1 && text.trim() && fields.length < MAX_POLL_OPTIONS;
  return grows ? [...typed, ''] : typed;
}

export const usedOptions = (fields: string[]): string[] =>
  fields.map((text) => text.trim()).filter(Boolean);

export const areDistinct = (options: string[]): boolean =>
  new Set(options.map(foldText)).size === options.length;
