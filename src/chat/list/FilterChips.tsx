import { type ComponentRef, useRef } from 'react';
import { ScrollView, View } from 'react-native';
import { type TextKey, useT } from '@/i18n/translate';
import { rgba } from '@/theme/colours';
import { ThemeGradient } from '@/theme/ThemeGradient';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Chip } from '@/ui/Chip';
import { useLayout } from '@/ui/useLayout';
import type { ChatFilter } from './chatFilters';

interface FilterChipsProps {
  filter: ChatFilter;
  onChange: (filter: ChatFilter) => void;
  /** Number of chats with unread messages. */
  unreadChats: number;
}

const FILTERS: Record<ChatFilter, TextKey> = {
  all: 'chats.all',
  unread: 'chats.unread',
  favorites: 'chats.favorites',
  groups: 'chats.groups',
  direct: 'chats.direct',
};
const NAMES = Object.keys(FILTERS) as ChatFilter[];
const EDGE = 20;

/** A row of filters. It fades out at the side where it continues. */
export function FilterChips({ filter, onChange, unreadChats }: FilterChipsProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  const row = useRef<ComponentRef<typeof ScrollView>>(null);
  const starts = useRef<Partial<Record<ChatFilter, number>>>({});
  const ground = isWide ? c.panel : c.bg;

  function choose(name: ChatFilter) {
    onChange(name);
    // Show the neighbouring filters too, because a mouse can't scroll sideways.
    const before = NAMES[NAMES.indexOf(name) - 1] ?? name;
    row.current?.scrollTo({ x: (starts.current[before] ?? 0) - EDGE });
  }

  return (
    <View>
      <ScrollView
        ref={row}
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.chips}
      >
        {NAMES.map((name) => (
          <View
            key={name}
            onLayout={({ nativeEvent }) => {
              starts.current[name] = nativeEvent.layout.x;
            }}
          >
            <Chip
              label={
                name === 'unread' && unreadChats > 0
                  ? t('chats.unreadCount', { count: unreadChats })
                  : t(FILTERS[name])
              }
              active={name === filter}
              onPress={() => choose(name)}
            />
          </View>
        ))}
      </ScrollView>
      <ThemeGradient colors={[ground, rgba(ground, 0)]} style={[styles.edge, { left: 0 }]} />
      <ThemeGradient colors={[rgba(ground, 0), ground]} style={[styles.edge, { right: 0 }]} />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  chips: { gap: 8, paddingHorizontal: EDGE, paddingVertical: 4 },
  edge: { position: 'absolute', top: 0, bottom: 0, width: EDGE, pointerEvents: 'none' },
}));
