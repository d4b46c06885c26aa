import { LegendList } from '@legendapp/list/react-native';
import type { ReactElement } from 'react';
import { Text, View } from 'react-native';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { EmptyState } from '@/ui/EmptyState';
import { Icon } from '@/ui/icons/Icon';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Pop } from '@/ui/motion/Pop';
import { Rise } from '@/ui/motion/Rise';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { Pressy } from '@/ui/Pressy';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { ButtonSpinner } from '../ButtonSpinner';
import { atName } from '../facts';

interface PeopleListProps {
  people: UserSummary[];
  picked: UserSummary[];
  onToggle: (person: UserSummary) => void;
  search: { isSearch: boolean; searching: boolean };
  /** Scrolls with the people. */
  header: ReactElement;
}

/** People among whom any number can be picked. */
export function PeopleList({ people, picked, onToggle, search, header }: PeopleListProps) {
  const { scroll } = useGroupStyles();
  const isEntering = useIsEntering();

  const renderItem = ({ item, index }: { item: UserSummary; index: number }) => (
    <Rise index={Math.min(index, 10)} enters={isEntering}>
      <PersonRow
        person={item}
        isPicked={picked.some(({ id }) => id === item.id)}
        onPress={() => onToggle(item)}
      />
    </Rise>
  );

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
      ListEmptyComponent={
        search.searching ? <ButtonSpinner /> : <Nobody isSearch={search.isSearch} />
      }
      contentContainerStyle={scroll}
      style={{ flex: 1 }}
    />
  );
}

interface PersonRowProps {
  person: UserSummary;
  isPicked: boolean;
  onPress: () => void;
}

function PersonRow({ person: { displayName, username }, isPicked, onPress }: PersonRowProps) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <Pressy
      role="checkbox"
      aria-checked={isPicked}
      aria-label={displayName}
      onPress={onPress}
      scaleTo={0.985}
      hoverStyle={styles.tinted}
      style={[styles.row, isPicked && styles.tinted]}
    >
      <Avatar name={displayName} size={44} />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.name}>
          {displayName}
        </Text>
        <Text numberOfLines={1} style={styles.username}>
          {atName(username)}
        </Text>
      </View>
      <View style={[styles.box, isPicked && styles.checkedBox]}>
        {isPicked && (
          <Pop>
            <Icon name="check" size={16} strokeWidth={2.5} color={c.onAccent} />
          </Pop>
        )}
      </View>
    </Pressy>
  );
}

function Nobody({ isSearch }: { isSearch: boolean }) {
  const t = useT();
  return (
    <EmptyState
      icon="search"
      title={t(isSearch ? 'newGroup.empty' : 'newGroup.addPeople')}
      body={t(isSearch ? 'newGroup.emptyBody' : 'newGroup.noContacts')}
    />
  );
}

const useStyles = makeStyles((c, type) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 13,
    marginHorizontal: 8,
    marginVertical: 1,
    paddingHorizontal: 12,
    paddingVertical: 9,
    borderRadius: 16,
    outlineOffset: -2,
  },
  tinted: { backgroundColor: c.tint },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: type.name,
  username: type.caption,
  box: {
    width: 26,
    height: 26,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 9,
    borderWidth: 1.5,
    borderColor: c.line3,
  },
  checkedBox: { borderColor: c.accent, backgroundColor: c.accent },
}));
