/*
 * Builds the action sheet for one chat. Labels and handlers are worked out together from the
 * record and marks passed in, so the options describe that moment and have to be built again after
 * a change. Pinning and archiving go to the chats store, own marks to the preferences store, and
 * history to the messages store. Several slow actions are wrapped in orTell with the text key for
 * their failure.
 */
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import type { Translate } from '@/i18n/translate';
import { mediaRepository } from '@/media/mediaRepository';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationTitle } from '@/messages/list/conversationRules';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { hasShortcuts } from '@/platform/system/shortcuts';
import type { ActionSheetOption } from '@/ui/ActionSheet';
import { confirmAction, notify } from '@/ui/dialogs';
import { orTell } from '@/ui/orTell';
import { askToClear } from '../askToClear';
import { exportChat } from '../openChat/exportChat';
import { isUnread, type OwnMarks } from './chatFilters';

/** The actions for a chat in the list. */
export function chatActionOptions(
  t: Translate,
  conversation: ConversationRecord,
  { favorites, markedUnread }: OwnMarks,
): ActionSheetOption[] {
  const { id, pinnedAt, archivedAt, hasLeft } = conversation;
  // getState reads the actions without subscribing, so this function is no hook and may be called
  // from an event handler.
  const { setPinned, setArchived } = useChatsStore.getState();
  const { setFavorite, setMarkedUnread } = useChatPrefsStore.getState();
  const name = conversationTitle(conversation);
  const isFavorite = Boolean(favorites[id]);

  const favorite: ActionSheetOption = {
    label: t(isFavorite ? 'chats.unfavorite' : 'chats.addFavorite'),
    icon: 'star',
    // isFavorite is the value from before the press, so the hint about shortcuts appears only when
    // a favourite is added.
    onPress() {
      setFavorite(id, !isFavorite);
      if (!isFavorite && hasShortcuts)
        notify(t('chats.shortcutHintTitle'), t('chats.shortcutHint'));
    },
  };
  const pin: ActionSheetOption = {
    label: t(pinnedAt ? 'chats.unpin' : 'chats.pin'),
    icon: 'pin',
    // pinnedAt is empty for an unpinned chat, so its negation is the new state: a chat with a date
    // here gets false and is unpinned.
    onPress: () => orTell('chats.pinFailed', setPinned(id, !pinnedAt)),
  };
  const archive: ActionSheetOption = {
    label: t(archivedAt ? 'chats.unarchive' : 'chats.archive'),
    icon: 'archive',
    onPress: () => orTell('chats.archiveFailed', setArchived(id, !archivedAt)),
  };
  // A chat with an unreadCount of 0 still offers to be marked as read if the person has marked it
  // as unread.
  const read: ActionSheetOption = isUnread(conversation, markedUnread)
    ? { label: t('chats.markRead'), icon: 'checks', onPress: () => markRead(conversation) }
    : { label: t('chats.markUnread'), icon: 'chat', onPress: () => setMarkedUnread(id, true) };
  const exporting: ActionSheetOption = {
    label: t('chats.export'),
    icon: 'download',
    onPress: () => orTell('chats.exportFailed', exportChat(id, name)),
  };
  const clear: ActionSheetOption = {
    label: t('thread.clear'),
    icon: 'trash',
    destructive: true,
    onPress: () => askToClear(id),
  };
  const remove: ActionSheetOption = {
    label: t('chats.delete'),
    icon: 'trash',
    destructive: true,
    // Nothing is deleted until the person confirms. A group that was left gets the text for
    // clearing, because deleteChat doesn't archive it.
    onPress: () =>
      confirmAction({
        title: t('chats.deleteTitle', { name }),
        message: t(hasLeft ? 'thread.clearBody' : 'chats.deleteBody'),
        confirmLabel: t('chats.delete'),
        destructive: true,
        onConfirm: () => deleteChat(conversation),
      }),
  };

  // An archived chat can't be pinned.
  return [favorite, ...(archivedAt ? [] : [pin]), archive, read, exporting, clear, remove];
}

/**
 * A chat can be unread for two reasons, and both are cleared. When only the own mark was set, the
 * count is 0 and the messages store is not called.
 */
function markRead({ id, unreadCount }: ConversationRecord): void {
  useChatPrefsStore.getState().setMarkedUnread(id, false);
  if (unreadCount > 0)
    orTell('chats.markReadFailed', useMessagesStore.getState().markConversationRead(id));
}

/**
 * Deletes a chat on this device. A new message shows the chat again, but a group that was left is
 * gone for good.
 */
async function deleteChat({ id, archivedAt, hasLeft }: ConversationRecord): Promise<void> {
  useChatPrefsStore.getState().forgetChat(id);
  // Not awaited, so clearing the history doesn't wait for the recordings.
  void mediaRepository.forgetRecordings(id);
  // Awaited before archiving: if clearing fails, the chat is not archived and doesn't vanish with
  // its messages still stored.
  await useMessagesStore.getState().clearLocalHistory(id);
  // Archiving takes the emptied chat out of the active list. One that is archived already needs no
  // second call.
  if (!archivedAt && !hasLeft)
    await orTell('chats.archiveFailed', useChatsStore.getState().setArchived(id, true));
}
