/*
 * Shows the members of a space as a searchable list sorted by name, each with the join date and
 * some of their roles. Members, roles and users come from the shared store, and each render works
 * out names, order and matches from them and the search text. Pressing a row stores that member's
 * id, which opens the member sheet over the list.
 */
import dayjs from 'dayjs';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { textMatcher } from '@/core/foldText';
import { useT } from '@/i18n/translate';
import { Field } from '../kit/Field';
import { Pill } from '../kit/Pill';
import { roleInk, useS } from '../kit/tokens';
import { MemberSheet } from '../members/MemberSheet';
import { sortedByName } from '../members/memberGroups';
import { rankedRoles, roleColorHex } from '../model/permissionRules';
import type { Space, SpaceMember } from '../model/space';
import { dataOf, memberDisplay, useUnknownName } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { useAdminStyles } from './adminStyles';
import { PersonLine } from './PersonLine';
import { ListPage } from './SectionPage';

export function Members({ space: { id: spaceId } }: { space: Space }) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  // Members, roles and users are selected one by one, so that a change elsewhere in the store does
  // not redraw this list.
  const members = useSpacesStore((state) => dataOf(state, spaceId).members);
  const roles = useSpacesStore((state) => dataOf(state, spaceId).roles);
  const users = useSpacesStore((state) => state.users);
  const unknown = useUnknownName();
  const [query, setQuery] = useState('');
  // Null keeps the sheet closed. An id is stored and not the member object, which could go out of
  // date while the sheet is open.
  const [openId, setOpenId] = useState<string | null>(null);

  // Sorting, searching and the fallback for unknown people all rest on this name, so that the
  // order fits what the search finds.
  const nameOf = ({ userId }: SpaceMember) =>
    memberDisplay(userId, { members, roles }, users, unknown).name;
  const isWanted = textMatcher(query);
  // The names are passed as a second array in the same order as the members, so both must come
  // from the same unfiltered list. A member matches by display name or by username, and the
  // username may be absent if the user is not in the store.
  const found = sortedByName(members, members.map(nameOf)).filter(
    (member) => isWanted(nameOf(member)) || isWanted(users[member.userId]?.username),
  );

  function renderRow({ userId, roleIds, joinedAt }: SpaceMember) {
    // Filtering the ranked roles, instead of looking up the member's ids, gives the pills rank
    // order and drops ids whose role no longer exists. Only the first three are drawn, so a member
    // with five roles shows the first three in that order.
    const held = rankedRoles(roles).filter(({ id }) => roleIds.includes(id));
    return (
      <PersonLine
        spaceId={spaceId}
        userId={userId}
        detail={t('spaces.set.joined', { date: dayjs(joinedAt).format('MMM D, YYYY') })}
        onPress={() => setOpenId(userId)}
        right={() => (
          <View style={[styles.wrap, { maxWidth: '45%', justifyContent: 'flex-end' }]}>
            {held.slice(0, 3).map(({ id, name, color }) => (
              <Pill key={id} text={name} color={roleInk(S, roleColorHex(color)) ?? S.text2} />
            ))}
          </View>
        )}
      />
    );
  }

  return (
    <>
      <ListPage items={found} keyOf={({ userId }) => userId} renderRow={renderRow}>
        <Text
          role="heading"
          style={styles.heading}
        >{`${t('spaces.set.members')} · ${members.length}`}</Text>
        <Field placeholder={t('spaces.set.searchMembers')} value={query} onChangeText={setQuery} />
      </ListPage>
      <MemberSheet spaceId={spaceId} userId={openId} onClose={() => setOpenId(null)} />
    </>
  );
}
