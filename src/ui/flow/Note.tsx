/*
 * Shows a small icon tile beside a text, on a background in the colour of the tone. The text wraps
 * next to the icon and not under it.
 */
import type { ReactNode } from 'react';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '../icons/Icon';
import { coloursOfTone, type Tone } from '../tones';

interface NoteProps {
  icon?: IconName;
  tone?: Tone;
  /** Has to be text. */
  children: ReactNode;
  /**
   * Applied last, so it can also replace the background of the tone.
   */
  style?: StyleProp<ViewStyle>;
}

/** A highlighted remark, such as a hint, a success or a warning. */
export function Note({ icon = 'info', tone = 'info', children, style }: NoteProps) {
  const { tint, ink } = coloursOfTone(useTheme().c, tone);
  const styles = useStyles();
  return (
    <View style={[styles.note, { backgroundColor: tint }, style]}>
      <View style={styles.tile}>
        <Icon name={icon} size={15} color={ink} />
      </View>
      <Text style={styles.text}>{children}</Text>
    </View>
  );
}

/**
 * Scripts other than Latin get taller lines. The top padding of 4 lines up the first line with the
 * icon: its middle is at 4 + 9.5 = 13.5 for Latin, and that of the tile at 14.
 */
const useStyles = makeStyles((c, _type, f) => ({
  note: { flexDirection: 'row', alignItems: 'flex-start', gap: 10, padding: 12, borderRadius: 16 },
  tile: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 9,
    backgroundColor: c.raised,
  },
  text: {
    flex: 1,
    paddingTop: 4,
    fontFamily: f.body,
    fontSize: 13,
    lineHeight: f.script === 'latin' ? 19 : 22,
    color: c.muted,
  },
}));
