import { StyleSheet, View } from 'react-native';
import { Eyebrow } from '../Eyebrow';

/** Without a title, it is only the gap between two sections. */
export function SectionHeader({ title }: { title?: string }) {
  return title ? <Eyebrow style={styles.title}>{title}</Eyebrow> : <View style={styles.gap} />;
}

const styles = StyleSheet.create({
  title: { paddingHorizontal: 20, paddingTop: 22, paddingBottom: 8 },
  gap: { height: 18 },
});
