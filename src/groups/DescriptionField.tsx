/*
 * Renders a multiline text field that grows between a minimum and a maximum height.
 */
import type { ComponentProps } from 'react';
import { StyleSheet } from 'react-native';
import { TextField } from '@/ui/TextField';

export function DescriptionField(props: ComponentProps<typeof TextField>) {
  // `style` follows the spread, so a caller's own style has no effect.
  return <TextField multiline {...props} style={styles.lines} />;
}

const styles = StyleSheet.create({
  lines: { minHeight: 92, maxHeight: 180, paddingVertical: 15, textAlignVertical: 'top' },
});
