/*
 * Draws the four tabs at the edge of a panel and reports which one was pressed. It keeps no
 * selection of its own: a press calls `onSelect`, and the look changes only when the parent passes
 * a new `selected`.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';
import { cellKeys, gridKeys } from './gridKeys';

/**
 * The buttons are written out one by one below, so a new id here also needs its own `tab` call.
 */
export type PanelTab = 'emoji' | 'stickers' | 'gifs' | 'pay';

interface PanelTabsProps {
  selected: PanelTab;
  onSelect: (tab: PanelTab) => void;
}

export function PanelTabs({ selected, onSelect }: PanelTabsProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // The content doesn't inherit a colour from the button, so icons, border and text each ask for
  // theirs.
  const inkOf = (tab: PanelTab) => (tab === selected ? c.accentText : c.muted);

  // A plain function, not a component. A component defined here would be a new type on each
  // render, and its buttons would be mounted again.
  const tab = (id: PanelTab, label: string, content: ReactNode) => (
    <Pressy
      role="tab"
      aria-label={label}
      aria-selected={id === selected}
      onPress={() => onSelect(id)}
      scaleTo={0.94}
      style={[styles.tab, id === selected && styles.selected]}
      {...cellKeys}
    >
      {content}
    </Pressy>
  );
  return (
    <View role="tablist" style={styles.row} {...gridKeys()}>
      {tab('emoji', t('stickers.emoji'), <Icon name="smile" size={22} color={inkOf('emoji')} />)}
      {tab(
        'stickers',
        t('stickers.stickers'),
        <Icon name="heart" size={22} color={inkOf('stickers')} />,
      )}
      {tab(
        'gifs',
        'GIF',
        <View style={[styles.badge, { borderColor: inkOf('gifs') }]}>
          <Text allowFontScaling={false} style={[styles.badgeText, { color: inkOf('gifs') }]}>
            GIF
          </Text>
        </View>,
      )}
      {tab('pay', t('stickers.pay'), <Icon name="wallet" size={22} color={inkOf('pay')} />)}
    </View>
  );
}

/**
 * The margin of -1 lets the tab's border cover the line below the row. Unselected tabs have a
 * transparent border of the same width, so nothing shifts when the selection changes.
 */
const useStyles = makeStyles((c, _type, f) => ({
  row: { flexDirection: 'row', borderBottomWidth: 1, borderBottomColor: c.line },
  tab: {
    flex: 1,
    height: 46,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: -1,
    borderBottomWidth: 2,
    borderBottomColor: 'transparent',
    outlineOffset: -2,
  },
  selected: { borderBottomColor: c.accent },
  badge: { paddingVertical: 2, paddingHorizontal: 5, borderRadius: 6, borderWidth: 1.75 },
  badgeText: { fontFamily: f.bold, fontSize: 11, lineHeight: 14 },
}));
