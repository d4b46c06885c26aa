/*
 * Lists the invites of a space and lets the user create, copy and revoke them. Creating and
 * revoking both go to the backend through run and then reload the list, so the rows show what the
 * backend returned and are not patched locally. A new invite's link is also passed to setString at
 * once, as the copy button of a row does. In demo mode a note replaces the create button.
 */
import dayjs from 'dayjs';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { setString } from '../kit/setString';
import { useS } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import type { SpaceInvite } from '../model/invite';
import { inviteUrl } from '../model/links';
import type { Space } from '../model/space';
import { run } from './adminActions';
import { useAdminStyles } from './adminStyles';
import { ListPage } from './SectionPage';
import { useLoadedList } from './useLoadedList';

/**
 * Seven days of 86,400 seconds make 604,800. A maxUses of 0 stands for no limit, which is how the
 * rows below read it too.
 */
const FOR_A_WEEK = { maxAgeSec: 604_800, maxUses: 0 };

export function Invites({ space }: { space: Space }) {
  const t = useT();
  const styles = useAdminStyles();
  const [invites, reload] = useLoadedList('listInvites', space.id);
  const [isCreating, setCreating] = useState(false);
  // Also hides the text about having no invites, so that a demo user sees just the one note.
  const isDemo = useAuthStore((state) => state.isDemo);

  async function create() {
    setCreating(true);
    const invite = await run((backend) => backend.createInvite(space.id, FOR_A_WEEK));
    // Comes before the check of the result, so that the button stops loading when no invite came
    // back as well.
    setCreating(false);
    // Without an invite there is no code to build a link from, and the list has not gained a row.
    if (!invite) return;
    // Not awaited, so the link does not have to wait for the list.
    reload();
    await setString(inviteUrl(invite.code), t('spaces.set.inviteCreated'));
  }

  return (
    <ListPage
      items={invites ?? []}
      keyOf={({ code }) => code}
      renderRow={(invite) => <InviteRow invite={invite} onRevoked={reload} />}
    >
      <Text role="heading" style={styles.heading}>
        {t('spaces.set.invites')}
      </Text>
      {isDemo ? (
        <Text style={styles.muted}>{t('spaces.ui.inviteDemo')}</Text>
      ) : (
        <Button
          title={t('spaces.set.createInvite')}
          icon="add"
          style={styles.start}
          loading={isCreating}
          onPress={create}
        />
      )}
      {!isDemo && invites?.length === 0 && (
        <Text style={styles.muted}>{t('spaces.set.noInvites')}</Text>
      )}
    </ListPage>
  );
}

function InviteRow({ invite, onRevoked }: { invite: SpaceInvite; onRevoked: () => void }) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  const { code, spaceId, inviterId, uses, maxUses, maxAgeSec, createdAt } = invite;
  const { name } = useMemberDisplay(spaceId, inviterId);
  // The expiry is not stored but worked out from the creation time: June 1, 9:00 AM plus 604,800
  // seconds gives June 8, 9:00 AM. With a maxAgeSec of 0 this is merely the creation time, and the
  // row shows the text for invites that never expire instead.
  const date = dayjs(createdAt).add(maxAgeSec, 'second').format('MMM D, h:mm A');
  // With 2 uses and a maxUses of 5 this reads "2/5". With a maxUses of 0 it is just 2, since a
  // total of 0 would look like a used-up invite.
  const use = t('spaces.set.inviteUse', { name, uses: maxUses ? `${uses}/${maxUses}` : uses });
  return (
    <View style={styles.row}>
      <Ico name="link" color={S.accentLight} />
      <View style={styles.fill}>
        <Text selectable style={styles.name}>
          {code}
        </Text>
        <Text
          style={styles.muted}
        >{`${use} · ${maxAgeSec ? t('spaces.set.expires', { date }) : t('spaces.set.neverExpires')}`}</Text>
      </View>
      <IconBtn
        name="copy-outline"
        label={t('spaces.set.copyInvite')}
        onPress={() => setString(inviteUrl(code), t('spaces.set.copied'))}
      />
      <IconBtn
        name="trash-outline"
        danger
        label={t('spaces.set.revokeInvite')}
        onPress={() =>
          run((backend) => backend.revokeInvite(code), t('spaces.set.inviteRevoked')).then(
            onRevoked,
          )
        }
      />
    </View>
  );
}
