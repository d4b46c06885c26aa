/*
 * Turns lists of user ids into headed groups of names inside a CardSheet. The caller passes only
 * ids; the names come from the conversation's members in the messages store.
 */
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { NameRow } from '@/ui/list/NameRow';
import { CardSheet } from './CardSheet';

interface PeopleSheetProps {
  conversationId: string;
  title: string;
  /**
   * The id is the React key, so it must be unique in the list. A section without users still shows
   * its heading.
   */
  sections: { id: string; heading: string; userIds: string[] }[];
  onClose: () => void;
}

/** Lists the people who chose each option of a poll or answer to an event. */
export function PeopleSheet({ conversationId, title, sections, onClose }: PeopleSheetProps) {
  const t = useT();
  const { type } = useTheme();
  const ownId = useAuthStore(({ user }) => user?.id);
  const members = useMessagesStore(({ chats }) => chats[conversationId]?.conversation?.members);

  // Someone who isn't among the members, or whose display name is empty, gets the general text,
  // which is why this uses || and not ??. The user's own row says "you", but its avatar keeps the
  // real name.
  function person(userId: string) {
    const name = members?.find(({ id }) => id === userId)?.displayName || t('common.someone');
    return (
      <NameRow
        key={userId}
        picture={<Avatar name={name} size={32} />}
        name={userId === ownId ? t('attach.you') : name}
        flush
      />
    );
  }

  return (
    <CardSheet title={title} onClose={onClose}>
      {sections.map(({ id, heading, userIds }) => (
        <View key={id}>
          <Text role="heading" style={type.label}>
            {heading}
          </Text>
          {userIds.map(person)}
        </View>
      ))}
    </CardSheet>
  );
}
