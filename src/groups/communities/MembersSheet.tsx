import { LegendList } from '@legendapp/list/react-native';
import { useEffect } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { confirmAction } from '@/ui/dialogs';
import { IconButton } from '@/ui/IconButton';
import { Row } from '@/ui/list/Row';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { orTell } from '@/ui/orTell';
import { Sheet } from '@/ui/Sheet';
import type { RunAction } from '@/ui/useAction';
import { ButtonSpinner } from '../ButtonSpinner';
import { atName, facts } from '../facts';
import { canRemoveFromCommunity } from '../groupRules';
import { useCommunitiesStore } from './communitiesStore';
import type { CommunityMember, CommunitySummary } from './communityModel';

interface MembersSheetProps {
  community: CommunitySummary;
  run: RunAction;
  onClose: () => void;
}

const ROW_HEIGHT = 64;

/** For admins. */
export function MembersSheet({ community, run, onClose }: MembersSheetProps) {
  const t = useT();
  const { type } = useTheme();
  const { rowsInSheet } = useGroupStyles();
  const { id } = community;
  const members = useCommunitiesStore((state) => state.members[id]);
  useEffect(() => {
    void orTell('communities.membersFailed', useCommunitiesStore.getState().loadMembers(id));
  }, [id]);

  const renderItem = ({ item }: { item: CommunityMember }) => (
    <MemberRow community={community} member={item} run={run} />
  );
  return (
    <Sheet
      visible
      title={t('communities.membersTitle', { count: members?.length ?? 0 })}
      onClose={onClose}
    >
      <Text style={type.caption}>{t('communities.membersPrivate')}</Text>
      {members ? (
        <View
          style={[
            rowsInSheet,
            { flexShrink: 1, height: Math.min(440, members.length * ROW_HEIGHT) },
          ]}
        >
          <LegendList
            recycleItems={false}
            data={members}
            keyExtractor={({ userId }) => userId}
            renderItem={renderItem}
            extraData={renderItem}
            estimatedItemSize={ROW_HEIGHT}
            showsVerticalScrollIndicator={false}
            style={{ flex: 1 }}
          />
        </View>
      ) : (
        <ButtonSpinner />
      )}
      <Button label={t('common.done')} variant="secondary" onPress={onClose} />
    </Sheet>
  );
}

type MemberRowProps = Omit<MembersSheetProps, 'onClose'> & { member: CommunityMember };

function MemberRow({ community: { id, myRole }, member, run }: MemberRowProps) {
  const t = useT();
  const { c } = useTheme();
  const myId = useAuthStore(({ user }) => user?.id);
  const { userId, displayName: name, username, role } = member;

  const changeRole = () =>
    useCommunitiesStore.getState().setRole(id, userId, role === 'admin' ? 'member' : 'admin');
  const askToRemove = () =>
    confirmAction({
      title: t('groups.removeTitle'),
      message: t('communities.removeMemberBody', { name }),
      confirmLabel: t('groups.removeConfirm'),
      destructive: true,
      onConfirm: () =>
        run('groups.removeFailed', () => useCommunitiesStore.getState().removeMember(id, userId)),
    });

  return (
    <Row
      left={<Avatar name={name} size={38} />}
      label={userId === myId ? t('common.you') : name}
      sublabel={facts(
        atName(username),
        t(role === 'member' ? 'communities.member' : `thread.role_${role}`),
      )}
      right={
        canRemoveFromCommunity({ role: myRole }, member) && (
          <>
            <Button
              label={t(role === 'admin' ? 'groups.dismissAdmin' : 'groups.makeAdmin')}
              variant="secondary"
              size="sm"
              onPress={() => run('groups.roleFailed', changeRole)}
              style={{ maxWidth: '40%' }}
            />
            <IconButton
              icon="close"
              size={34}
              color={c.danger}
              label={t('groups.removePerson', { name })}
              onPress={askToRemove}
            />
          </>
        )
      }
    />
  );
}
