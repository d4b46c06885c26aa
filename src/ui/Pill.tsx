/*
 * Draws a rounded label with an optional icon in front. The tone selects a pair of colours: one
 * for the background, the other shared by icon and text. The caller's style comes last, so it can
 * replace the background too.
 */
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import type { ThemePalette } from '@/theme/palettes';
import { useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from './icons/Icon';

type Tone = 'sage' | 'brass' | 'ember' | 'stage';

interface PillProps {
  label: string;
  icon?: IconName;
  tone?: Tone;
  style?: StyleProp<ViewStyle>;
}

/** A small label for a fact in a few words. */
export function Pill({ label, icon, tone = 'sage', style }: PillProps) {
  const { c, f } = useTheme();
  const { fill, ink } = looksOf(c)[tone];
  return (
    <View style={[styles.pill, { backgroundColor: fill }, style]}>
      {icon && <Icon name={icon} size={14} color={ink} />}
      <Text style={[styles.label, { fontFamily: f.medium, color: ink }]}>{label}</Text>
    </View>
  );
}

/**
 * The `Record` type makes the compiler demand both colours for each tone, so a new tone can't be
 * added without them.
 */
const looksOf = (c: ThemePalette): Record<Tone, { fill: string; ink: string }> => ({
  sage: { fill: c.successTint, ink: c.success },
  brass: { fill: c.accentTint, ink: c.accentText },
  ember: { fill: c.dangerTint, ink: c.danger },
  stage: { fill: 'rgba(12,14,13,0.5)', ink: c.onStage },
});

/**
 * `flex-start` keeps the pill as narrow as its content in a column, where it would otherwise be
 * stretched. The height is a minimum, so a label that wraps makes the pill taller. The huge radius
 * is limited to what fits, which is 15 at a height of 30.
 */
const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 6,
    minHeight: 30,
    paddingHorizontal: 12,
    paddingVertical: 4,
    borderRadius: 9999,
  },
  label: { flexShrink: 1, fontSize: 12.5 },
});
