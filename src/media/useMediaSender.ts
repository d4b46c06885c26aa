import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { type Phrase, tx } from '@/i18n/phrases';
import { t } from '@/i18n/translate';
import { type DialogButton, showDialog } from '@/platform/system/dialogs';
import { confirmAction } from '@/ui/confirmAction';
import { notify } from '@/ui/dialogs';
import { SignedOutError } from './accountFiles';
import {
  discardCameraFile,
  isKeptCameraFile,
  keepCameraFile,
  releaseCameraFile,
  shareCameraFile,
  takeLeftCameraFiles,
} from './camera/keptCameraFiles';
import { mediaCache } from './mediaCache';
import type { PickedMedia } from './mediaRepository';
import { type AttachmentOptions, sendMediaMessage } from './mediaSender';
import type { MediaPhase } from './mediaTransfer';
import { MediaTooLargeError } from './uploadLimit';

interface MediaSender {
  /** Describes the progress of the attachment that is being sent. Null if there is none. */
  status: string | null;
  /**
   * Sends a file and reports failures. Returns whether there is a message now, either sent or to be
   * retried.
   */
  send(picked: PickedMedia, options?: AttachmentOptions): Promise<boolean>;
}

/** Sends the attachments of one screen, one at a time. `onMessage` is called with each message. */
export function useMediaSender(
  conversationId: string,
  onMessage: (message: MessageRecord) => void,
): MediaSender {
  const [status, setStatus] = useState<string | null>(null);
  // Changes at once, while `status` changes only with the next render.
  const isSending = useRef(false);

  const offerLeftFiles = useEffectEvent(async () => {
    for (const left of await takeLeftCameraFiles(conversationId)) {
      if (await wantsRetry(left)) await sendFile(left);
      releaseCameraFile(left);
    }
  });
  useEffect(() => void offerLeftFiles(), []);

  async function send(picked: PickedMedia, options?: AttachmentOptions): Promise<boolean> {
    if (!picked.isFromCamera) return sendFile(picked, options);
    const kept = await keepCameraFile(conversationId, picked);
    const isThere = await sendFile(kept, options);
    releaseCameraFile(kept);
    return isThere;
  }

  async function sendFile(picked: PickedMedia, options?: AttachmentOptions): Promise<boolean> {
    if (isSending.current) {
      notify(tx('Please wait'), tx('Another attachment is still being sent.'));
      await mediaCache.dropScratch(picked.uri);
      return false;
    }
    isSending.current = true;
    const isThere = await attempt(picked, options);
    isSending.current = false;
    setStatus(null);
    if (!isThere) await mediaCache.dropScratch(picked.uri);
    return isThere;
  }

  async function attempt(picked: PickedMedia, options?: AttachmentOptions): Promise<boolean> {
    setStatus(statusText('encrypting'));
    const onProgress = (phase: MediaPhase, fraction: number) =>
      setStatus(statusText(phase, fraction));
    try {
      const message = await sendMediaMessage(conversationId, picked, { ...options, onProgress });
      onMessage(message);
      return true;
    } catch (error) {
      setStatus(null);
      // Signing out aborts the upload. Then there is nobody to show the error to.
      if (error instanceof SignedOutError) return false;
      return (await wantsRetry(picked, error)) && attempt(picked, options);
    }
  }

  return { status, send };
}

const PHASES: Partial<Record<MediaPhase, Phrase>> = {
  preparing: 'Preparing…',
  encrypting: 'Encrypting…',
  uploading: 'Uploading…',
  verifying: 'Verifying…',
};

function statusText(phase: MediaPhase, fraction?: number): string {
  const label = tx(PHASES[phase] ?? 'Uploading…');
  const isMeasured = phase === 'encrypting' || phase === 'uploading';
  return isMeasured && fraction !== undefined ? `${label} ${Math.round(fraction * 100)}%` : label;
}

/** Tells the person why a file was not sent. Returns whether to retry. */
async function wantsRetry(picked: PickedMedia, error?: unknown): Promise<boolean> {
  const isTooLarge = error instanceof MediaTooLargeError;
  const title = t(isTooLarge ? 'thread.tooLarge' : 'thread.uploadFailed');
  const message = friendlyError(error, t('thread.uploadFailedBody'));
  if (!isKeptCameraFile(picked)) {
    if (!isTooLarge) return confirmAction(title, message, t('common.retry'));
    notify(title, message);
    return false;
  }
  const later: DialogButton = { label: t('thread.retryLater'), style: 'cancel' };
  const discard: DialogButton = { label: t('thread.discardFile'), style: 'destructive' };
  const retry: DialogButton = { label: t('common.retry') };
  const share: DialogButton = { label: t('common.share') };
  // "Later" is first, because a browser focuses the first button. The person may be typing, and the
  // next space would press it. "Retry" is last, where it is for all other files.
  const buttons = [later, discard, isTooLarge ? share : retry];
  const pressed = await showDialog({ title, message, buttons });
  // Otherwise the file is kept, and the person is asked again when the chat is next opened.
  if (pressed === discard) await discardCameraFile(picked);
  if (pressed === share) await shareCameraFile(picked);
  return pressed === retry;
}
