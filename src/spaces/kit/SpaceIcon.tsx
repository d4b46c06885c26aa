/*
 * Draws a space as its initials in a circle, which becomes a rounded square in the accent colour
 * while active. A picture from the app's own storage is drawn after the initials, which remain the
 * look of a space without one.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Picture } from '@/platform/media/Picture';
import { initialsOf } from '@/theme/avatars';
import { ownObjectUrl } from '../backend/hosted/uploadObject';
import { INITIALS_INK } from './Avatar';
import { useS } from './tokens';

interface SpaceIconProps {
  name: string;
  url?: string | null;
  accent: string;
  size?: number;
  active?: boolean;
}

/** The one accent that is too light for light letters. */
const BRASS = '#D6A657';

export function SpaceIcon({ name, url, accent, size = 48, active }: SpaceIconProps) {
  const S = useS();
  // At size 48 the radius is 24, a full circle, or 15.36 while active.
  const shape = active
    ? { borderRadius: size * 0.32, backgroundColor: accent, borderColor: 'transparent' }
    : { borderRadius: size / 2, backgroundColor: S.card, borderColor: S.border };
  // Load icons only from our own storage, because anybody can create a space and have it listed.
  const icon = url && ownObjectUrl(url);
  // The comparison is exact, so the accent must be written with the same capitals as `BRASS`.
  const onAccent = accent === BRASS ? '#1A1406' : INITIALS_INK;

  // Hidden from screen readers, so the surroundings must name the space. The letters ignore the
  // system's font scale because the circle around them has a fixed size.
  return (
    <View aria-hidden style={[styles.icon, { width: size, height: size }, shape]}>
      <Text
        allowFontScaling={false}
        style={{
          color: active ? onAccent : S.text,
          fontFamily: S.font.display,
          fontSize: size * 0.34,
        }}
      >
        {initialsOf(name)}
      </Text>
      {icon ? <Picture source={icon} fit="cover" /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  icon: { borderWidth: 1, alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
});
