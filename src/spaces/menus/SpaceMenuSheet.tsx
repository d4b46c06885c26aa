/*
 * Shows the menu of a space and opens the sheets and screens behind its items. Permissions, the
 * developer mode and ownership decide which items appear. Sheets for inviting, creating,
 * notifications and nicknames open over the menu through `subSheet`, whereas the settings and the
 * question about leaving wait until `closeThen` has closed it. Marking as read closes the menu
 * directly.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { confirmAction } from '@/ui/confirmAction';
import { MenuItem } from '../kit/MenuItem';
import { Pill } from '../kit/Pill';
import { Sheet } from '../kit/Sheet';
import { setString } from '../kit/setString';
import { spacesStyles, useS } from '../kit/tokens';
import { has, NONE, P } from '../model/permissions';
import { dataOf, useBasePerms, useMyMember, useSpace } from '../state/selectors';
import { useSpacesPrefs } from '../state/spacesPrefs';
import { useSpacesStore } from '../state/spacesStore';
import { CreateChannelSheet } from './CreateChannelSheet';
import { closeThen } from './closeThen';
import { InviteSheet } from './InviteSheet';
import { NicknameSheet } from './NicknameSheet';
import { NotificationSheet } from './NotificationSheet';

interface SpaceMenuSheetProps {
  visible: boolean;
  onClose: () => void;
  spaceId: string;
}

/**
 * A single value holds the open sheet, so two can't be open at once. 'channel' and 'category' both
 * lead to `CreateChannelSheet`, which differs only by its `category` prop.
 */
type SubSheet = 'invite' | 'channel' | 'category' | 'notif' | 'nick';

/** Each of these permissions allows something in the settings, so one is enough to show them. */
const SETTINGS_GROUP =
  P.MANAGE_SPACE |
  P.MANAGE_ROLES |
  P.KICK_MEMBERS |
  P.BAN_MEMBERS |
  P.VIEW_AUDIT_LOG |
  P.MANAGE_CHANNELS;

const BELOW_THE_NAME = { left: 80, top: 52, width: 224 };

export function SpaceMenuSheet({ visible, onClose, spaceId }: SpaceMenuSheetProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const space = useSpace(spaceId);
  const member = useMyMember(spaceId);
  const perms = useBasePerms(spaceId);
  // Selects the number and not the list, so that a change to a member's data doesn't render the
  // menu again unless the count changes.
  const count = useSpacesStore((state) => dataOf(state, spaceId).members.length);
  const developerMode = useSpacesPrefs((prefs) => prefs.developerMode);
  const [subSheet, setSubSheet] = useState<SubSheet | null>(null);
  // Has to follow all hooks. When the space is no longer in the store, the menu disappears
  // together with any sheet over it.
  if (!space) return null;

  // Reads the store at the moment of the press, so it covers channels that arrived since the last
  // render. The loop acknowledges every entry of the space's channel list, whatever its type.
  function markRead() {
    const state = useSpacesStore.getState();
    for (const { id } of dataOf(state, spaceId).channels) state.ack(id);
    state.toast(t('spaces.menu.markedRead'), 'success');
    onClose();
  }

  // Called through `closeThen`, after the menu has begun to close. Nothing is sent unless the user
  // confirms. The name comes in as an argument because TypeScript doesn't carry the null check of
  // `space` into a function declaration.
  async function askToLeave(name: string) {
    const title = t('spaces.menu.leaveTitle', { name });
    if (await confirmAction(title, t('spaces.menu.leaveBody'), t('spaces.menu.leaveConfirm'), true))
      await useSpacesStore
        .getState()
        .run((backend) => backend.leaveSpace(spaceId), t('spaces.menu.left'));
  }

  // `closeThen` calls this after a short delay, so that the closing menu doesn't take the focus
  // from the settings screen.
  const openSettings = () =>
    router.navigate({ pathname: '/space/[spaceId]/settings', params: { spaceId } });
  // Shared by the sheets over the menu. Their `onClose` clears only `subSheet`, so closing one of
  // them leads back to the menu, while the `onClose` prop closes the menu itself.
  const over = { spaceId, onClose: () => setSubSheet(null) };

  // The invite item has no permission check here, because `InviteSheet` explains a refusal itself.
  // The owner gets no item for leaving. `InviteSheet` stays mounted while hidden, which is how it
  // remembers its limits. `NotificationSheet` is mounted only while open, so its subscriptions and
  // its clock don't run behind a closed menu. `NicknameSheet` needs a user id and therefore waits
  // for the member record.
  return (
    <>
      <Sheet visible={visible} onClose={onClose} title={space.name} anchor={BELOW_THE_NAME}>
        <View style={styles.stats}>
          {space.mode === 'private' ? (
            <Pill icon="lock-closed" text={t('spaces.menu.private')} color={S.success} />
          ) : (
            <Pill icon="globe-outline" text={t('spaces.menu.community')} />
          )}
          <Text style={styles.count}>{t('spaces.menu.members', { count })}</Text>
        </View>
        <MenuItem
          icon="person-add-outline"
          label={t('spaces.menu.invite')}
          onPress={() => setSubSheet('invite')}
        />
        {(perms & SETTINGS_GROUP) !== NONE && (
          <MenuItem
            icon="settings-outline"
            label={t('spaces.menu.settings')}
            onPress={() => closeThen(onClose, openSettings)}
          />
        )}
        {has(perms, P.MANAGE_CHANNELS) && (
          <>
            <MenuItem
              icon="add-circle-outline"
              label={t('spaces.menu.createChannel')}
              onPress={() => setSubSheet('channel')}
            />
            <MenuItem
              icon="folder-open-outline"
              label={t('spaces.menu.createCategory')}
              onPress={() => setSubSheet('category')}
            />
          </>
        )}
        <MenuItem
          icon="notifications-outline"
          label={t('spaces.menu.notifications')}
          onPress={() => setSubSheet('notif')}
        />
        {has(perms, P.CHANGE_NICKNAME) && (
          <MenuItem
            icon="create-outline"
            label={t('spaces.menu.profile')}
            hint={
              member?.nickname
                ? t('spaces.menu.nickname', { name: member.nickname })
                : t('spaces.menu.setNickname')
            }
            onPress={() => setSubSheet('nick')}
          />
        )}
        <MenuItem
          icon="checkmark-done-outline"
          label={t('spaces.menu.markRead')}
          onPress={markRead}
        />
        {developerMode && (
          <MenuItem
            icon="copy-outline"
            label={t('spaces.menu.copyId')}
            onPress={() => setString(spaceId, t('spaces.menu.idCopied'))}
          />
        )}
        {member?.userId !== space.ownerId && (
          <MenuItem
            danger
            icon="exit-outline"
            label={t('spaces.menu.leave')}
            onPress={() => closeThen(onClose, () => askToLeave(space.name))}
          />
        )}
      </Sheet>
      <InviteSheet {...over} visible={subSheet === 'invite'} />
      <CreateChannelSheet {...over} visible={subSheet === 'channel'} />
      <CreateChannelSheet {...over} visible={subSheet === 'category'} category />
      {subSheet === 'notif' && <NotificationSheet {...over} visible />}
      {member && <NicknameSheet {...over} visible={subSheet === 'nick'} userId={member.userId} />}
    </>
  );
}

/**
 * `flexWrap` lets the member count move below the pill when the translated texts are too long for
 * one row.
 */
const useStyles = spacesStyles((S) => ({
  stats: {
    paddingHorizontal: 10,
    paddingVertical: 8,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
  },
  count: { color: S.text3, fontSize: 12.5 },
}));
