/*
 * Shows the members of a space as one scrolling list with a heading above each group. Members,
 * roles and users from the store go through memberGroups, and the groups are flattened into lines
 * that are either a group object or a user id. The list draws a heading or a member row for each
 * line, and a row looks up its own name, status and marks. Both kinds of line share one fixed
 * height, which the list is told in advance.
 */
import { LegendList } from '@legendapp/list/react-native';
import { useDeferredValue } from 'react';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { SectionLabel } from '../kit/SectionLabel';
import { spacesStyles, useS } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { dataOf, useIsTimedOut, useUnknownName, useUser } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { MemberAvatar } from './MemberAvatar';
import { type MemberGroup, memberGroups } from './memberGroups';

interface MemberListProps {
  spaceId: string;
  onPressUser: (userId: string) => void;
  style?: StyleProp<ViewStyle>;
}

/** The heading of a group, or the id of a member. */
type Line = MemberGroup | string;

/**
 * The heading style, the row style and getFixedItemSize all use this value. If one of them
 * differed, the list would place its lines wrongly.
 */
const LINE_HEIGHT = 42;
/**
 * At 42 points a line, 60 lines cover 2520 points, which is more than most windows show at once.
 */
const FIRST_LINES = 60;

export function MemberList({ spaceId, onPressUser, style }: MemberListProps) {
  const t = useT();
  const styles = useStyles();
  // Members, roles and users are selected one by one, because a selector that packed them into a
  // new object would return a different result on each call.
  const members = useSpacesStore((state) => dataOf(state, spaceId).members);
  const roles = useSpacesStore((state) => dataOf(state, spaceId).roles);
  const users = useSpacesStore((state) => state.users);
  const unknown = useUnknownName();
  const words = { online: t('spaces.ui.online'), offline: t('spaces.ui.offline'), unknown };
  // A group with two members becomes three lines: the group itself, then the two ids. The code
  // below tells them apart by type, so a string is a member and an object is a heading.
  const lines = memberGroups(members, roles, users, words).flatMap((group): Line[] => [
    group,
    ...group.userIds,
  ]);

  // Render the first screen at once, before the list has processed thousands of lines.
  const shownLines = useDeferredValue(lines, lines.slice(0, FIRST_LINES));

  // Also passed as extraData, so that lines already on screen are drawn again when something this
  // function uses has changed, such as onPressUser, although the lines are the same.
  const renderItem = ({ item }: { item: Line }) =>
    typeof item === 'string' ? (
      <MemberRow spaceId={spaceId} userId={item} onPress={onPressUser} />
    ) : (
      <View style={styles.heading}>
        <SectionLabel role="heading" numberOfLines={1}>
          {headingOf(item)}
        </SectionLabel>
      </View>
    );

  return (
    <View style={[styles.column, style]}>
      <LegendList
        data={shownLines}
        keyExtractor={(line) => (typeof line === 'string' ? line : line.key)}
        getFixedItemSize={() => LINE_HEIGHT}
        renderItem={renderItem}
        extraData={renderItem}
        showsVerticalScrollIndicator={false}
        contentContainerStyle={styles.lines}
        style={styles.fill}
      />
    </View>
  );
}

/**
 * A group titled “Online” with 12 members gives “Online · 12”.
 */
const headingOf = ({ title, userIds }: MemberGroup) => `${title} · ${userIds.length}`;

interface MemberRowProps {
  spaceId: string;
  userId: string;
  onPress: (userId: string) => void;
}

/**
 * Finds everything by the two ids, since a member's line carries nothing but the user id.
 */
function MemberRow({ spaceId, userId, onPress }: MemberRowProps) {
  const t = useT();
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  // The default applies to undefined alone, so a name without a colour of its own is written in
  // the normal text colour.
  const { name, color = S.text2 } = useMemberDisplay(spaceId, userId);
  const { status = 'offline', activity, isBot } = useUser(userId) ?? {};
  // If the space isn't in the store, this compares undefined with the user id, and nobody is
  // marked as the owner.
  const isOwner = useSpacesStore(({ spaces }) => spaces[spaceId]?.ownerId === userId);
  const isTimedOut = useIsTimedOut(spaceId, userId);
  // Being offline dims the row and also hides the activity, even if the store still holds one.
  const isOffline = status === 'offline';

  return (
    <Hoverable
      aria-label={name}
      onPress={() => onPress(userId)}
      style={[styles.row, isOffline && styles.offline]}
    >
      <MemberAvatar spaceId={spaceId} userId={userId} size={32} showsStatus showsSpeaking />
      <View style={styles.fill}>
        <View style={styles.marks}>
          <Text numberOfLines={1} style={[styles.name, { color }]}>
            {name}
          </Text>
          {isOwner && (
            <View role="img" aria-label={tx('Owner')}>
              <Ico name="ribbon" size={12} color={S.warning} />
            </View>
          )}
          {isBot && <Text style={styles.bot}>{t('spaces.msg.app')}</Text>}
          {isTimedOut && <Ico name="time" size={12} color={S.danger} />}
        </View>
        {activity && !isOffline ? (
          <Text numberOfLines={1} style={styles.activity}>
            {activity}
          </Text>
        ) : null}
      </View>
    </Hoverable>
  );
}

const useStyles = spacesStyles((S) => ({
  column: { width: 240, backgroundColor: S.bg1 },
  fill: { flex: 1 },
  lines: { paddingBottom: 12 },
  heading: {
    height: LINE_HEIGHT,
    paddingHorizontal: 16,
    paddingBottom: 4,
    justifyContent: 'flex-end',
  },
  row: {
    height: LINE_HEIGHT,
    marginHorizontal: 8,
    paddingHorizontal: 8,
    borderRadius: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  offline: { opacity: 0.4 },
  marks: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  name: { flexShrink: 1, fontSize: 14.5, fontWeight: '500' },
  bot: {
    paddingHorizontal: 4,
    borderRadius: 3,
    backgroundColor: S.accent,
    color: S.onAccent,
    fontSize: 10,
    fontWeight: '700',
  },
  activity: { color: S.text3, fontSize: 12 },
}));
