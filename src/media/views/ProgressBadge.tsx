/*
 * Draws the small labels that lie on a picture, with a spinner or an icon beside a short text. The
 * dark ground and the percentage text are exported too, so that other views look and round the
 * same way.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Spinner } from '@/ui/Spinner';

/** Shows the progress of a download. */
export function ProgressBadge({ progress }: { progress: number }) {
  const { c } = useTheme();
  return (
    <Badge label={percentText(progress)}>
      <Spinner size="small" color={c.onStage} />
    </Badge>
  );
}

/** A label that is readable on every photo. */
export function Badge({ label, children }: { label: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.badge}>
      {children}
      <Text style={styles.label}>{label}</Text>
    </View>
  );
}

/**
 * Rounds to whole numbers, so 0.404 gives 40% and 0.996 already gives 100%.
 */
export const percentText = (fraction: number): string => `${Math.round(fraction * 100)}%`;

export const onPicture = StyleSheet.create({
  ground: { backgroundColor: 'rgba(12,14,13,0.66)' },
}).ground;

const useStyles = makeStyles((c, type, f) => ({
  badge: {
    ...onPicture,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
    paddingVertical: 7,
    paddingHorizontal: 12,
    borderRadius: 18,
  },
  label: { ...type.caption, fontFamily: f.medium, color: c.onStage },
}));
