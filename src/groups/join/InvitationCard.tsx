/*
 * Shows what an invite leads to and lets the person accept it. `describe` brings groups and
 * channels into one shape, so the card renders both the same way, and `accept` does the joining or
 * following. Its result either opens the chat or channel, or becomes a text that takes the place
 * of the button.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { Text } from 'react-native';
import { type Translate, useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Card } from '@/ui/flow/Card';
import { Note } from '@/ui/flow/Note';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Pop } from '@/ui/motion/Pop';
import { Ripple } from '@/ui/motion/Ripple';
import { Pill } from '@/ui/Pill';
import { Spoken } from '@/ui/Spoken';
import { followersText } from '../channels/channelTexts';
import { atName, facts } from '../facts';
import type { GroupInvitePreview } from '../groupRepository';
import { Hero } from '../Hero';
import { openNewChat } from '../openChat';
import { accept, type Invitation } from './invitation';

/**
 * Errors are excluded, so whatever isn't a channel is a group. `describe` and `act` rely on this.
 */
type Usable = Exclude<Invitation, { kind: 'error' }>;

/** Shows the group or channel of an invite, with a button to join or open it. */
export function InvitationCard({ invitation }: { invitation: Usable }) {
  const t = useT();
  const styles = useStyles();
  const [isBusy, setBusy] = useState(false);
  // Once set, this text replaces the button for as long as the card is mounted, so the invite
  // can't be sent again from here.
  const [outcome, setOutcome] = useState<string | null>(null);
  const { icon, name, avatarData, description, size, action } = describe(t, invitation);
  // Null for a channel. It selects the notes below the card and the route that `act` opens.
  const group = invitation.kind === 'group' ? invitation.group : null;

  // `accept` reports failures as an outcome instead of throwing, so no catch is needed around it.
  // Both routes replace this screen, so going back from the chat or channel doesn't return to the
  // invite.
  async function act() {
    setBusy(true);
    const result = await accept(invitation);
    if ('outcome' in result) setOutcome(result.outcome);
    else if (group) await openNewChat(result.id, 'replace');
    else router.replace({ pathname: '/channels/[id]', params: { id: result.id } });
    setBusy(false);
  }

  const avatar = (
    <Pop style={styles.avatar}>
      <Ripple size={104}>
        <EntityAvatar name={name} dataUri={avatarData} size={104} icon={icon} />
      </Ripple>
    </Pop>
  );
  return (
    <>
      <Card style={styles.card}>
        <Hero avatar={avatar} name={name} description={description}>
          <Pill label={size} />
        </Hero>
        {outcome ? (
          <Spoken role="alert">
            <MotionView style={fadeIn}>
              <Text style={styles.outcome}>{outcome}</Text>
            </MotionView>
          </Spoken>
        ) : (
          <Button
            label={t(action)}
            icon={icon}
            loading={isBusy}
            disabled={action === 'join.pending'}
            onPress={act}
          />
        )}
      </Card>
      {group ? (
        <Note icon="lock">{t('join.groupNote')}</Note>
      ) : (
        <Note tone="warning">{t('channels.notice')}</Note>
      )}
      {group?.requiresApproval && !group.isMember && (
        <Note icon="clock" tone="warning">
          {t('join.approvalNote')}
        </Note>
      )}
    </>
  );
}

/**
 * The spread supplies fields such as `avatarData` and `description`. The fields after it must stay
 * after it: a group's `name` is set there, with a general label if `groupName` is null. `as const`
 * keeps each `action` a literal translation key, which the button compares with "join.pending".
 */
function describe(t: Translate, invitation: Usable) {
  if (invitation.kind === 'channel') {
    const { channel } = invitation;
    return {
      ...channel,
      icon: 'megaphone',
      size: facts(atName(channel.handle), followersText(t, channel.followerCount)),
      action: channel.isFollowing ? 'join.openChannel' : 'join.followChannel',
    } as const;
  }
  const { group } = invitation;
  return {
    ...group,
    icon: 'users',
    name: group.groupName ?? t('communities.group'),
    size: t('groups.groupMembers', { count: group.memberCount ?? 0 }),
    action: groupAction(group),
  } as const;
}

/**
 * The order matters. A member gets "open" whatever the other flags say, and a waiting request wins
 * over the approval rule. With approval required and no request yet, the result is "join.request";
 * after a request it is "join.pending", which disables the button.
 */
function groupAction({ isMember, hasPendingRequest, requiresApproval }: GroupInvitePreview) {
  if (isMember) return 'join.openChat';
  if (hasPendingRequest) return 'join.pending';
  return requiresApproval ? 'join.request' : 'join.joinGroup';
}

const useStyles = makeStyles((c, type, f) => ({
  card: { gap: 0, overflow: 'hidden' },
  avatar: { marginVertical: 12 },
  outcome: {
    ...type.body,
    paddingBottom: 8,
    fontFamily: f.medium,
    textAlign: 'center',
    color: c.accentText,
  },
}));
