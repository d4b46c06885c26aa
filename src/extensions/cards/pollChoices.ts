import { foldText } from '@/core/foldText';
import type { PollCard } from '@/core/storage/messageExt';
import { MAX_POLL_OPTIONS } from '@/messages/cards/poll';

/** The whole choice after a press on one option. */
export function choiceAfterPress({ multi }: PollCard, chosen: string[], id: string): string[] {
  if (chosen.includes(id)) return chosen.filter((other) => other !== id);
  return multi ? [...chosen, id] : [id];
}

/** The fields of a new poll after typing into one: there is always room for one more option. */
export function withTypedOption(fields: string[], index: number, text: string): string[] {
  const typed = fields.map((old, at) => (at === index ? text : old));
  const grows = index === fields.length - 1 && text.trim() && fields.length < MAX_POLL_OPTIONS;
  return grows ? [...typed, ''] : typed;
}

export const usedOptions = (fields: string[]): string[] =>
  fields.map((text) => text.trim()).filter(Boolean);

export const areDistinct = (options: string[]): boolean =>
  new Set(options.map(foldText)).size === options.length;
