/*
 * Lists a group's invite links and lets the person create, share, copy and reset them. The links
 * come from the group store, which the surrounding screen loads, and creating or resetting goes
 * through the store as well. Those two changes run in the parent's action runner, while sharing or
 * copying an existing link is called directly. Each card decides from the current time whether its
 * link still works.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { confirmAction } from '@/ui/dialogs';
import { Row } from '@/ui/list/Row';
import { SectionHeader } from '@/ui/list/SectionHeader';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { copyLink, shareLink } from '@/ui/shareLink';
import type { RunAction } from '@/ui/useAction';
import { useNow } from '@/ui/useNow';
import type { GroupDetails, InviteOptions } from '../groupRepository';
import { useGroup, useGroupStore } from '../groupStore';
import { type GroupInvite, inviteState } from '../inviteLinks';
import { shareableInviteUrl } from '../shareableLinks';
import { inviteCaption } from './inviteTexts';
import { NewLinkSheet } from './NewLinkSheet';

interface InviteLinksProps {
  group: GroupDetails;
  isBusy: boolean;
  run: RunAction;
}

export function InviteLinks({ group: { id, name }, isBusy, run }: InviteLinksProps) {
  const t = useT();
  const now = useNow();
  const { invites } = useGroup(id);
  const [isCreating, setCreating] = useState(false);

  // Takes the whole invite but uses only its token, so a link that was just created and one from
  // the list are shared in the same way.
  const share = ({ token }: GroupInvite) =>
    shareLink(shareableInviteUrl(token), t('groups.joinShare', { name }));

  // The order matters: the sheet closes only once the link exists. If creating it fails, the sheet
  // stays open with the chosen options, and nothing is shared.
  async function create(options: InviteOptions) {
    const invite = await useGroupStore.getState().createInvite(id, options);
    setCreating(false);
    await share(invite);
  }

  // Resetting revokes the link in the store. The runner starts only after the person has
  // confirmed, so the screen is not busy while the question is open, and cancelling changes
  // nothing.
  const askToReset = (invite: GroupInvite) =>
    confirmAction({
      title: t('groups.resetTitle'),
      message: t('groups.resetBody'),
      confirmLabel: t('groups.reset'),
      destructive: true,
      onConfirm: () =>
        run('groups.resetFailed', () => useGroupStore.getState().revokeInvite(id, invite.id)),
    });

  return (
    <>
      <SectionHeader title={t('groups.inviteLinks')} />
      <Row
        icon="link"
        label={t('groups.createLink')}
        sublabel={t('groups.createLinkHint')}
        onPress={() => setCreating(true)}
      />
      {invites.map((invite) => (
        <InviteCard
          key={invite.id}
          invite={invite}
          now={now}
          onShare={() => share(invite)}
          onReset={() => askToReset(invite)}
        />
      ))}
      <NewLinkSheet
        visible={isCreating}
        isBusy={isBusy}
        onCreate={(options) => run('groups.linkFailed', () => create(options))}
        onClose={() => setCreating(false)}
      />
    </>
  );
}

interface InviteCardProps {
  invite: GroupInvite;
  now: number;
  onShare: () => void;
  onReset: () => void;
}

/**
 * A link that is not active stays in the list, but dimmed, with a hollow mark and without buttons.
 * The card shows only the last eight characters of the token, so "abcdefghijkl" appears as
 * "…/efghijkl"; copying still uses the whole token. The time comes from the parent, so the state
 * and the caption agree, and all cards are judged at the same moment.
 */
function InviteCard({ invite, now, onShare, onReset }: InviteCardProps) {
  const t = useT();
  const { card } = useGroupStyles();
  const styles = useStyles();
  const isActive = inviteState(invite, now) === 'active';
  return (
    <View style={[card, styles.card, !isActive && styles.dimmed]}>
      <Text style={styles.token}>
        <Text aria-hidden style={isActive && styles.activeMark}>
          {isActive ? '● ' : '○ '}
        </Text>
        {`…/${invite.token.slice(-8)}`}
      </Text>
      <Text style={styles.caption}>{inviteCaption(t, invite, now)}</Text>
      {isActive && (
        <View style={styles.buttons}>
          <Button label={t('common.share')} icon="share" size="sm" onPress={onShare} />
          <Button
            label={t('groups.copy')}
            icon="copy"
            variant="secondary"
            size="sm"
            onPress={() => copyLink(shareableInviteUrl(invite.token))}
          />
          <Button label={t('groups.reset')} variant="dangerSoft" size="sm" onPress={onReset} />
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  card: { gap: 6 },
  dimmed: { opacity: 0.6 },
  token: type.mono,
  activeMark: { color: c.success },
  caption: type.caption,
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 6 },
}));
