/*
 * Offers the ways to end a membership or the whole group. Each row only opens a confirmation; the
 * confirmed change goes through `run`, together with the translation key for its failure. The
 * store makes the change, then `thenToChats` refreshes the chat list and leaves the group's
 * screens.
 */
import { router } from 'expo-router';
import { View } from 'react-native';
import type { GroupRole } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { confirmAction } from '@/ui/dialogs';
import { Row } from '@/ui/list/Row';
import { SectionHeader } from '@/ui/list/SectionHeader';
import type { RunAction } from '@/ui/useAction';
import type { GroupDetails } from '../groupRepository';
import { canDeleteGroup } from '../groupRules';
import { useGroupStore } from '../groupStore';
import { reloadChatList } from '../openChat';

interface WaysOutProps {
  group: GroupDetails;
  role: GroupRole;
  run: RunAction;
}

/** The buttons to leave the group and to delete it. */
export function WaysOut({ group: { id, community }, role, run }: WaysOutProps) {
  const t = useT();
  // The owner of a community can't leave it, only transfer or delete it.
  if (community?.isAnnouncements && role === 'owner') return null;

  const askToLeave = () =>
    confirmAction({
      title: t('thread.leave'),
      message: t(role === 'owner' ? 'groups.leaveOwnerBody' : 'thread.leaveBody'),
      confirmLabel: t('thread.leaveConfirm'),
      destructive: true,
      // The store is read when the person confirms, not on render, so this component doesn't
      // subscribe to it.
      onConfirm: () =>
        run('thread.leaveFailed', () => thenToChats(useGroupStore.getState().leave(id))),
    });
  const askToDelete = () =>
    confirmAction({
      title: t('groups.deleteTitle'),
      message: t('groups.deleteBody'),
      confirmLabel: t('common.delete'),
      destructive: true,
      onConfirm: () =>
        run('groups.deleteFailed', () => thenToChats(useGroupStore.getState().deleteGroup(id))),
    });

  return (
    <View>
      <SectionHeader />
      <Row icon="logout" label={t('thread.leave')} danger onPress={askToLeave} />
      {canDeleteGroup(role) && (
        <Row icon="trash" label={t('groups.deleteTitle')} danger onPress={askToDelete} />
      )}
    </View>
  );
}

/**
 * Takes a change that has already started. If it rejects, the first `await` throws: the list isn't
 * reloaded, the screen stays open and the error passes on to `run`. The reload comes before the
 * navigation, so the chats tab appears after the refresh.
 */
async function thenToChats(change: Promise<void>): Promise<void> {
  await change;
  await reloadChatList();
  // Also closes the group's chat, which is below this screen.
  router.dismissTo('/(tabs)/chats');
}
