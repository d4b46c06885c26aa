import { ScrollView, type ScrollViewProps, StyleSheet } from 'react-native';

/** Scrolls without a bar; a button inside works at once while the keyboard is open. */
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
  // Browsers focus what scrolls; a frame around it all would say nothing.
  area: { outlineStyle: 'solid', outlineWidth: 0 },
});
