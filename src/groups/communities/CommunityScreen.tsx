/*
 * Shows one community with its announcements and groups, plus rows for admins that create, add and
 * remove groups. CommunityScreen loads the community into the store each time the screen gains
 * focus and watches it while focused; Community draws what the store holds. Until both the
 * community and its groups are there, a placeholder takes their place. One run and its isBusy
 * serve the options, the linking, the unlinking and the members sheet, so the spinner in the
 * header stands for all of them.
 */
import { useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useCallback, useState } from 'react';
import { Text } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { ActionSheet } from '@/ui/ActionSheet';
import { confirmAction } from '@/ui/dialogs';
import { IconButton } from '@/ui/IconButton';
import { Banner } from '@/ui/list/Banner';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { ListScreen } from '@/ui/list/ListScreen';
import { Row } from '@/ui/list/Row';
import { SectionHeader } from '@/ui/list/SectionHeader';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Pop } from '@/ui/motion/Pop';
import { Rise } from '@/ui/motion/Rise';
import { Pill } from '@/ui/Pill';
import { useAction } from '@/ui/useAction';
import { ButtonSpinner } from '../ButtonSpinner';
import { isAdminRole } from '../groupRules';
import { Hero } from '../Hero';
import { openChat } from '../openChat';
import { PlaceholderScreen } from '../PlaceholderScreen';
import { CommunityGroupRow } from './CommunityGroupRow';
import { useCommunitiesStore } from './communitiesStore';
import type { CommunityGroup, CommunitySummary } from './communityModel';
import { communityOptions, leaveCommunityScreen } from './communityOptions';
import { LinkGroupSheet } from './LinkGroupSheet';
import { MembersSheet } from './MembersSheet';
import { NewGroupSheet } from './NewGroupSheet';
import { watchCommunity } from './watchCommunity';

export function CommunityScreen() {
  const t = useT();
  const { id } = useLocalSearchParams<'/communities/[id]'>();
  const isDemo = useAuthStore((state) => state.isDemo);
  const community = useCommunitiesStore(({ details }) => details[id]);
  const groups = useCommunitiesStore((state) => state.groups[id]);
  const [error, setError] = useState<string>();

  // Runs on every return to the screen, so changes made elsewhere are picked up. The callback has
  // to be memoized, because a new function on each render would start the effect, and with it the
  // load, again.
  useFocusEffect(
    useCallback(() => {
      if (isDemo) return;
      // Clears the failure of an earlier visit, so that the placeholder doesn't show it while the
      // new attempt is running.
      setError(undefined);
      useCommunitiesStore
        .getState()
        .open(id)
        .catch((failure) => setError(friendlyError(failure)));
    }, [id, isDemo]),
  );
  // Undefined until the community is loaded, so watching starts on the render after that. The
  // effect depends on this id and not on the community object, so a reload that replaces the
  // object with the same id doesn't restart the watch. What watchCommunity returns is the cleanup,
  // which runs when the screen loses focus or an id changes.
  const announcementsId = community?.announcementsConversationId;
  useFocusEffect(
    useCallback(
      () => (announcementsId ? watchCommunity(id, announcementsId) : undefined),
      [id, announcementsId],
    ),
  );

  // Checked before the error, so a failed reload leaves a community that is already loaded on the
  // screen.
  if (community && groups) return <Community community={community} chats={groups} />;
  // Null means that the community can't be shown, while undefined means that nothing is known yet.
  // With undefined and no error, the reason stays undefined too, which is the state during the
  // first load.
  const reason = isDemo
    ? t('communities.demo')
    : community === null
      ? t('communities.unavailable')
      : error;
  return (
    <PlaceholderScreen
      title={t('communities.community')}
      reason={reason}
      onBack={leaveCommunityScreen}
    />
  );
}

/**
 * A component of its own, so that its hooks can count on a loaded community. If the community
 * becomes null in the store, this unmounts and an open sheet goes with it.
 */
function Community({ community, chats }: { community: CommunitySummary; chats: CommunityGroup[] }) {
  const t = useT();
  const styles = useGroupStyles();
  const { isBusy, run } = useAction();
  const unlinkGroup = useCommunitiesStore((state) => state.unlinkGroup);
  // One value for all sheets, so two can't be open together: choosing the members in the options
  // replaces 'options' with 'members'. The other three sheets are mounted just while open and so
  // start afresh each time.
  const [sheet, setSheet] = useState<'options' | 'link' | 'newGroup' | 'members' | null>(null);
  const closeSheet = () => setSheet(null);

  const { id, name, description, avatarData, memberCount } = community;
  const isAdmin = isAdminRole(community.myRole);
  // The announcements chat is one of the chats but gets its own section. With five chats including
  // it, the screen counts four groups, and it is not among the rows that remove a group. Without
  // one, groups holds all the chats.
  const announcements = chats.find(({ isAnnouncements }) => isAnnouncements);
  const groups = chats.filter((chat) => chat !== announcements);

  // Nothing is sent until the person confirms. The action then goes through the shared run, which
  // receives the text key for a failure.
  const askToUnlink = ({ conversationId }: CommunityGroup) =>
    confirmAction({
      title: t('communities.removeGroupTitle'),
      message: t('communities.removeGroupBody'),
      confirmLabel: t('groups.removeConfirm'),
      destructive: true,
      onConfirm: () => run('communities.removeGroupFailed', () => unlinkGroup(id, conversationId)),
    });

  return (
    <ListScreen
      title={name}
      subtitle={t('communities.subtitleCount', { count: memberCount })}
      onBack={leaveCommunityScreen}
      right={
        isBusy ? (
          <ButtonSpinner />
        ) : (
          <IconButton
            icon="more"
            label={t('communities.options')}
            onPress={() => setSheet('options')}
          />
        )
      }
    >
      <Hero
        avatar={
          <Pop>
            <EntityAvatar name={name} dataUri={avatarData} size={92} icon="grid" />
          </Pop>
        }
        name={name}
        description={description}
      >
        <Pill icon="users" label={t('communities.members', { count: memberCount })} />
        <Pill icon="grid" label={t('communities.groups', { count: groups.length })} />
      </Hero>
      <Banner icon="lock" text={t('communities.privacyNote')} />
      {announcements && (
        <>
          <SectionHeader title={t('communities.announcements')} />
          <Row
            icon="megaphone"
            label={announcements.name}
            sublabel={t('communities.adminsPost')}
            onPress={() => openChat(announcements.conversationId)}
          />
        </>
      )}

      <SectionHeader title={t('communities.groupsCount', { count: groups.length })} />
      {isAdmin && (
        <>
          <Row
            icon="plus"
            label={t('communities.createGroup')}
            onPress={() => setSheet('newGroup')}
          />
          <Row
            icon="link"
            label={t('communities.addExisting')}
            sublabel={t('communities.addExistingHint')}
            onPress={() => setSheet('link')}
          />
        </>
      )}
      {groups.map((group, index) => (
        <Rise key={group.conversationId} index={Math.min(index, 8)}>
          <CommunityGroupRow communityId={id} group={group} />
        </Rise>
      ))}
      {groups.length === 0 && (
        <Text style={[styles.muted, { padding: 16 }]}>{t('communities.noGroups')}</Text>
      )}

      {isAdmin && groups.length > 0 && (
        <>
          <SectionHeader title={t('communities.manage')} />
          {groups.map((group) => (
            <Row
              key={group.conversationId}
              icon="close"
              label={t('communities.removeGroup', { name: group.name })}
              danger
              onPress={() => askToUnlink(group)}
            />
          ))}
        </>
      )}

      <ActionSheet
        visible={sheet === 'options'}
        title={name}
        options={communityOptions(t, community, run, () => setSheet('members'))}
        onClose={closeSheet}
      />
      {sheet === 'link' && (
        <LinkGroupSheet communityId={id} linked={chats} run={run} onClose={closeSheet} />
      )}
      {sheet === 'newGroup' && <NewGroupSheet communityId={id} onClose={closeSheet} />}
      {sheet === 'members' && <MembersSheet community={community} run={run} onClose={closeSheet} />}
    </ListScreen>
  );
}
