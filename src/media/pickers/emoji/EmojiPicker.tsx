/*
 * Shows emoji in a grid and reports the one that was tapped. What it shows is a flat list from one
 * of three sources, which `rowsOf` cuts into rows for the virtual list: the search results, the
 * recent emoji or one group. A search wins over the selected tab, which is kept and returns when
 * the query is cleared. Each pick goes to the parent first and is then remembered as recent.
 */
import { LegendList } from '@legendapp/list/react-native';
import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { SearchField } from '@/ui/SearchField';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { cellKeys, gridKeys } from '../gridKeys';
import { PickerTabs } from '../PickerTabs';
import { DraftRow } from './DraftRow';
import { EMOJI_PER_ROW, EmojiRow } from './EmojiRow';
import { findEmoji } from './emojiGroups';
import { loadRecentEmoji, rememberEmoji, useRecentEmoji } from './recentEmoji';
import { useEmojiGroups } from './useEmojiGroups';

interface EmojiPickerProps {
  onPick: (emoji: string) => void;
  /** The text that is being written, if the picker covers it. */
  draft?: string;
  /** Deletes the last character of the draft. */
  onBackspace?: () => void;
}

/**
 * Shares the tab ids with the keys of the groups, so no group may use this key.
 */
const RECENT = 'recent';

export function EmojiPicker({ onPick, draft, onBackspace }: EmojiPickerProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { groups, failure } = useEmojiGroups();
  const recents = useRecentEmoji((state) => state.emojis);
  const [tab, setTab] = useState(RECENT);
  const [query, setQuery] = useState('');

  useEffect(() => {
    // The picker starts with the recent emoji and moves on if there are none. Loading takes a
    // moment, so the updater checks the current tab and leaves one that was chosen meanwhile.
    loadRecentEmoji().then((emojis) => {
      if (emojis.length === 0) setTab((chosen) => (chosen === RECENT ? 'smileys' : chosen));
    });
  }, []);

  const isSearch = query.trim() !== '';
  // Until the groups are loaded, the tab finds no group and the list is empty.
  const shown = isSearch
    ? findEmoji(groups, query)
    : tab === RECENT
      ? recents
      : (groups.find(({ key }) => key === tab)?.emojis.map(([emoji]) => emoji) ?? []);

  // The rows keep the first function that they get, so that a tap doesn't render them again.
  const latestOnPick = useRef(onPick);
  // Runs after each render with a new `onPick`, so that the lasting `pick` function below calls
  // the current one.
  useEffect(() => {
    latestOnPick.current = onPick;
  }, [onPick]);
  // The outer function is the initializer of the state and runs once, so `pick` stays the same
  // while the picker is mounted.
  const [pick] = useState(() => (emoji: string) => {
    latestOnPick.current(emoji);
    rememberEmoji(emoji);
  });

  // While this is true and nothing has failed, the empty list shows no text, as "nothing found"
  // would be premature.
  const isLoading = groups.length === 0;
  const nothing = query === '' ? t('stickers.recentEmojiEmpty') : t('stickers.noEmoji');
  // The key of the list changes with the tab, so each tab starts with a new list at the top.
  // During a search it stays the same, so typing doesn't mount the list again.
  return (
    <View style={styles.picker}>
      {draft !== undefined && <DraftRow text={draft} onBackspace={onBackspace} />}
      <SearchField value={query} onChangeText={setQuery} placeholder={t('stickers.searchEmoji')} />
      {query === '' && (
        <PickerTabs
          selected={tab}
          onSelect={setTab}
          tabs={[
            {
              id: RECENT,
              label: t('stickers.recent'),
              content: <Icon name="clock" size={20} color={c.muted} />,
            },
            ...groups.map(({ key, icon }) => ({
              id: key,
              label: t(`stickers.group_${key}`, { defaultValue: key }),
              content: (
                <Text allowFontScaling={false} style={styles.groupIcon}>
                  {icon}
                </Text>
              ),
            })),
          ]}
        />
      )}
      <View style={styles.grid} {...gridKeys()}>
        <LegendList
          recycleItems={false}
          key={isSearch ? 'search' : tab}
          data={rowsOf(shown)}
          keyExtractor={(row) => row.join()}
          renderItem={({ item }) => <EmojiRow emojis={item} onPick={pick} />}
          estimatedItemSize={46}
          {...TAPS_PAST_KEYBOARD}
          showsVerticalScrollIndicator={false}
          {...cellKeys}
          ListEmptyComponent={
            isLoading && !failure ? null : (
              <View>
                <Text style={styles.nothing}>{failure ?? nothing}</Text>
              </View>
            )
          }
          style={styles.list}
        />
      </View>
    </View>
  );
}

/**
 * The last row may be shorter: with 8 per row, 20 emoji start rows at 0, 8 and 16, and the last
 * one has 4. No emoji give no rows, which makes the list show its empty text.
 */
function rowsOf(emojis: string[]): string[][] {
  const starts = Array.from(
    { length: Math.ceil(emojis.length / EMOJI_PER_ROW) },
    (_, row) => row * EMOJI_PER_ROW,
  );
  return starts.map((start) => emojis.slice(start, start + EMOJI_PER_ROW));
}

const useStyles = makeStyles((_c, type) => ({
  picker: { flex: 1, gap: 8 },
  groupIcon: { fontSize: 19, lineHeight: 26 },
  grid: { flex: 1 },
  list: { flex: 1, outlineStyle: 'solid', outlineWidth: 0 },
  nothing: { ...type.bodyMuted, padding: 24, textAlign: 'center' },
}));
