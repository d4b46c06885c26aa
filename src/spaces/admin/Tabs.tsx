/*
 * Draws a row of tabs and reports which one was pressed. It holds no state: the caller passes the
 * shown key and has to change it in onChange.
 */
import { Text, View } from 'react-native';
import { Hoverable } from '../kit/Hoverable';
import { spacesStyles } from '../kit/tokens';

interface TabsProps<Key> {
  tabs: { key: Key; label: string }[];
  shown: Key;
  onChange: (key: Key) => void;
}

/**
 * Key is inferred from the caller's tabs, so onChange gets one of those exact keys and not just a
 * string.
 */
export function Tabs<Key extends string>({ tabs, shown, onChange }: TabsProps<Key>) {
  const styles = useStyles();
  return (
    <View role="tablist" style={styles.tabs}>
      {tabs.map(({ key, label }) => (
        <Hoverable
          key={key}
          role="tab"
          aria-label={label}
          aria-selected={key === shown}
          onPress={() => onChange(key)}
          style={[styles.tab, key === shown && styles.shown]}
        >
          <Text style={[styles.label, key === shown && styles.shownLabel]}>{label}</Text>
        </Hoverable>
      ))}
    </View>
  );
}

/**
 * Each tab has a transparent bottom border of the same width as the chosen one's. Choosing a tab
 * only colours it, so the labels don't move.
 */
const useStyles = spacesStyles((S) => ({
  tabs: { flexDirection: 'row', flexWrap: 'wrap', borderBottomWidth: 1, borderColor: S.border },
  tab: {
    paddingHorizontal: 7,
    paddingVertical: 11,
    borderBottomWidth: 2,
    borderColor: 'transparent',
  },
  shown: { borderColor: S.accent },
  label: { fontSize: 14, fontWeight: '600', color: S.text2 },
  shownLabel: { color: S.text },
}));
