/*
 * Draws people as a scrolling list in which each row can be checked and unchecked. The component
 * keeps no selection of its own: `picked` decides which rows are checked, and a press only hands
 * the person to `onToggle`, so a row changes once the parent passes a new `picked`. When `people`
 * is empty, `search` decides between a spinner and a text.
 */
import { LegendList } from '@legendapp/list/react-native';
import type { ReactElement } from 'react';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { Avatar } from '@/ui/Avatar';
import { EmptyState } from '@/ui/EmptyState';
import { NameRow } from '@/ui/list/NameRow';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Rise } from '@/ui/motion/Rise';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { ButtonSpinner } from '../ButtonSpinner';
import { atName } from '../facts';

interface PeopleListProps {
  people: UserSummary[];
  picked: UserSummary[];
  onToggle: (person: UserSummary) => void;
  search: { isSearch: boolean; searching: boolean; failure?: string };
  /** Shown above the people, and scrolls with them. */
  header: ReactElement;
}

/** A list of people, of whom any number can be picked. */
export function PeopleList({ people, picked, onToggle, search, header }: PeopleListProps) {
  const { scroll } = useGroupStyles();
  const isEntering = useIsEntering();

  // People are compared by `id`, so a person from a new search result stays checked although
  // `picked` holds another object for them.
  const renderItem = ({ item, index }: { item: UserSummary; index: number }) => (
    <Rise index={index} enters={isEntering}>
      <NameRow
        picture={<Avatar name={item.displayName} size={44} />}
        name={item.displayName}
        detail={atName(item.username)}
        checked={picked.some(({ id }) => id === item.id)}
        onPress={() => onToggle(item)}
      />
    </Rise>
  );

  // Picking somebody changes `picked` but not `data`, so `renderItem` is also passed as
  // `extraData` to make the visible rows render again. Without recycling, a row's state, such as
  // that of its entrance, isn't carried over to another person.
  return (
    <LegendList
      recycleItems={false}
      data={people}
      keyExtractor={({ id }) => id}
      renderItem={renderItem}
      extraData={renderItem}
      estimatedItemSize={64}
      {...TAPS_PAST_KEYBOARD}
      showsVerticalScrollIndicator={false}
      ListHeaderComponent={header}
      ListEmptyComponent={search.searching ? <ButtonSpinner /> : <Nobody {...search} />}
      contentContainerStyle={scroll}
      style={{ flex: 1 }}
    />
  );
}

/**
 * A failure replaces only the body, so the title still tells whether a search was made.
 */
function Nobody({ isSearch, failure }: PeopleListProps['search']) {
  const t = useT();
  return (
    <EmptyState
      icon="search"
      title={t(isSearch ? 'newGroup.empty' : 'newGroup.addPeople')}
      body={failure ?? t(isSearch ? 'newGroup.emptyBody' : 'newGroup.noContacts')}
    />
  );
}
