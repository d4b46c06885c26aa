/*
 * A sheet that lists people in sections under headings. The caller passes only user ids, and the
 * names come from the chat's members in the messages store, so the rows follow changes there.
 */
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { makeStyles } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { CardSheet } from './CardSheet';

interface PeopleSheetProps {
  conversationId: string;
  title: string;
  sections: { id: string; heading: string; userIds: string[] }[];
  onClose: () => void;
}

/** Who has chosen what. */
export function PeopleSheet({ conversationId, title, sections, onClose }: PeopleSheetProps) {
  const t = useT();
  const styles = useStyles();
  const ownId = useAuthStore(({ user }) => user?.id);
  // Undefined while the store has no such chat or no members for it. Other people then appear
  // under the fallback name.
  const members = useMessagesStore(({ chats }) => chats[conversationId]?.conversation?.members);

  // The id is also the React key, so it may occur only once in a section. It can occur in several
  // sections, since each is a list of its own.
  function person(userId: string) {
    // `||` also replaces an empty display name, which `??` would keep. The person's own avatar
    // still gets this name, although the text beside it says "you".
    const name = members?.find(({ id }) => id === userId)?.displayName || t('common.someone');
    return (
      <View key={userId} style={styles.person}>
        <Avatar name={name} size={32} />
        <Text numberOfLines={1} style={styles.name}>
          {userId === ownId ? t('attach.you') : name}
        </Text>
      </View>
    );
  }

  return (
    <CardSheet title={title} onClose={onClose}>
      {sections.map(({ id, heading, userIds }) => (
        <View key={id} style={styles.section}>
          <Text role="heading" style={styles.heading}>
            {heading}
          </Text>
          {userIds.map(person)}
        </View>
      ))}
    </CardSheet>
  );
}

const useStyles = makeStyles((_c, type) => ({
  section: { gap: 8 },
  heading: type.label,
  person: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  name: { ...type.body, flexShrink: 1 },
}));
