/*
 * Commands for a single message that need no component, so they read the store with `getState` at
 * the moment of the call. Failures of the started work are left to `orTell`.
 */
import { currentSession } from '@/core/auth/session';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { t } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { copyText } from '@/platform/system/clipboard';
import { confirmAction } from '@/ui/dialogs';
import { orTell } from '@/ui/orTell';

/** Sets the person's only reaction, or removes it if it is the same one again. */
export function toggleReaction(message: MessageRecord, emoji: string): void {
  const userId = currentSession()?.userId;
  // Both the user and the emoji must match. If the person's reaction is 👍, another 👍 sends null
  // and removes it, while 🔥 is sent as the new reaction.
  const isOn = message.reactions.some(
    (reaction) => reaction.userId === userId && reaction.emoji === emoji,
  );
  const { react } = useMessagesStore.getState();
  void orTell('thread.reactionFailed', react(message, isOn ? null : emoji));
}

export function copyMessage({ content = '' }: MessageRecord): void {
  void orTell('thread.copy', copyText(content));
}

/**
 * `forEveryone` selects the warning and is passed on unchanged, so the text shown always matches
 * the deletion that follows.
 */
export function askToDelete(message: MessageRecord, forEveryone: boolean): void {
  const { deleteMessage } = useMessagesStore.getState();
  confirmAction({
    title: t('thread.deleteMsgTitle', { count: 1 }),
    message: t(forEveryone ? 'thread.deleteEveryoneBody' : 'thread.deleteMeBody'),
    confirmLabel: t('thread.deleteConfirm'),
    destructive: true,
    // Runs only after the confirmation and returns the promise to the dialog.
    onConfirm: () => orTell('thread.deleteFailed', deleteMessage(message, forEveryone)),
  });
}
