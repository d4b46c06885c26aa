/*
 * Makes the whole avatar one button with a single label for screen readers. The badge is drawn
 * over it without a press handler, and the caller decides what a press does.
 */
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';

/** Wraps an avatar that the person may change, and adds a camera badge. */
export function PhotoButton({ onPress, children }: { onPress: () => void; children: ReactNode }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <Pressy aria-label={t('groups.changePhoto')} onPress={onPress} style={styles.button}>
      {children}
      <View style={styles.badge}>
        <Icon name="camera" size={16} color={c.onAccent} />
      </View>
    </Pressy>
  );
}

/**
 * The radius of 17 is half of 34, which makes the badge a circle. Its border has the background's
 * colour, so it looks cut out of the avatar.
 */
const useStyles = makeStyles((c) => ({
  button: { borderRadius: 28 },
  badge: {
    position: 'absolute',
    right: -6,
    bottom: -6,
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 17,
    borderWidth: 3,
    borderColor: c.bg,
    backgroundColor: c.accent,
  },
}));
