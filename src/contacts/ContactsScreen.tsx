/*
 * Shows one list that serves two purposes: the known people, or the results once the query counts
 * as a search. The query lives here, goes to usePeopleSearch, and comes back as the state that
 * picks the data, the header texts and the text for an empty list. Narrow screens get rows with a
 * heading for each initial, and wide ones get three columns of cards. Both kinds of item receive
 * the same props, so starting a chat or call works alike in them.
 */
import { LegendList } from '@legendapp/list/react-native';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAuthStore } from '@/core/auth/authStore';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { DEMO_CONTACTS } from '@/messages/list/demoContent';
import { makeStyles } from '@/theme/ThemeProvider';
import { EmptyState } from '@/ui/EmptyState';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { Screen } from '@/ui/Screen';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { useLayout } from '@/ui/useLayout';
import { ContactsHeader } from './ContactsHeader';
import { PersonCard } from './PersonCard';
import { PersonRow } from './PersonRow';
import { groupedByInitial, initialOf } from './people';
import { useKnownPeople } from './useKnownPeople';
import { usePeopleSearch } from './usePeopleSearch';
import { useStartChat } from './useStartChat';

/** Lists the people with whom there are chats, and searches for everybody else. */
export function ContactsScreen() {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const { isWide } = useLayout();
  const isEntering = useIsEntering();
  const isDemo = useAuthStore((state) => state.isDemo);
  const chatPartners = useKnownPeople();
  const isLoading = useChatsStore((state) => state.isLoading);
  const [query, setQuery] = useState('');
  // The hook gets isDemo too, because the demo has its own contacts.
  const search = usePeopleSearch(query, isDemo);
  const { startChat, startCall, startingWith } = useStartChat();

  const known = isDemo ? DEMO_CONTACTS : chatPartners;
  // While this is true the list shows nothing in place of people, so it doesn't claim that there
  // is nobody before the answer is known.
  const isWaiting = search.isSearch ? search.searching : isLoading;
  // Search results stay in the order in which they came, and cards in columns have no room for
  // headings.
  const hasSections = !search.isSearch && !isWide;
  const people = search.isSearch ? search.people : hasSections ? groupedByInitial(known) : known;

  const renderItem = ({ item, index }: { item: UserSummary; index: number }) => {
    // Made once for both layouts, so a new field in PersonProps has to be filled in here only.
    const person = {
      user: item,
      index,
      enters: isEntering,
      busy: item.id === startingWith,
      onMessage: () => startChat(item),
      onCall: () => startCall(item, 'voice'),
    };
    if (isWide) return <PersonCard {...person} />;
    // Undefined for the first item, which therefore gets a heading in a list with sections.
    const before = people[index - 1];
    // Compares with the item before, so people with the same initial must be next to each other.
    // For the initials A, A, B the headings stand above items 0 and 2; for A, B, A the letter A
    // would appear twice.
    const beginsSection = hasSections && (!before || initialOf(before) !== initialOf(item));
    return (
      <View>
        {beginsSection && (
          <Text role="heading" style={styles.initial}>
            {initialOf(item)}
          </Text>
        )}
        <PersonRow {...person} />
      </View>
    );
  };

  // A change between one and three columns gives the list a new key and so mounts it afresh. The
  // function renderItem is new on each render, and as extraData it makes the visible items follow
  // state outside the data, such as startingWith.
  return (
    <Screen style={{ paddingTop: top }}>
      <LegendList
        recycleItems={false}
        key={isWide ? 'cards' : 'rows'}
        numColumns={isWide ? 3 : 1}
        data={people}
        keyExtractor={({ id }) => id}
        renderItem={renderItem}
        extraData={renderItem}
        {...TAPS_PAST_KEYBOARD}
        showsVerticalScrollIndicator={false}
        ListHeaderComponent={
          <ContactsHeader
            query={query}
            onChangeQuery={setQuery}
            isSearch={search.isSearch}
            searching={search.searching}
            count={people.length}
          />
        }
        ListEmptyComponent={isWaiting ? null : <Nobody {...search} />}
        contentContainerStyle={[styles.content, isWide && styles.wideContent]}
        style={styles.list}
      />
    </Screen>
  );
}

/**
 * Receives the whole search state. A failure replaces only the body text, and only during a
 * search; otherwise the text is about having no contacts yet.
 */
function Nobody({ isSearch, failure }: { isSearch: boolean; failure?: string }) {
  const t = useT();
  return isSearch ? (
    <EmptyState
      icon="search"
      title={t('contacts.noResults')}
      body={failure ?? t('contacts.noResultsBody')}
    />
  ) : (
    <EmptyState icon="users" title={t('contacts.emptyTitle')} body={t('contacts.emptyBody')} />
  );
}

const useStyles = makeStyles((c, type) => ({
  list: { flex: 1 },
  content: { paddingBottom: 24 },
  wideContent: {
    width: '100%',
    maxWidth: 940,
    marginLeft: 'auto',
    marginRight: 'auto',
    paddingHorizontal: 20,
    paddingBottom: 20,
  },
  initial: {
    ...type.label,
    paddingHorizontal: 20,
    paddingTop: 14,
    paddingBottom: 4,
    color: c.accentText,
  },
}));
