/*
 * Lists the actions for one channel or category and opens the sheets that follow from them.
 * Actions is mounted while a channel is given, and picks its items by channel type, permissions
 * and developer mode. Its subSheet state says which further sheet lies over the list. DeleteEntry
 * runs its confirmation inside the list and closes the whole sheet after the request.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { Spoken } from '@/ui/Spoken';
import { useIsGone } from '@/ui/useIsGone';
import { Button } from '../kit/Button';
import { MenuItem } from '../kit/MenuItem';
import { Sheet } from '../kit/Sheet';
import { setString } from '../kit/setString';
import { spacesStyles } from '../kit/tokens';
import type { SpaceChannel } from '../model/channel';
import { channelUrl } from '../model/links';
import { has, P } from '../model/permissions';
import { useChannelPerms, useThreads } from '../state/selectors';
import { useSpacesPrefs } from '../state/spacesPrefs';
import { useSpacesStore } from '../state/spacesStore';
import { CreateChannelSheet } from './CreateChannelSheet';
import { closeThen } from './closeThen';
import { InviteSheet } from './InviteSheet';
import { NotificationSheet } from './NotificationSheet';

interface ChannelActionsSheetProps {
  /** A channel or a category. The sheet is closed if this is null. */
  channel: SpaceChannel | null;
  /**
   * The sheet does not hide itself: it stays until the parent answers this call by passing a null
   * channel.
   */
  onClose: () => void;
}

/**
 * The key remounts Actions when another channel is passed, so an open sub-sheet or a
 * half-confirmed deletion cannot carry over from one channel to the next.
 */
export const ChannelActionsSheet = ({ channel, onClose }: ChannelActionsSheetProps) =>
  channel && <Actions key={channel.id} channel={channel} onClose={onClose} />;

interface ActionsProps extends ChannelActionsSheetProps {
  /**
   * Narrowed to exclude null, because the wrapper has already checked it.
   */
  channel: SpaceChannel;
}

function Actions({ channel, onClose }: ActionsProps) {
  const { id: channelId, spaceId, type, name } = channel;
  const t = useT();
  const tx = useTx();
  const perms = useChannelPerms(spaceId, channelId);
  const threads = useThreads(spaceId, channelId);
  const ack = useSpacesStore((state) => state.ack);
  const developerMode = useSpacesPrefs((prefs) => prefs.developerMode);
  // A single value instead of three flags means that at most one of these sheets is open at a
  // time.
  const [subSheet, setSubSheet] = useState<'notif' | 'invite' | 'create' | null>(null);
  const isCategory = type === 'category';
  // Decides on creating inside a category and on deleting. Editing is also open to those who can
  // only manage roles.
  const manages = has(perms, P.MANAGE_CHANNELS);

  function markRead() {
    // Threads are acknowledged by their own ids, so the channel's id alone would not cover them: a
    // channel with two threads makes three calls.
    for (const { id } of [channel, ...threads]) ack(id);
    onClose();
  }

  // Not called directly by the menu item, but handed to closeThen together with onClose, so that
  // closing the sheet and navigating are coordinated there.
  const openSettings = () =>
    router.navigate({
      pathname: '/space/[spaceId]/channel-settings/[channelId]',
      params: { spaceId, channelId },
    });
  // Props shared by the three sub-sheets. Their onClose clears only subSheet, so the person comes
  // back to this list and not to the screen behind it.
  const over = { spaceId, onClose: () => setSubSheet(null) };

  // NotificationSheet is mounted only while it is open, whereas the other two are told through
  // their visible prop. The id can be passed to CreateChannelSheet as parentId because the item
  // that opens it appears only for categories.
  return (
    <>
      <Sheet visible onClose={onClose} title={type === 'text' ? `#${name}` : name}>
        {!isCategory && (
          <>
            <MenuItem
              icon="checkmark-done-outline"
              label={t('spaces.menu.markRead')}
              onPress={markRead}
            />
            <MenuItem
              icon="notifications-outline"
              label={t('spaces.menu.notifications')}
              onPress={() => setSubSheet('notif')}
            />
          </>
        )}
        {!isCategory && has(perms, P.CREATE_INVITE) && (
          <MenuItem
            icon="person-add-outline"
            label={t('spaces.ui.inviteToChannel')}
            onPress={() => setSubSheet('invite')}
          />
        )}
        {isCategory && manages && (
          <MenuItem
            icon="add-circle-outline"
            label={t('spaces.menu.createChannel')}
            onPress={() => setSubSheet('create')}
          />
        )}
        {(manages || has(perms, P.MANAGE_ROLES)) && (
          <MenuItem
            icon="settings-outline"
            label={tx(isCategory ? 'Edit Category' : 'Edit Channel')}
            onPress={() => closeThen(onClose, openSettings)}
          />
        )}
        <MenuItem
          icon="link-outline"
          label={t('spaces.ui.copyLink')}
          onPress={() => setString(channelUrl(spaceId, channelId), t('spaces.ui.linkCopied'))}
        />
        {developerMode && (
          <MenuItem
            icon="copy-outline"
            label={t('spaces.ui.copyChannelId')}
            onPress={() => setString(channelId, t('spaces.ui.channelIdCopied'))}
          />
        )}
        {manages && <DeleteEntry channel={channel} onClose={onClose} />}
      </Sheet>
      {subSheet === 'notif' && <NotificationSheet {...over} visible channelId={channelId} />}
      <InviteSheet {...over} visible={subSheet === 'invite'} channelId={channelId} />
      <CreateChannelSheet {...over} visible={subSheet === 'create'} parentId={channelId} />
    </>
  );
}

/** Replaces itself with the confirmation when tapped. */
function DeleteEntry({ channel: { id, type, name }, onClose }: ActionsProps) {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const run = useSpacesStore((state) => state.run);
  // Moves from offering to asking to deleting, and Cancel leads back to offering. The backend is
  // called only from the second step, so a single tap cannot delete.
  const [step, setStep] = useState<'offering' | 'asking' | 'deleting'>('offering');
  const isGone = useIsGone();

  async function remove() {
    // Set before the request starts, so that the Delete button shows its loading state for as long
    // as it runs.
    setStep('deleting');
    await run((backend) => backend.deleteChannel(id), t('spaces.ui.deleted'));
    // If the entry is gone by the time the request ends, the parent may already be showing another
    // channel, and a late onClose would close that one.
    if (!isGone()) onClose();
  }

  if (step === 'offering')
    return (
      <MenuItem
        danger
        icon="trash-outline"
        label={tx(type === 'category' ? 'Delete Category' : 'Delete Channel')}
        onPress={() => setStep('asking')}
      />
    );

  // Asking and deleting share this box and differ only in the button's loading state, so the
  // question stays in view during the request.
  return (
    <Spoken role="alert" style={styles.box}>
      <Text style={styles.question}>{tx('Delete {{name}}? This can’t be undone.', { name })}</Text>
      <View style={styles.buttons}>
        <Button
          small
          kind="secondary"
          title={t('common.cancel')}
          onPress={() => setStep('offering')}
        />
        <Button
          small
          kind="danger"
          title={t('common.delete')}
          loading={step === 'deleting'}
          onPress={remove}
        />
      </View>
    </Spoken>
  );
}

/**
 * The buttons may wrap, so long translations move to a second line instead of being cut off.
 */
const useStyles = spacesStyles((S) => ({
  box: { marginTop: 6, padding: 12, borderRadius: 8, backgroundColor: S.dangerTint, gap: 10 },
  question: { color: S.text, fontSize: 14, lineHeight: 20 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 8 },
}));
