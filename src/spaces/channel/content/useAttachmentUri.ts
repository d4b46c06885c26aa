/*
 * Gives an unencrypted attachment's own address, and null for an encrypted one.
 */
import type { SpaceAttachment } from '../../model/message';

export const useAttachmentUri = ({ url, enc }: SpaceAttachment) => ({
  uri: enc ? null : url,
  error: null as string | null,
});
