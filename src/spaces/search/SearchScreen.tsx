/*
 * Searches the messages of one space and lists what is found. The space comes from the route and
 * the query from the text field; `useSearch` receives both on each render and returns results, an
 * error and whether it is busy. If there are no results, a single placeholder explains why.
 * Pressing a result opens its channel in place of the search.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { Page } from '@/ui/Page';
import { ScrollArea } from '@/ui/ScrollArea';
import { Spinner } from '@/ui/Spinner';
import { failureText } from '../backend/refusals';
import { MessageContent } from '../channel/content/MessageContent';
import { useFormatTime } from '../channel/formatTime';
import { Field } from '../kit/Field';
import { Hoverable } from '../kit/Hoverable';
import { IconBtn } from '../kit/IconBtn';
import { spacesStyles, useS } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { MemberAvatar } from '../members/MemberAvatar';
import type { SpaceMessage } from '../model/message';
import { useChannel, useSpace } from '../state/selectors';
import { useSearch } from './useSearch';

export function SearchScreen() {
  const t = useT();
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const { spaceId } = useLocalSearchParams<{ spaceId: string }>();
  // May be undefined. The placeholder then gets an empty name, and the note for private spaces
  // stays away, as it needs the mode.
  const space = useSpace(spaceId);
  const [query, setQuery] = useState('');
  // Gets the query as typed, including spaces at the ends. This component trims it only to decide
  // on the placeholder.
  const { results, error, isSearching } = useSearch(spaceId, query);

  // Called only when the list is empty, so results that are already there stay visible during a
  // new search and take precedence over an error. The order of the checks matters: blank query,
  // then busy, then the outcome.
  function nothing() {
    // A query of spaces alone counts as blank and shows the hint, even if a search is still marked
    // as running.
    if (!query.trim())
      return <Text style={styles.hint}>{tx('Search messages, or filter with from:username')}</Text>;
    // Has to precede the last line, or 'No results.' would appear before the search has finished.
    if (isSearching) return <Spinner color={S.accentLight} style={styles.waiting} />;
    return <Text style={styles.hint}>{error ? failureText(error) : tx('No results.')}</Text>;
  }

  return (
    <Page>
      <View style={[styles.column, styles.top]}>
        <IconBtn
          name="arrow-back"
          color={S.text}
          label={t('common.back')}
          onPress={() => goBackOr('/(tabs)/spaces')}
        />
        <Field
          aria-label={t('spaces.header.searchMessages')}
          placeholder={tx('Search {{name}}  ·  try from:meera', { name: space?.name ?? '' })}
          autoFocus
          autoCapitalize="none"
          returnKeyType="search"
          value={query}
          onChangeText={setQuery}
          style={styles.fill}
        />
      </View>
      {space?.mode === 'private' && (
        <Text style={[styles.column, styles.note]}>
          {tx('🔒 Private Space: search runs on this device only.')}
        </Text>
      )}
      <ScrollArea contentContainerStyle={[styles.column, styles.results]}>
        {results.map((message) => (
          <Result key={message.id} message={message} />
        ))}
        {results.length === 0 && nothing()}
      </ScrollArea>
    </Page>
  );
}

/**
 * One found message with its channel, author and time. It takes the ids from the message itself,
 * not from the route. Pressing it replaces the search in the history, so going back from the
 * channel doesn't return to the results.
 */
function Result({ message }: { message: SpaceMessage }) {
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const formatTime = useFormatTime();
  const { spaceId, channelId, authorId, createdAt, content } = message;
  // The channel may be unknown, in which case the translated word 'channel' stands in for its
  // name.
  const channel = useChannel(spaceId, channelId);
  // The default applies when the member has no colour, that is, when it is undefined. A null would
  // pass through unchanged.
  const { name, color = S.text } = useMemberDisplay(spaceId, authorId);

  return (
    <Hoverable
      role="article"
      aria-label={tx('Open message')}
      onPress={() => router.replace(`/space/${spaceId}/${channelId}`)}
      hoverStyle={styles.hovered}
      style={styles.card}
    >
      <Text numberOfLines={1} style={styles.channel}>
        # {channel?.name ?? tx('channel')}
      </Text>
      <View style={styles.message}>
        <MemberAvatar spaceId={spaceId} userId={authorId} size={32} />
        <View style={styles.fill}>
          <Text style={[styles.author, { color }]}>
            {`${name}  `}
            <Text style={styles.time}>{formatTime(createdAt, true)}</Text>
          </Text>
          <MessageContent content={content} spaceId={spaceId} />
        </View>
      </View>
    </Hoverable>
  );
}

/**
 * `column` is shared by the search bar, the note and the results, which keeps their edges aligned:
 * in a window of 1000 they are 820 wide with 90 free on both sides. The hint and the spinner have
 * the same top margin of 40, so they start at the same height when one replaces the other.
 */
const useStyles = spacesStyles((S) => ({
  fill: { flex: 1 },
  column: { width: '100%', maxWidth: 820, paddingHorizontal: 12, alignSelf: 'center' },
  top: { paddingVertical: 10, flexDirection: 'row', alignItems: 'center', gap: 8 },
  note: { paddingBottom: 10, color: S.success, fontSize: 12.5 },
  results: { paddingBottom: 12, gap: 8 },
  hint: { marginTop: 40, color: S.text3, fontSize: 14, textAlign: 'center' },
  waiting: { marginTop: 40 },
  card: {
    padding: 12,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    gap: 8,
  },
  hovered: { borderColor: S.borderLight, backgroundColor: S.card },
  channel: { color: S.text3, fontSize: 12.5, fontWeight: '600' },
  message: { flexDirection: 'row', gap: 10 },
  author: { fontSize: 14.5, fontWeight: '600' },
  time: { color: S.text3, fontSize: 12 },
}));
