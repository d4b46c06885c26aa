/*
 * Draws one group of a community as a row, where communityGroupAction decides what a tap does and
 * what stands on the right. A group that can be opened reacts to a tap on the row, a requested one
 * shows a pill and has no handler, and the others get a button that runs join.
 */
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { Row } from '@/ui/list/Row';
import { Pill } from '@/ui/Pill';
import { useAction } from '@/ui/useAction';
import { facts } from '../facts';
import { inviteStatusText } from '../inviteLinks';
import { openChat, openNewChat } from '../openChat';
import { useCommunitiesStore } from './communitiesStore';
import { type CommunityGroup, communityGroupAction } from './communityModel';

export function CommunityGroupRow({
  communityId,
  group,
}: {
  communityId: string;
  group: CommunityGroup;
}) {
  const t = useT();
  const { isBusy, run } = useAction();
  const { conversationId, name, avatarData, memberCount, joinApprovalRequired } = group;
  const action = communityGroupAction(group);

  // A refusal can come back as a status, which is shown as text, or as a thrown error, which is
  // left to run. Someone who is already a member goes to the chat just like someone who has now
  // joined.
  async function join() {
    const status = await useCommunitiesStore.getState().joinGroup(communityId, conversationId);
    if (status === 'joined' || status === 'already_member') await openNewChat(conversationId);
    else notify(inviteStatusText(t, status));
  }

  const row = {
    left: <EntityAvatar name={name} dataUri={avatarData} size={44} />,
    label: name,
    sublabel: facts(
      t('communities.members', { count: memberCount }),
      joinApprovalRequired && t('communities.approvalNeeded'),
    ),
  };
  if (action === 'open') return <Row {...row} onPress={() => openChat(conversationId)} />;
  if (action === 'requested')
    return (
      <Row
        {...row}
        right={
          <Pill tone="brass" label={t('communities.requested')} style={{ alignSelf: 'center' }} />
        }
      />
    );
  // Every action other than 'join' that gets this far is labelled as a request, including one
  // added later. Both labels call the same join function.
  const label = t(action === 'join' ? 'communities.join' : 'communities.request');
  return (
    <Row
      {...row}
      right={
        <Button
          label={label}
          size="sm"
          loading={isBusy}
          onPress={() => run('communities.joinFailed', join)}
        />
      }
    />
  );
}
