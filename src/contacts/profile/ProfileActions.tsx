/*
 * Lays out three buttons that pass the person to useStartChat, to begin a chat, a voice call or a
 * video call. While startingWith is set, the three are disabled together, so a second tap can't
 * start something else in the meantime.
 */
import { Text, View } from 'react-native';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Rise } from '@/ui/motion/Rise';
import { Pressy } from '@/ui/Pressy';
import { useStartChat } from '../useStartChat';

/** The buttons to message or call a person. */
export function ProfileActions({ person }: { person: UserSummary }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { startChat, startCall, startingWith } = useStartChat();
  // Each entry holds the icon, the label and the action. The icon doubles as the React key, so it
  // must be unique in the list, and the position in the list becomes the index for Rise.
  const actions: [IconName, string, () => void][] = [
    ['chat', t('profile.message'), () => startChat(person)],
    ['phone', t('profile.voice'), () => startCall(person, 'voice')],
    ['video', t('profile.video'), () => startCall(person, 'video')],
  ];

  return (
    <View style={styles.row}>
      {actions.map(([icon, label, onPress], index) => (
        <Rise key={icon} index={index} style={styles.place}>
          <Pressy
            aria-label={label}
            onPress={onPress}
            disabled={startingWith !== null}
            hoverStyle={styles.hovered}
            style={styles.action}
          >
            <Icon name={icon} size={22} color={c.accentText} />
            <Text numberOfLines={1} style={styles.label}>
              {label}
            </Text>
          </Pressy>
        </Rise>
      ))}
    </View>
  );
}

/**
 * With flex: 1, place gives each button the same share of the row, whatever the length of its
 * label, which is cut to one line.
 */
const useStyles = makeStyles((c, type) => ({
  row: { flexDirection: 'row', gap: 10, marginTop: 4 },
  place: { flex: 1 },
  action: {
    alignItems: 'center',
    gap: 6,
    paddingVertical: 14,
    paddingHorizontal: 6,
    borderRadius: 18,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.raised,
  },
  hovered: { borderColor: c.accentLine },
  label: { ...type.label, color: c.text },
}));
