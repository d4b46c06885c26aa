import { ScrollView, type ScrollViewProps } from 'react-native';

/** Scrolls without a bar; a button inside works at once while the keyboard is open. */
export function ScrollArea(props: ScrollViewProps) {
  return (
    <ScrollView
      showsVerticalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      {...props}
    />
  );
}
