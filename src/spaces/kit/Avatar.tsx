/*
 * Draws a round avatar in layers: initials on a coloured disc, the picture over them, then an
 * optional ring and a status mark. The initials are rendered even with a picture, so they show
 * wherever it doesn't cover them.
 */
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Picture } from '@/platform/media/Picture';
import { initialsOf, toneFor } from '@/theme/avatars';
import type { PresenceStatus } from '../model/space';
import { StatusGlyph } from './StatusGlyph';
import { useS } from './tokens';

interface AvatarProps {
  /** The background colour depends on the id. */
  id: string;
  name: string;
  /**
   * Null, undefined or an empty string leaves just the initials.
   */
  url?: string | null;
  size?: number;
  status?: PresenceStatus;
  speaking?: boolean;
  /** The colour of a ring around the avatar. */
  ring?: string;
  style?: StyleProp<ViewStyle>;
}

export const INITIALS_INK = '#F4EEE1';

/**
 * Hidden from screen readers, because the name is next to the avatar or labels the button around
 * it.
 */
export function Avatar({ id, name, url, size = 36, status, speaking, ring, style }: AvatarProps) {
  const S = useS();
  const round = { borderRadius: size / 2 };
  // Speaking wins over `ring`. The border is a separate layer on top, so it doesn't shrink the
  // picture.
  const border = speaking
    ? { borderWidth: 2.5, borderColor: S.success }
    : ring && { borderWidth: 2, borderColor: ring };

  // The status glyph scales with the avatar but has a minimum: size 36 gives 11 - 2 = 9, and size
  // 20 gives 10 - 2 = 8. Offline uses the same glyph as invisible.
  return (
    <View aria-hidden style={[{ width: size, height: size }, style]}>
      <View style={[styles.disc, round, { backgroundColor: toneFor(id) }]}>
        <Text
          allowFontScaling={false}
          style={{ color: INITIALS_INK, fontFamily: S.font.semibold, fontSize: size * 0.36 }}
        >
          {initialsOf(name)}
        </Text>
        {url ? <Picture source={url} fit="cover" /> : null}
      </View>
      {border ? <View style={[StyleSheet.absoluteFill, round, border]} /> : null}
      {status && (
        <View style={[styles.status, { backgroundColor: S.bg1 }]}>
          <StatusGlyph
            status={status === 'offline' ? 'invisible' : status}
            size={Math.max(10, Math.round(size * 0.3)) - 2}
          />
        </View>
      )}
    </View>
  );
}

/**
 * The status mark sits outside the disc, whose hidden overflow would otherwise cut off the part
 * that sticks out.
 */
const styles = StyleSheet.create({
  disc: { flex: 1, alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  status: { position: 'absolute', right: -2.5, bottom: -2.5, padding: 2.5, borderRadius: 99 },
});
