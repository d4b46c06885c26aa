/*
 * Builds the sheet of settings and actions for one conversation and decides which rows apply to
 * it. Settings and sound rows work inside the open sheet, while rows that navigate, ask for
 * confirmation or change the list go through closing, which calls onClose first. What is shown
 * depends mainly on whether the person has left, whether this is a demo and whether the chat is in
 * the loaded list. Leaving a group goes through askToLeave, which asks first, then calls the group
 * repository and reloads the list.
 */
import { router } from 'expo-router';
import { View } from 'react-native';
import { openProfile, openSafetyNumber } from '@/contacts/openPerson';
import { useAuthStore } from '@/core/auth/authStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { groupRepository } from '@/groups/groupRepository';
import { t as translate, useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationTitle } from '@/messages/list/conversationRules';
import { confirmAction } from '@/ui/dialogs';
import { goBackOr } from '@/ui/goBackOr';
import { orTell } from '@/ui/orTell';
import { Sheet } from '@/ui/Sheet';
import { SheetRow } from '@/ui/SheetRow';
import { askToClear } from '../askToClear';
import { customSoundsSupported } from '../chatSounds';
import { GroupMembers, MuteChoice, ScreenProtectionSwitch, TimerChoice } from './ChatSettings';
import { ChatSoundRows } from './ChatSoundRows';

interface ChatOptionsSheetProps {
  visible: boolean;
  conversation: ConversationRecord;
  /** Whether the chat is shown beside the list of chats, with no screen behind it. */
  embedded: boolean;
  onClose: () => void;
  onSearch: () => void;
}

/** The settings of a conversation, and the actions for the whole conversation. */
export function ChatOptionsSheet(props: ChatOptionsSheetProps) {
  const { visible, conversation, embedded, onClose, onSearch } = props;
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  const { id, conversationType, otherUser, hasLeft } = conversation;
  // Pinning and archiving read their state from the list's own record, not from the conversation
  // prop. If the loaded list does not hold this chat, the result is undefined and both rows are
  // left out.
  const listed = useChatsStore(({ conversations }) => conversations.find((chat) => chat.id === id));
  // Read once without subscribing, because only the functions are needed here. The labels update
  // through the selector above.
  const { setPinned, setArchived } = useChatsStore.getState();
  // False also for a group the person has left, so its settings, members and leave row disappear
  // together.
  const isGroup = conversationType === 'group' && !hasLeft;

  // Wraps a row's action in a press handler. The sheet is told to close before the action runs, so
  // a new screen, dialog or search field does not open under it. A promise from the action is not
  // awaited.
  const closing = (action: () => void) => () => {
    onClose();
    action();
  };

  // For a group that was left, what remains is the sound rows where supported, search, starred
  // messages, pin and archive if listed, and clearing. A demo group still shows its members, but
  // not the rows for settings or leaving.
  return (
    <Sheet
      visible={visible}
      title={conversationTitle(conversation)}
      onClose={onClose}
      scroll
      anchor={{ top: 58, right: 14, width: 340 }}
    >
      {!hasLeft && <TimerChoice conversationId={id} />}
      {!isDemo && !hasLeft && <ScreenProtectionSwitch conversationId={id} />}
      {isGroup && !isDemo && (
        <SheetRow
          icon="info"
          tone="brass"
          label={t('thread.groupSettings')}
          onPress={closing(() => router.navigate({ pathname: '/group/[id]', params: { id } }))}
        />
      )}
      {isGroup && <GroupMembers members={conversation.members} />}
      <View>
        {customSoundsSupported && !isDemo && (
          <ChatSoundRows conversationId={id} name={conversationTitle(conversation)} />
        )}
        <SheetRow icon="search" label={t('thread.searchChat')} onPress={closing(onSearch)} />
        <SheetRow
          icon="star"
          label={t('thread.starred')}
          onPress={closing(() =>
            router.navigate({ pathname: '/starred', params: { conversationId: id } }),
          )}
        />
        {listed && (
          <>
            <SheetRow
              icon="pin"
              label={t(listed.pinnedAt ? 'chats.unpin' : 'chats.pin')}
              onPress={closing(() => orTell('chats.pinFailed', setPinned(id, !listed.pinnedAt)))}
            />
            <SheetRow
              icon="archive"
              label={t(listed.archivedAt ? 'chats.unarchive' : 'chats.archive')}
              onPress={closing(() =>
                orTell('chats.archiveFailed', setArchived(id, !listed.archivedAt)),
              )}
            />
          </>
        )}
      </View>
      {!hasLeft && <MuteChoice conversationId={id} />}
      <View>
        {otherUser && (
          <>
            <SheetRow
              icon="shield"
              label={t('thread.verify')}
              onPress={closing(() => openSafetyNumber(otherUser.id))}
            />
            <SheetRow
              icon="user"
              label={t('thread.viewProfile')}
              onPress={closing(() => openProfile(otherUser.id))}
            />
          </>
        )}
        <SheetRow
          icon="trash"
          label={t('thread.clear')}
          tone="ember"
          onPress={closing(() => askToClear(id))}
        />
        {isGroup && !isDemo && (
          <SheetRow
            icon="logout"
            label={t('thread.leave')}
            tone="ember"
            onPress={closing(() => askToLeave(id, embedded))}
          />
        )}
      </View>
    </Sheet>
  );
}

/**
 * Stands outside the component, so it uses the plain translate function instead of the hook.
 */
function askToLeave(conversationId: string, embedded: boolean): void {
  confirmAction({
    title: translate('thread.leaveTitle'),
    message: translate('thread.leaveBody'),
    confirmLabel: translate('thread.leaveConfirm'),
    destructive: true,
    // A falsy result from orTell ends the handler, so after a failure the person stays in the chat
    // and the list is not reloaded.
    async onConfirm() {
      if (!(await orTell('thread.leaveFailed', groupRepository.leave(conversationId)))) return;
      // Not awaited, so going back does not wait for the list.
      void useChatsStore.getState().load({ sync: false });
      if (!embedded) goBackOr('/(tabs)/chats');
    },
  });
}
