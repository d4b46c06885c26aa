/*
 * Lists the people who ask to join a group, with buttons to approve or deny each request. The
 * requests are read from the group store, and an answer goes back through it.
 */
import { StyleSheet, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { Row } from '@/ui/list/Row';
import { SectionHeader } from '@/ui/list/SectionHeader';
import { useAction } from '@/ui/useAction';
import { useLayout } from '@/ui/useLayout';
import { atName, facts } from '../facts';
import type { GroupJoinRequest } from '../groupRepository';
import { useGroup, useGroupStore } from '../groupStore';

/**
 * Without requests, the heading is left out too.
 */
export function JoinRequests({ groupId }: { groupId: string }) {
  const t = useT();
  const { requests } = useGroup(groupId);
  if (requests.length === 0) return null;
  return (
    <>
      <SectionHeader title={t('groups.requests', { count: requests.length })} />
      {requests.map((request) => (
        <JoinRequest key={request.id} request={request} />
      ))}
    </>
  );
}

/**
 * Each request has its own action runner, so answering one disables only its two buttons, and the
 * others can be answered meanwhile.
 */
function JoinRequest({ request }: { request: GroupJoinRequest }) {
  const t = useT();
  const { isWide } = useLayout();
  const { isBusy, run } = useAction();
  const decideRequest = useGroupStore((state) => state.decideRequest);
  const { id, conversationId, user, via } = request;

  // Built once and placed in one of two spots: inside the row on a wide layout, below it on a
  // narrow one.
  const answers = (
    <View style={[styles.answers, !isWide && styles.below]}>
      <Button
        label={t('groups.deny')}
        variant="dangerSoft"
        size="sm"
        disabled={isBusy}
        onPress={() => run('groups.denyFailed', () => decideRequest(conversationId, id, false))}
      />
      <Button
        label={t('groups.approveBtn')}
        size="sm"
        disabled={isBusy}
        onPress={() => run('groups.approveFailed', () => decideRequest(conversationId, id, true))}
      />
    </View>
  );
  // The user can be missing from a request, and an empty display name is treated the same way: the
  // row then says "someone". Any origin other than the community is shown as a link.
  return (
    <>
      <Row
        icon="userPlus"
        label={user?.displayName || t('common.someone')}
        sublabel={facts(
          atName(user?.username),
          t(via === 'community' ? 'groups.viaCommunity' : 'groups.viaLink'),
        )}
        right={isWide && answers}
      />
      {!isWide && answers}
    </>
  );
}

const styles = StyleSheet.create({
  answers: { flexDirection: 'row', gap: 8 },
  /** On a phone, the buttons are below the name, because they don't fit into one line with it. */
  below: { paddingLeft: 71, paddingBottom: 8 },
});
