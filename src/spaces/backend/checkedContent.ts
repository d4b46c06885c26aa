import { MAX_MESSAGE_LENGTH } from '../model/message';
import { SpacesError } from './refusals';

/** Gives it trimmed. Of a sealed message, no server can check this. */
export function checkedContent(typed: string, hasAttachments: boolean): string {
  const content = typed.trim();
  if (!content && !hasAttachments) throw new SpacesError('Message is empty.');
  if (content.length > MAX_MESSAGE_LENGTH) throw new SpacesError('Message is too long (4000 max).');
  return content;
}
