/*
 * Shows a group's details, settings, invite links and members, and offers the actions that the
 * person's role allows. The outer component loads the group into the group store and reloads it on
 * live changes, and the inner one draws what the store holds. One action runner is shared by the
 * sections, the member menu and the ways out, so its busy state appears in the header whichever of
 * them started the action. The role is worked out once and handed to the rules that decide which
 * sections appear.
 */
import { LegendList } from '@legendapp/list/react-native';
import { router, useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useCallback, useState } from 'react';
import { View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { coalesced } from '@/core/coalesced';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { ActionSheet } from '@/ui/ActionSheet';
import { Avatar } from '@/ui/Avatar';
import { goBackOr } from '@/ui/goBackOr';
import { Banner } from '@/ui/list/Banner';
import { Row } from '@/ui/list/Row';
import { SectionHeader } from '@/ui/list/SectionHeader';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { useAction } from '@/ui/useAction';
import { ButtonSpinner } from '../ButtonSpinner';
import { atName } from '../facts';
import type { GroupDetails, GroupMember } from '../groupRepository';
import {
  canChangeSettings,
  canEditInfo,
  canManageInvites,
  canManageMembers,
  sortMembers,
} from '../groupRules';
import { roleIn, useGroup, useGroupStore } from '../groupStore';
import { onGroupChange } from '../groupTopic';
import { PlaceholderScreen } from '../PlaceholderScreen';
import { RolePill } from '../RolePill';
import { GroupIntro } from './GroupIntro';
import { GroupSwitches } from './GroupSwitches';
import { InviteLinks } from './InviteLinks';
import { JoinRequests } from './JoinRequests';
import { memberOptions } from './memberOptions';
import { WaysOut } from './WaysOut';

const goBack = () => goBackOr('/(tabs)/chats');

export function GroupInfoScreen() {
  const t = useT();
  const { id } = useLocalSearchParams<'/group/[id]'>();
  const isDemo = useAuthStore((state) => state.isDemo);
  const { details, error } = useGroup(id);
  // The effect below depends on this boolean, not on the details. With the details as a
  // dependency, a load that replaces them would leave and rejoin the topic, and since joining
  // calls the listener, that would start the next load.
  const isMember = !!details;

  // Runs at each focus, not only when the screen is first shown, so changes made on a screen
  // opened from here, such as adding members, are there on return. Demo accounts load nothing and
  // get the demo text below.
  useFocusEffect(
    useCallback(() => {
      if (!isDemo) void useGroupStore.getState().load(id);
    }, [id, isDemo]),
  );
  // Listens only while the screen has focus and the group is loaded. The returned function is the
  // effect's cleanup, so losing focus stops the listener. When a load finds that the group is no
  // longer available, isMember turns false and listening stops as well.
  useFocusEffect(
    useCallback(() => {
      if (isMember)
        return onGroupChange(
          id,
          coalesced(() => useGroupStore.getState().load(id)),
        );
    }, [id, isMember]),
  );

  if (details) return <GroupInfo group={details} />;
  // Null details mean that the group is unavailable. Undefined details mean that there is no
  // result yet, so the reason is the load error, if there is one.
  const reason = isDemo ? t('groups.demo') : details === null ? t('groups.unavailable') : error;
  return <PlaceholderScreen title={t('groups.info')} reason={reason} onBack={goBack} />;
}

/**
 * Is rendered only with loaded details, so nothing in it has to handle a missing group.
 */
function GroupInfo({ group }: { group: GroupDetails }) {
  const t = useT();
  const tx = useTx();
  const styles = useGroupStyles();
  const { isBusy, run } = useAction();
  const userId = useAuthStore(({ user }) => user?.id) ?? '';
  // Holds the id and not the member, so the menu works with the member's current role after a
  // reload. If the member is gone from the list, the lookup finds nothing and the menu closes.
  const [chosenId, setChosenId] = useState<string | null>(null);

  const { id, settings, community } = group;
  const members = sortMembers(group.members);
  const memberCount = t('thread.members', { count: members.length });
  const chosen = members.find((member) => member.id === chosenId);
  // In a deleted group nobody can change anything.
  const role = (!settings.deletedAt && roleIn(group, userId)) || 'member';
  const nameOf = (member: GroupMember) =>
    member.id === userId ? t('common.you') : member.displayName;

  // This function is new on each render and is also passed as the list's extraData. That makes
  // visible rows draw again when something outside the member data changes, such as the language.
  const renderItem = ({ item }: { item: GroupMember }) => (
    <Row
      left={<Avatar name={item.displayName} size={42} />}
      label={nameOf(item)}
      sublabel={atName(item.username)}
      right={<RolePill role={item.role} />}
      onPress={() => setChosenId(item.id)}
    />
  );

  // The sections ask the rules with the role from above, not with the stored one. In a deleted
  // group even the owner is treated as a plain member here, so the sections for higher roles
  // disappear without a check of their own.
  const aboveMembers = (
    <View>
      <GroupIntro group={group} mayEdit={canEditInfo(role, settings)} isBusy={isBusy} run={run}>
        {!!settings.deletedAt && (
          <Banner icon="trash" tone="warning" text={tx('This group has been deleted.')} />
        )}
        <Banner icon="lock" text={t('groups.metadataNote')} />
      </GroupIntro>
      {community && (
        <Row
          icon="grid"
          label={t(
            community.isAnnouncements ? 'groups.communityAnnouncements' : 'groups.partOfCommunity',
          )}
          sublabel={t('groups.openCommunity')}
          onPress={() =>
            router.navigate({ pathname: '/communities/[id]', params: { id: community.id } })
          }
        />
      )}
      {canChangeSettings(role) && (
        <>
          <GroupSwitches group={group} run={run} />
          <JoinRequests groupId={id} />
        </>
      )}
      {canManageInvites(role) && <InviteLinks group={group} isBusy={isBusy} run={run} />}
      <SectionHeader title={memberCount} />
      {canManageMembers(role) && (
        <Row
          icon="userPlus"
          label={t('groups.addMembers')}
          onPress={() => router.navigate({ pathname: '/group/add/[id]', params: { id } })}
        />
      )}
    </View>
  );

  // The member menu also gets the adjusted role together with the person's own id, so its options
  // follow the same rules as the sections. Closing it only clears the chosen id.
  return (
    <Page>
      <ScreenHeader
        title={t('groups.info')}
        subtitle={memberCount}
        onBack={goBack}
        right={isBusy && <ButtonSpinner />}
      />
      <LegendList
        recycleItems={false}
        data={members}
        keyExtractor={(member) => member.id}
        renderItem={renderItem}
        extraData={renderItem}
        estimatedItemSize={62}
        // Without an estimate, the list would render a whole screen of members before it measures
        // the header.
        estimatedHeaderSize={400}
        {...TAPS_PAST_KEYBOARD}
        showsVerticalScrollIndicator={false}
        ListHeaderComponent={aboveMembers}
        ListFooterComponent={<WaysOut group={group} role={role} run={run} />}
        contentContainerStyle={styles.scroll}
        style={{ flex: 1 }}
      />
      <ActionSheet
        visible={!!chosen}
        title={chosen && nameOf(chosen)}
        options={chosen ? memberOptions(t, group, { id: userId, role }, chosen, run) : []}
        onClose={() => setChosenId(null)}
      />
    </Page>
  );
}
