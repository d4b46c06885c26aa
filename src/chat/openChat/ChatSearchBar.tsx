import { type ComponentRef, useEffect, useRef } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { MIN_QUERY_LENGTH } from '@/messages/search/searchQuery';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { riseIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { Spinner } from '@/ui/Spinner';
import { Spoken } from '@/ui/Spoken';
import { TextField } from '@/ui/TextField';
import { useBackKey } from '@/ui/useBackKey';

interface ChatSearchBarProps {
  query: string;
  onChangeQuery: (query: string) => void;
  /** Index of the match that is shown, or -1 if there is none. */
  index: number;
  total: number;
  searching: boolean;
  onOlder: () => void;
  onNewer: () => void;
  onClose: () => void;
}

/** Replaces the header while the person searches in the conversation. */
export function ChatSearchBar(props: ChatSearchBarProps) {
  const { query, onChangeQuery, total, onOlder, onNewer, onClose } = props;
  const t = useT();
  const styles = useStyles();
  const input = useRef<ComponentRef<typeof TextInput>>(null);
  const hasNoMatch = total === 0 && !props.searching && query.trim().length >= MIN_QUERY_LENGTH;
  useBackKey(onClose);

  useEffect(() => {
    // Try several times, because the closing sheet from which the search was opened takes the
    // focus.
    const tries = [0, 80, 300, 650].map((delay) =>
      setTimeout(() => input.current?.isFocused() || input.current?.focus(), delay),
    );
    return () => tries.forEach(clearTimeout);
  }, []);

  return (
    <MotionView style={[styles.frame, riseIn, lasting(220)]}>
      <View style={styles.bar}>
        <IconButton icon="back" label={t('search.close')} onPress={onClose} />
        <TextField
          ref={input}
          icon="search"
          value={query}
          onChangeText={onChangeQuery}
          onSubmitEditing={onOlder}
          submitBehavior="submit"
          returnKeyType="search"
          autoCapitalize="none"
          placeholder={t('search.inChat')}
          aria-label={t('search.inChat')}
          right={<Position {...props} />}
          containerStyle={styles.field}
        />
        <IconButton
          icon="chevronUp"
          label={t('search.older')}
          disabled={total === 0}
          onPress={onOlder}
        />
        <IconButton
          icon="down"
          label={t('search.newer')}
          disabled={total === 0}
          onPress={onNewer}
        />
      </View>
      {/* Below the field, because inside it there would be no room for the search text. */}
      <Spoken>{hasNoMatch && <Text style={styles.none}>{t('search.none')}</Text>}</Spoken>
    </MotionView>
  );
}

/** The number of the match that is shown, and of all matches. */
function Position({ index, total, searching }: ChatSearchBarProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  if (searching) return <Spinner size="small" color={c.accent} />;
  if (total === 0) return null;
  return (
    <Spoken>
      <Text style={styles.position}>{t('search.position', { index: index + 1, total })}</Text>
    </Spoken>
  );
}

const useStyles = makeStyles((_c, type) => ({
  bar: { flexDirection: 'row', alignItems: 'center', gap: 4, paddingHorizontal: 8 },
  frame: { paddingVertical: 6 },
  field: { flex: 1 },
  position: type.caption,
  none: { ...type.caption, paddingTop: 4, textAlign: 'center' },
}));
