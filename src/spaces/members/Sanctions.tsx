/*
 * Sends timeouts, kicks and bans to the backend through the store's run, together with the text to
 * show on success. The parent decides which box is open and holds the reason and the purge period,
 * so this component keeps only the loading state of a kick or ban. A finished timeout closes its
 * box, while a finished kick or ban calls onRemoved. Both ask isGone first, because the component
 * may have left the screen during the wait.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { serverNow } from '@/core/serverClock';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useIsGone } from '@/ui/useIsGone';
import type { SpacesBackend } from '../backend/spacesBackend';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { ChipChoice } from '../kit/ChipChoice';
import { Field } from '../kit/Field';
import { MenuItem } from '../kit/MenuItem';
import { spacesStyles } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { P, type PermissionBits } from '../model/permissions';
import { useIsTimedOut } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';

export type Sanction = 'timeout' | 'kick' | 'ban';

interface SanctionsProps {
  spaceId: string;
  userId: string;
  /** Whether the person may use a permission against this member. */
  may: (bits: PermissionBits) => boolean;
  /**
   * A single value, so at most one box is open; null means none.
   */
  open: Sanction | null;
  onOpen: (sanction: Sanction | null) => void;
  reason: string;
  onChangeReason: (reason: string) => void;
  /**
   * How far back a ban deletes the member's history, in seconds. With 0 nothing is deleted.
   */
  purgeSeconds: number;
  onChangePurge: (seconds: number) => void;
  /** Called after a kick or ban, even if it failed. */
  onRemoved: () => void;
}

/**
 * Counted in seconds, like all values in the two lists below: a week is 7 × 24 × 3600 = 604,800.
 */
const HOUR = 3600;
const DAY = 24 * HOUR;

/** Menu items for timing out, kicking and banning a member. Each opens a box with its options. */
export function Sanctions({
  spaceId,
  userId,
  may,
  open,
  reason,
  purgeSeconds,
  ...on
}: SanctionsProps) {
  // The rest object named on holds the four callbacks. A prop added later lands in it as well,
  // unless it is destructured by name.
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const run = useSpacesStore((state) => state.run);
  const { name } = useMemberDisplay(spaceId, userId);
  const isTimedOut = useIsTimedOut(spaceId, userId);
  const isGone = useIsGone();
  // Shared by kick and ban, and not set back to false here, so onRemoved is expected to take this
  // component away.
  const [isRemoving, setRemoving] = useState(false);

  // The value sets the length and the label goes into the success text, so “5 min” is sent as 300
  // and reported as “Timed out for 5 min”.
  const durations = [
    { value: 60, label: tx('60 sec') },
    { value: 300, label: tx('5 min') },
    { value: 600, label: tx('10 min') },
    { value: HOUR, label: t('timer.1h') },
    { value: DAY, label: t('spaces.ui.age.1d') },
    { value: 7 * DAY, label: t('mute.1w') },
  ];
  const purges = [
    { value: 0, label: tx("Don't delete") },
    { value: HOUR, label: t('timer.1h') },
    { value: DAY, label: t('timer.24h') },
    { value: 7 * DAY, label: t('timer.7d') },
  ];

  // The end is computed when the operation runs, not when the chips are drawn, so time spent
  // looking at the open box doesn't shorten the timeout.
  const timeOut = (seconds: number, duration: string) =>
    run(
      (backend) => backend.timeoutMember(spaceId, userId, inSeconds(seconds), reason),
      tx('Timed out for {{duration}}', { duration }),
    ).then(() => isGone() || on.onOpen(null));
  // A null end lifts the timeout. This item has no box, so there is nothing to close afterwards.
  const endTimeout = () =>
    run((backend) => backend.timeoutMember(spaceId, userId, null), t('spaces.ui.timeoutRemoved'));
  // The result of run isn't looked at, so a failure that run handles itself still leads to
  // onRemoved. If run rejected, the last line would be skipped and the button would go on loading.
  async function remove(operation: (backend: SpacesBackend) => Promise<void>, successText: string) {
    setRemoving(true);
    await run(operation, successText);
    if (!isGone()) on.onRemoved();
  }
  const kick = () =>
    remove(
      (backend) => backend.kickMember(spaceId, userId, reason),
      t('spaces.ui.wasKicked', { name }),
    );
  const ban = () =>
    remove(
      (backend) => backend.banMember(spaceId, userId, { reason, purgeSeconds }),
      t('spaces.ui.wasBanned', { name }),
    );

  // Gives the three menu items their shared props. With 'kick' open, pressing the kick item
  // reports null and closes it, while pressing the ban item reports 'ban' and swaps the boxes.
  const opener = (sanction: Sanction) => ({
    danger: true,
    'aria-expanded': open === sanction,
    onPress: () => on.onOpen(open === sanction ? null : sanction),
  });
  // Both reason fields are bound to the same text, so they can't drift apart.
  const reasonField = { value: reason, onChangeText: on.onChangeReason };

  // A member is offered either the end of a timeout or a new one. Once a timeout is in force, the
  // item for a new one disappears together with its box.
  return (
    <>
      {may(P.MODERATE_MEMBERS) && isTimedOut && (
        <MenuItem icon="time-outline" label={t('spaces.ui.removeTimeout')} onPress={endTimeout} />
      )}
      {may(P.MODERATE_MEMBERS) && !isTimedOut && (
        <>
          <MenuItem
            icon="time-outline"
            label={tx('Timeout {{name}}', { name })}
            {...opener('timeout')}
          />
          {open === 'timeout' && (
            <View style={styles.box}>
              <Text style={styles.hint}>
                {tx('Timed out members can read but can’t chat, react, or speak.')}
              </Text>
              <View style={styles.chips}>
                {durations.map(({ value, label }) => (
                  <Chip key={value} label={label} onPress={() => timeOut(value, label)} />
                ))}
              </View>
            </View>
          )}
        </>
      )}
      {may(P.KICK_MEMBERS) && (
        <>
          <MenuItem icon="exit-outline" label={tx('Kick {{name}}', { name })} {...opener('kick')} />
          {open === 'kick' && (
            <View style={styles.box}>
              <Field placeholder={t('spaces.ui.reasonAudit')} {...reasonField} />
              <Button
                small
                kind="danger"
                title={t('spaces.ui.kick')}
                loading={isRemoving}
                onPress={kick}
              />
            </View>
          )}
        </>
      )}
      {may(P.BAN_MEMBERS) && (
        <>
          <MenuItem icon="hammer-outline" label={tx('Ban {{name}}', { name })} {...opener('ban')} />
          {open === 'ban' && (
            <View style={styles.box}>
              <Field placeholder={t('spaces.ui.reasonOptional')} {...reasonField} />
              <ChipChoice
                label={t('spaces.ui.deleteHistory')}
                options={purges}
                value={purgeSeconds}
                onChange={on.onChangePurge}
              />
              <Button
                small
                kind="danger"
                title={t('spaces.ui.ban')}
                loading={isRemoving}
                onPress={ban}
              />
            </View>
          )}
        </>
      )}
    </>
  );
}

/**
 * Starts from the server's time, since a device three hours ahead would otherwise ask for an end
 * three hours too late. At 12:00:00 UTC on the server, 60 gives 12:01:00 UTC as an ISO text.
 */
const inSeconds = (seconds: number) => new Date(serverNow() + seconds * 1000).toISOString();

const useStyles = spacesStyles((S) => ({
  box: { margin: 6, padding: 12, borderRadius: 8, backgroundColor: S.dangerTint, gap: 10 },
  hint: { color: S.text2, fontSize: 13 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
}));
