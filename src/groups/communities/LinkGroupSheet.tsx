/*
 * Offers groups for linking to a community. The rows are worked out on each render from the chat
 * list in the store, so they can change while the sheet is open, once the reload brings in new
 * roles.
 */
import { useEffect } from 'react';
import { View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { Sheet } from '@/ui/Sheet';
import { SheetRow } from '@/ui/SheetRow';
import type { RunAction } from '@/ui/useAction';
import { reloadChatList } from '../openChat';
import { useCommunitiesStore } from './communitiesStore';
import { type CommunityGroup, linkableGroups } from './communityModel';

interface LinkGroupSheetProps {
  communityId: string;
  /**
   * All chats of the community, including the one for announcements.
   */
  linked: CommunityGroup[];
  /**
   * Belongs to the screen that opened the sheet, so its busy state outlasts the sheet.
   */
  run: RunAction;
  onClose: () => void;
}

/** Adds a group that the person administers to a community. */
export function LinkGroupSheet({ communityId, linked, run, onClose }: LinkGroupSheetProps) {
  const t = useT();
  const userId = useAuthStore(({ user }) => user?.id);
  const groups = linkableGroups(
    useChatsStore((state) => state.conversations),
    linked,
    userId,
  );
  // The roles in the chat list may be outdated, because only open chats are notified of new roles.
  useEffect(() => void reloadChatList(), []);

  // Closes first, which unmounts the sheet while the request is still to come. That works because
  // run comes from the parent and linkGroup is taken from the store directly.
  function link(conversationId: string) {
    onClose();
    void run('communities.addGroupFailed', () =>
      useCommunitiesStore.getState().linkGroup(communityId, conversationId),
    );
  }

  // The title doubles as the message for an empty list, where cancel is the one row left.
  return (
    <Sheet
      visible
      title={t(groups.length > 0 ? 'communities.pickGroup' : 'communities.noLinkable')}
      onClose={onClose}
      scroll
    >
      <View>
        {groups.map(({ id, groupName }) => (
          <SheetRow
            key={id}
            icon="users"
            label={groupName || t('communities.group')}
            onPress={() => link(id)}
          />
        ))}
        <SheetRow icon="close" label={t('common.cancel')} tone="muted" onPress={onClose} />
      </View>
    </Sheet>
  );
}
