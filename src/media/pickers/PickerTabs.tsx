import type { ReactNode } from 'react';
import { View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { Pressy } from '@/ui/Pressy';
import { ScrollArea } from '@/ui/ScrollArea';
import { cellKeys, gridKeys } from './gridKeys';

export interface PickerTab {
  id: string;
  /** For screen readers. */
  label: string;
  content: ReactNode;
}

interface PickerTabsProps {
  tabs: PickerTab[];
  selected: string;
  onSelect: (id: string) => void;
  /** Width of a button, for a row that scrolls. Without it, all buttons share the width. */
  tabSize?: number;
}

/** A row of small buttons that select what a grid shows. */
export function PickerTabs({ tabs, selected, onSelect, tabSize }: PickerTabsProps) {
  const styles = useStyles();
  const buttons = tabs.map(({ id, label, content }) => (
    <Pressy
      key={id}
      role="tab"
      aria-label={label}
      aria-selected={id === selected}
      onPress={() => onSelect(id)}
      scaleTo={0.9}
      hoverStyle={id !== selected && styles.hovered}
      style={[
        styles.tab,
        tabSize ? { width: tabSize, height: tabSize } : styles.shared,
        id === selected && styles.selected,
      ]}
      {...cellKeys}
    >
      {content}
    </Pressy>
  ));
  return (
    <View {...gridKeys()}>
      {tabSize ? (
        <ScrollArea role="tablist" horizontal contentContainerStyle={styles.row} {...cellKeys}>
          {buttons}
        </ScrollArea>
      ) : (
        <View role="tablist" style={styles.row}>
          {buttons}
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles((c) => ({
  row: { flexDirection: 'row', gap: 4 },
  // Inside the button, because the scroller would cut off an outline around it.
  tab: { alignItems: 'center', justifyContent: 'center', borderRadius: 12, outlineOffset: -2 },
  shared: { flex: 1, height: 38 },
  hovered: { backgroundColor: c.tint2 },
  selected: { backgroundColor: c.accentTint2 },
}));
