/*
 * Shows how many members are online and how many there are in total, each as a translated text
 * behind a coloured dot.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { spacesStyles, useS } from '../kit/tokens';

export function Counts({ onlineCount, memberCount }: { onlineCount: number; memberCount: number }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  // The colour also serves as the React key below, so the entries need different colours. The
  // translations receive the number as `count`, which lets them choose singular or plural.
  const counts = [
    { color: S.success, text: t('spaces.side.online', { count: onlineCount }) },
    { color: S.text3, text: t('spaces.side.members', { count: memberCount }) },
  ];

  return (
    <View style={styles.line}>
      {counts.map(({ color, text }) => (
        <View key={color} style={styles.count}>
          <View style={[styles.dot, { backgroundColor: color }]} />
          <Text style={styles.text}>{text}</Text>
        </View>
      ))}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  line: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12 },
  count: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  dot: { width: 8, height: 8, borderRadius: 4 },
  text: { color: S.text2, fontSize: 12.5 },
}));
