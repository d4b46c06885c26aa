import { ScrollView, type ScrollViewProps, StyleSheet } from 'react-native';

/**
 * A scroll view without a scroll bar. Its buttons react to the first tap while the keyboard is
 * open.
 */
export function ScrollArea({ style, ...props }: ScrollViewProps) {
  return (
    <ScrollView
      showsVerticalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      {...props}
      style={[styles.area, style]}
    />
  );
}

const styles = StyleSheet.create({
  // Browsers focus scroll views, but an outline around the whole area would not be useful.
  area: { outlineStyle: 'solid', outlineWidth: 0 },
});
