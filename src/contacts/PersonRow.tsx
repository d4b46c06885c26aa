import { Text, View } from 'react-native';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { IconButton } from '@/ui/IconButton';
import { Rise } from '@/ui/motion/Rise';
import { Pressy } from '@/ui/Pressy';
import { Spinner } from '@/ui/Spinner';

export interface PersonProps {
  user: UserSummary;
  /** The people of a new list enter one after another. */
  index: number;
  enters: boolean;
  /** The chat with this person is being created. */
  busy: boolean;
  onMessage: () => void;
  onCall: () => void;
}

/** One person on a narrow screen. */
export function PersonRow({ user, index, enters, busy, onMessage, onCall }: PersonProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { displayName, username, about } = user;
  return (
    <Rise index={Math.min(index, 10)} enters={enters} style={styles.person}>
      <Pressy
        aria-label={t('contacts.messagePerson', { name: displayName })}
        onPress={onMessage}
        disabled={busy}
        scaleTo={0.98}
        hoverStyle={styles.hovered}
        style={styles.row}
      >
        <Avatar name={displayName} size={48} />
        <View style={styles.lines}>
          <Text numberOfLines={1} style={styles.name}>
            {displayName}
          </Text>
          <Text numberOfLines={1} style={styles.handle}>
            {about ? `@${username}  ·  ${about}` : `@${username}`}
          </Text>
        </View>
      </Pressy>
      {busy ? (
        <Spinner color={c.accent} style={styles.spinner} />
      ) : (
        <IconButton
          icon="phone"
          color={c.accentText}
          label={t('contacts.callPerson', { name: displayName })}
          onPress={onCall}
        />
      )}
    </Rise>
  );
}

const useStyles = makeStyles((c, type) => ({
  person: { flexDirection: 'row', alignItems: 'center', gap: 4, paddingLeft: 8, paddingRight: 16 },
  spinner: { width: 44 },
  row: {
    flex: 1,
    minHeight: 68,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 13,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 18,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  lines: { flex: 1, minWidth: 0, gap: 2 },
  name: type.name,
  handle: type.bodyMuted,
}));
