/*
 * Lists the keyboard shortcuts as rows of a translated name and a key combination. The rows come
 * from a fixed table, to which the push-to-talk key is added when the preferences call for it.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { spacesStyles } from '../kit/tokens';
import { useSpacesPrefs } from '../state/spacesPrefs';
import { Group } from './controls';

/**
 * The first item of a pair completes the text name `spaces.pref.kb.…` and is the React key, so it
 * must be unique. The combinations needn't be: 'Esc' occurs twice.
 */
const SHORTCUTS = [
  ['channel', 'Alt + ↑ / ↓'],
  ['space', 'Ctrl + Alt + ↑ / ↓'],
  ['search', 'Ctrl + K'],
  ['mute', 'Ctrl + Shift + M'],
  ['deafen', 'Ctrl + Shift + D'],
  ['read', 'Esc'],
  ['settings', 'Ctrl + ,'],
  ['back', 'Ctrl + Shift + H'],
  ['newline', 'Shift + Enter'],
  ['close', 'Esc'],
] as const;

/** Only a list of shortcuts. This component doesn't handle any keys. */
export function Keybinds() {
  const t = useT();
  const styles = useStyles();
  // False outside 'ptt' mode, otherwise the label of the key. An empty label is falsy too, so it
  // adds no row.
  const pttKey = useSpacesPrefs(({ inputMode, pttKeyLabel }) => inputMode === 'ptt' && pttKeyLabel);
  const rows = pttKey ? [...SHORTCUTS, ['ptt', pttKey] as const] : SHORTCUTS;

  return (
    <Group title={t('spaces.pref.shortcuts')} note={t('spaces.pref.shortcutsNote')}>
      {rows.map(([id, keys]) => (
        <View key={id} style={styles.row}>
          <Text style={styles.title}>{t(`spaces.pref.kb.${id}`)}</Text>
          <Text style={styles.keys}>{keys}</Text>
        </View>
      ))}
    </Group>
  );
}

const useStyles = spacesStyles((S) => ({
  row: { minHeight: 44, flexDirection: 'row', alignItems: 'center', gap: 12 },
  title: { flex: 1, color: S.text, fontSize: 14.5 },
  keys: {
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: 6,
    borderWidth: 1,
    borderColor: S.borderLight,
    backgroundColor: S.bg0,
    color: S.text2,
    fontFamily: S.font.mono,
    fontSize: 12,
  },
}));
