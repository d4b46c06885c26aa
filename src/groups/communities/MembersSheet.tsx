/*
 * Shows a community's members in a sheet. Opening it loads the members into the communities store
 * under the community's id, and a selector reads them back, so the rows hold no copy of their own.
 * Each row works out from the viewer's role and the member whether to offer management buttons.
 * Role changes and removals go through the caller's `run` to the store, whose reload then brings
 * the new list back to this sheet.
 */
import { useEffect } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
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
import { useLayout } from '@/ui/useLayout';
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

/** Lists the members of a community for its admins. */
export function MembersSheet({ community, run, onClose }: MembersSheetProps) {
  const t = useT();
  const { type } = useTheme();
  const { rowsInSheet } = useGroupStyles();
  const { id } = community;
  // Undefined until a load has stored a list, which shows the spinner and a count of 0. An empty
  // array is truthy, so it counts as loaded.
  const members = useCommunitiesStore((state) => state.members[id]);
  // Runs for each new id, even if the store already has a list. The earlier list then stays on
  // screen until the fresh one replaces it.
  useEffect(() => {
    void orTell('communities.membersFailed', useCommunitiesStore.getState().loadMembers(id));
  }, [id]);

  return (
    <Sheet
      visible
      title={t('communities.membersTitle', { count: members?.length ?? 0 })}
      onClose={onClose}
    >
      <Text style={type.caption}>{t('communities.membersPrivate')}</Text>
      {members ? (
        <FlatList
          data={members}
          keyExtractor={({ userId }) => userId}
          renderItem={({ item }) => <MemberRow community={community} member={item} run={run} />}
          showsVerticalScrollIndicator={false}
          style={[rowsInSheet, styles.list]}
        />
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
  const { isWide } = useLayout();
  // Undefined without a signed-in user. It then equals no member's id, so each row shows the
  // member's name instead of "you".
  const myId = useAuthStore(({ user }) => user?.id);
  const { userId, displayName: name, username, role } = member;

  // Switches between two roles: "admin" becomes "member", and any other role becomes "admin". The
  // button's label below tests the same condition, so the two must change together.
  const changeRole = () =>
    useCommunitiesStore.getState().setRole(id, userId, role === 'admin' ? 'member' : 'admin');
  // Nothing is removed until the person confirms, because the store is called only inside
  // `onConfirm`. The failure message also belongs to that later step.
  const askToRemove = () =>
    confirmAction({
      title: t('groups.removeTitle'),
      message: t('communities.removeMemberBody', { name }),
      confirmLabel: t('groups.removeConfirm'),
      destructive: true,
      onConfirm: () =>
        run('groups.removeFailed', () => useCommunitiesStore.getState().removeMember(id, userId)),
    });

  // Decides about both actions: although it is named for removal, the role button depends on it
  // too. If it is false, the row shows no buttons at all.
  const isManaged = canRemoveFromCommunity({ role: myRole }, member);
  // Built once but placed by width: beside the close button if `isWide`, otherwise in a line of
  // its own under the row. The two conditions exclude each other, so it never appears twice.
  const roleButton = (
    <Button
      label={t(role === 'admin' ? 'groups.dismissAdmin' : 'groups.makeAdmin')}
      variant="secondary"
      size="sm"
      onPress={() => run('groups.roleFailed', changeRole)}
    />
  );
  return (
    <View>
      <Row
        left={<Avatar name={name} size={38} />}
        label={userId === myId ? t('common.you') : name}
        sublabel={facts(
          atName(username),
          t(role === 'member' ? 'communities.member' : `thread.role_${role}`),
        )}
        right={
          isManaged && (
            <>
              {isWide && roleButton}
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
      {isManaged && !isWide && <View style={styles.below}>{roleButton}</View>}
    </View>
  );
}

const styles = StyleSheet.create({
  list: { maxHeight: 440 },
  /** On a phone, the button is below the name, because both don't fit into one line. */
  below: { flexDirection: 'row', paddingLeft: 71, paddingBottom: 8 },
});
