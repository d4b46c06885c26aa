/*
 * Shows the person's communities as a scrolling list of cards, or in the demo a notice in place of
 * the list. The list lives in the store: CommunityList hands the store's loadMine to usePulledList
 * and gets back a failure text and the props that it spreads onto the list. A card passes just the
 * community's id to the next route, which looks the community up again.
 */
import { LegendList } from '@legendapp/list/react-native';
import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { EmptyState } from '@/ui/EmptyState';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { Banner } from '@/ui/list/Banner';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Rise } from '@/ui/motion/Rise';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { Page } from '@/ui/Page';
import { Pill } from '@/ui/Pill';
import { Pressy } from '@/ui/Pressy';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { ButtonSpinner } from '../ButtonSpinner';
import { RolePill } from '../RolePill';
import { usePulledList } from '../usePulledList';
import { useCommunitiesStore } from './communitiesStore';
import type { CommunitySummary } from './communityModel';

/**
 * Shared by the header button and the button of the empty list. Neither is drawn in the demo.
 */
const startOne = () => router.navigate('/communities/new');

/**
 * In the demo CommunityList is not mounted, so its hooks don't run and loadMine is not handed to
 * usePulledList.
 */
export function CommunitiesScreen() {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  return (
    <Page>
      <ScreenHeader
        title={t('communities.title')}
        onBack={() => goBackOr('/channels')}
        right={
          !isDemo && (
            <IconButton
              icon="plus"
              variant="brass"
              label={t('communities.new')}
              onPress={startOne}
            />
          )
        }
      />
      {isDemo ? (
        <EmptyState icon="grid" title={t('communities.title')} body={t('communities.demo')} />
      ) : (
        <CommunityList />
      )}
    </Page>
  );
}

function CommunityList() {
  const t = useT();
  const { scroll } = useGroupStyles();
  const styles = useStyles();
  const isEntering = useIsEntering();
  // A missing list and an empty one differ below: without a list the spinner shows, while an empty
  // array counts as loaded and shows the empty state.
  const list = useCommunitiesStore((state) => state.list);
  const { failure, pulling } = usePulledList(useCommunitiesStore((state) => state.loadMine));

  // The index stops at 10, so the card at index 25 passes 10 to Rise, and a long list doesn't hand
  // it ever larger values.
  const renderItem = ({ item, index }: { item: CommunitySummary; index: number }) => (
    <Rise index={Math.min(index, 10)} enters={isEntering}>
      <CommunityCard community={item} />
    </Rise>
  );
  // Used once list is an array without entries. After a failure it gives the reason and leaves out
  // the button, since an empty list then doesn't prove that the person has no communities.
  const nothing = failure ? (
    <EmptyState icon="grid" title={t('communities.title')} body={failure} />
  ) : (
    <EmptyState
      icon="grid"
      title={t('communities.emptyTitle')}
      body={t('communities.emptyBody')}
      action={<Button label={t('communities.new')} icon="plus" size="md" onPress={startOne} />}
    />
  );

  // renderItem reads isEntering, which is not part of data, so the function is also passed as
  // extraData to make the rows redraw when that value changes. Without recycling, a row's
  // component isn't reused for another community, and no state carries over between cards.
  return (
    <LegendList
      recycleItems={false}
      data={list ?? []}
      keyExtractor={({ id }) => id}
      renderItem={renderItem}
      extraData={renderItem}
      estimatedItemSize={98}
      {...pulling}
      showsVerticalScrollIndicator={false}
      ListHeaderComponent={<Banner icon="lock" text={t('communities.notice')} />}
      ListHeaderComponentStyle={styles.header}
      ListEmptyComponent={list ? nothing : <ButtonSpinner />}
      contentContainerStyle={scroll}
      style={styles.list}
    />
  );
}

function CommunityCard({ community }: { community: CommunitySummary }) {
  const t = useT();
  const { c } = useTheme();
  const { card } = useGroupStyles();
  const styles = useStyles();
  const { id, name, avatarData, groupCount, memberCount, myRole } = community;
  return (
    <Pressy
      aria-label={name}
      onPress={() => router.navigate({ pathname: '/communities/[id]', params: { id } })}
      scaleTo={0.985}
      hoverStyle={styles.hovered}
      style={[card, styles.card]}
    >
      <EntityAvatar name={name} dataUri={avatarData} size={56} icon="grid" />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <View style={styles.pills}>
          <Pill label={t('communities.groups', { count: groupCount })} />
          <Pill label={t('communities.members', { count: memberCount })} />
          <RolePill role={myRole} />
        </View>
      </View>
      <Icon name="forwardChevron" size={17} color={c.faint} />
    </Pressy>
  );
}

/**
 * In texts, minWidth 0 lets the column shrink below the width of a long name, so the name is cut
 * to its one line and the chevron keeps its place.
 */
const useStyles = makeStyles((c, type) => ({
  list: { flex: 1 },
  header: { paddingVertical: 8 },
  card: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  hovered: { backgroundColor: c.raised },
  texts: { flex: 1, minWidth: 0, gap: 6 },
  name: type.name,
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
}));
