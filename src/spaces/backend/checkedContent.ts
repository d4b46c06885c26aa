import { MAX_MESSAGE_LENGTH } from '../model/message';
import { SpacesError } from './refusals';

/**
 * Returns the trimmed text. The device has to check it, because no server can read encrypted
 * messages.
 */
export function checkedContent(typed: string, hasAttachments: boolean): string {
  const content = typed.trim();
  if (!content && !hasAttachments) throw new SpacesError('Message is empty.');
  if (content.length > MAX_MESSAGE_LENGTH) throw new SpacesError('Message is too long (4000 max).');
  return content;
}
