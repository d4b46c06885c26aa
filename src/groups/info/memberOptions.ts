/*
 * Builds the action sheet for one group member. Each entry is guarded by a rule from `groupRules`
 * or by whether the member is someone else, and entries that don't apply drop out at the end.
 * Changes to the group go through the store inside `run`, which also gets the translation key for
 * a failure. Transferring ownership and removing a member ask for confirmation first; role changes
 * start at once.
 */
import { router } from 'expo-router';
import type { Translate } from '@/i18n/translate';
import { conversationRepository } from '@/messages/list/conversationRepository';
import type { ActionSheetOption } from '@/ui/ActionSheet';
import { confirmAction } from '@/ui/dialogs';
import type { RunAction } from '@/ui/useAction';
import type { GroupDetails, GroupMember } from '../groupRepository';
import {
  canChangeRole,
  canRemoveFromCommunity,
  canRemoveMember,
  canTransferOwnership,
} from '../groupRules';
import { useGroupStore } from '../groupStore';
import { openChat } from '../openChat';

/** What `me` can do with a member. */
export function memberOptions(
  t: Translate,
  group: GroupDetails,
  me: Pick<GroupMember, 'id' | 'role'>,
  member: GroupMember,
  run: RunAction,
): ActionSheetOption[] {
  const { setRole, transferOwnership, removeMember } = useGroupStore.getState();
  const { id, displayName: name } = member;
  const isOther = id !== me.id;
  // In an announcements chat of a community, another rule decides who may be removed. Both
  // functions take the same arguments, so the entry below calls whichever was chosen.
  const canRemove = group.community?.isAnnouncements ? canRemoveFromCommunity : canRemoveMember;

  // An entry whose condition fails is `false` in this array. The order here is the order in the
  // sheet.
  const options: (ActionSheetOption | false)[] = [
    isOther && {
      label: t('groups.messagePerson', { name }),
      icon: 'chat',
      // The direct conversation has to exist first, because its id is what `openChat` navigates
      // to. If creating it fails, no navigation happens.
      onPress: () =>
        run('thread.openFailed', async () =>
          openChat(await conversationRepository.createDirectConversation(id)),
        ),
    },
    isOther && {
      label: t('thread.viewProfile'),
      icon: 'user',
      onPress: () => router.navigate({ pathname: '/profile/[id]', params: { id } }),
    },
    canChangeRole(me, member, 'admin') && {
      label: t('groups.makeAdmin'),
      icon: 'shieldCheck',
      onPress: () => run('groups.roleFailed', () => setRole(group.id, id, 'admin')),
    },
    canChangeRole(me, member, 'member') && {
      label: t(isOther ? 'groups.dismissAdmin' : 'groups.stepDown'),
      icon: 'shield',
      // The same change serves two cases: an admin dismissed by someone else, or `me` stepping
      // down. Only the label differs.
      onPress: () => run('groups.roleFailed', () => setRole(group.id, id, 'member')),
    },
    canTransferOwnership(me.role) &&
      isOther && {
        label: t('groups.transfer'),
        icon: 'key',
        onPress: () =>
          confirmAction({
            title: t('groups.transfer'),
            message: t('groups.transferBody', { name }),
            confirmLabel: t('groups.transferConfirm'),
            onConfirm: () => run('groups.transferFailed', () => transferOwnership(group.id, id)),
          }),
      },
    canRemove(me, member) && {
      label: t('groups.removePerson', { name }),
      icon: 'ban',
      destructive: true,
      onPress: () =>
        confirmAction({
          title: t('groups.removeTitle'),
          message: t('groups.removeBody', { name }),
          confirmLabel: t('groups.removeConfirm'),
          destructive: true,
          onConfirm: () => run('groups.removeFailed', () => removeMember(group.id, id)),
        }),
    },
  ];
  // Drops the entries that don't apply, so callers get real options only.
  return options.filter((option) => option !== false);
}
