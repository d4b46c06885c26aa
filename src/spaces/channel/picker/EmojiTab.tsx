/*
 * Shows a searchable grid of emoji, with the recently used ones first and a bar of buttons that
 * scroll to each group. Without a query, the sections are flattened into title rows and emoji rows
 * for one list; with a query, the found emoji replace them and the bar is hidden. All rows have
 * the same height, which lets the list know positions without measuring. A pressed emoji is added
 * to the recent ones and then passed to `onEmoji`.
 */
import { LegendList, type LegendListRef } from '@legendapp/list/react-native';
import { useRef, useState } from 'react';
import { type GestureResponderEvent, StyleSheet, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { findEmoji } from '@/media/pickers/emoji/emojiGroups';
import { useEmojiGroups } from '@/media/pickers/emoji/useEmojiGroups';
import { cellKeys, gridKeys } from '@/media/pickers/gridKeys';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { Hoverable } from '../../kit/Hoverable';
import { Ico } from '../../kit/Ico';
import { SectionLabel } from '../../kit/SectionLabel';
import { useMediaShelf } from '../media/mediaShelf';
import { useIsStill } from '../media/useIsStill';
import { EmojiCell } from './EmojiCell';
import { Notice } from './Results';
import { SearchRow } from './SearchRow';

interface EmojiTabProps {
  width: number;
  onEmoji: (emoji: string, keepOpen: boolean) => void;
}

interface Section {
  key: string;
  title: string;
  /**
   * Missing for the recent emoji, whose button shows a clock instead.
   */
  icon?: string;
  emojis: string[];
}

/**
 * `title` tells the two kinds of row apart when rendering. A title row's key is that of its
 * section, and the group buttons use it to scroll there.
 */
type Row = { key: string; title: string } | { key: string; emojis: string[] };

/** Width of a cell and height of every row. */
const SIDE = 40;
/**
 * Passed to `findEmoji` with each search. 240 results in 11 columns make 22 rows.
 */
const MAX_FOUND = 240;

export function EmojiTab({ width, onEmoji }: EmojiTabProps) {
  const t = useT();
  const isStill = useIsStill();
  const list = useRef<LegendListRef>(null);
  const { groups, failure } = useEmojiGroups();
  const addRecentEmoji = useMediaShelf((shelf) => shelf.addRecentEmoji);
  // Keep the list from when the tab was opened, so that the grid doesn't move while several emoji
  // are picked.
  const [recent] = useState(useMediaShelf((shelf) => shelf.recentEmoji));
  const [typed, setTyped] = useState('');

  // A width of 454 gives 11 columns. Below 240 there are still 6, so the rows are then wider than
  // the tab.
  const columns = Math.max(6, Math.floor(width / SIDE));
  // A query of nothing but spaces counts as empty and keeps the sections visible.
  const query = typed.trim();
  // The recent emoji fill at most two rows, 22 emoji at 11 columns. Empty sections are dropped
  // here, so they get neither a title nor a button.
  const sections: Section[] = [
    { key: 'recent', title: t('spaces.media.frequent'), emojis: recent.slice(0, 2 * columns) },
    ...groups.map(({ key, icon, emojis }) => ({
      key,
      icon,
      title: t(`stickers.group_${key}`, { defaultValue: key }),
      emojis: emojis.map(([emoji]) => emoji),
    })),
  ].filter(({ emojis }) => emojis.length > 0);
  const rows: Row[] = query
    ? rowsOf('found', findEmoji(groups, query, MAX_FOUND), columns)
    : sections.flatMap(({ key, title, emojis }) => [
        { key, title },
        ...rowsOf(key, emojis, columns),
      ]);

  function pick(emoji: string, event: GestureResponderEvent) {
    addRecentEmoji(emoji);
    // The React Native event type has no `shiftKey`, so it is checked at run time. Without it the
    // value is false.
    onEmoji(emoji, 'shiftKey' in event && event.shiftKey === true);
  }

  // A new function on each render. It is also the list's `extraData`, so that the rows are drawn
  // again when `columns` or `onEmoji` changes.
  const renderItem = ({ item }: { item: Row }) => (
    <View style={[styles.row, { width: columns * SIDE }]}>
      {'title' in item ? (
        <SectionLabel style={styles.title}>{item.title}</SectionLabel>
      ) : (
        item.emojis.map((emoji) => (
          <EmojiCell
            key={emoji}
            emoji={emoji}
            size={SIDE}
            onPress={(event) => pick(emoji, event)}
          />
        ))
      )}
    </View>
  );

  // The list has the query as its key, so each new query mounts a fresh list that starts at the
  // top. The notice for no results waits until groups are loaded, as the rows may be empty before
  // that too.
  return (
    <>
      <SearchRow label={t('spaces.media.searchEmoji')} query={typed} onChange={setTyped} />
      {!query && (
        <View style={styles.groups} {...gridKeys()}>
          {sections.map(({ key, title, icon }) => (
            <Hoverable
              key={key}
              aria-label={title}
              {...cellKeys}
              onPress={() => list.current?.scrollToKey({ key, animated: !isStill })}
              style={styles.group}
            >
              {icon ? (
                <Text style={styles.icon}>{icon}</Text>
              ) : (
                <Ico name="time-outline" size={17} />
              )}
            </Hoverable>
          ))}
        </View>
      )}
      {failure && <Notice icon="cloud-offline-outline" text={failure} />}
      {groups.length > 0 && rows.length === 0 && (
        <Notice icon="search" text={t('spaces.media.noEmoji', { query })} />
      )}
      <View style={styles.fill} {...gridKeys()}>
        <LegendList
          recycleItems={false}
          ref={list}
          key={query}
          data={rows}
          keyExtractor={({ key }) => key}
          getFixedItemSize={() => SIDE}
          renderItem={renderItem}
          extraData={renderItem}
          {...TAPS_PAST_KEYBOARD}
          showsVerticalScrollIndicator={false}
          {...cellKeys}
          style={styles.fill}
        />
      </View>
    </>
  );
}

/**
 * Cuts the emoji into rows: 25 emoji in 11 columns give rows of 11, 11 and 3, with keys such as
 * "found 0". The name in the key keeps rows of different sections apart.
 */
const rowsOf = (name: string, emojis: string[], columns: number): Row[] =>
  Array.from({ length: Math.ceil(emojis.length / columns) }, (_, row) => ({
    key: `${name} ${row}`,
    emojis: emojis.slice(row * columns, (row + 1) * columns),
  }));

const styles = StyleSheet.create({
  fill: { flex: 1, outlineStyle: 'solid', outlineWidth: 0 },
  groups: { height: 32, flexDirection: 'row', justifyContent: 'space-between' },
  group: {
    flexShrink: 1,
    width: 32,
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
  },
  icon: { fontSize: 17 },
  row: { height: SIDE, alignSelf: 'center', flexDirection: 'row' },
  title: { alignSelf: 'flex-end', padding: 6 },
});
