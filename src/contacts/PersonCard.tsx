/*
 * Draws a person as a card with two separate areas: the upper one opens the profile, and the lower
 * one holds the buttons for a message and a call. It takes the same props as PersonRow, so the
 * list can swap one for the other. The card keeps no state of its own; the parent decides when it
 * is busy.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { IconButton } from '@/ui/IconButton';
import { Rise } from '@/ui/motion/Rise';
import { Pressy } from '@/ui/Pressy';
import { openProfile } from './openPerson';
import type { PersonProps } from './PersonRow';

/** One person on a wide window. */
export function PersonCard({ user, index, enters, busy, onMessage, onCall }: PersonProps) {
  const t = useT();
  const styles = useStyles();
  const { displayName, username } = user;
  // While busy, the message button shows that it is loading and the call button is disabled, so a
  // call can't be started while the chat is being created. The profile can still be opened.
  return (
    <Rise index={index} enters={enters} role="group" aria-label={displayName} style={styles.card}>
      <Pressy
        aria-label={t('thread.openProfile', { name: displayName })}
        onPress={() => openProfile(user.id)}
        scaleTo={0.98}
        style={styles.identity}
      >
        <Avatar name={displayName} size={72} />
        <Text numberOfLines={1} style={styles.name}>
          {displayName}
        </Text>
        <Text numberOfLines={1} style={styles.handle}>
          @{username}
        </Text>
      </Pressy>
      <View style={styles.buttons}>
        <Button
          label={t('contacts.message')}
          icon="chat"
          size="md"
          variant="ghost"
          loading={busy}
          onPress={onMessage}
          style={styles.button}
        />
        <IconButton
          icon="phone"
          variant="outline"
          label={t('contacts.callPerson', { name: displayName })}
          onPress={onCall}
          disabled={busy}
        />
      </View>
    </Rise>
  );
}

/**
 * The margins of neighbouring cards add up, so 7 on each side leaves 14 between two cards. The
 * maximum widths keep a long name inside the card, where it is cut to one line.
 */
const useStyles = makeStyles((c, type) => ({
  card: {
    flex: 1,
    margin: 7,
    padding: 18,
    borderRadius: 24,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  identity: { alignItems: 'center', gap: 4, borderRadius: 16 },
  name: { ...type.name, maxWidth: '100%', marginTop: 10 },
  handle: { ...type.bodyMuted, maxWidth: '100%' },
  buttons: { flexDirection: 'row', alignItems: 'center', gap: 8, marginTop: 18 },
  button: { flex: 1 },
}));
