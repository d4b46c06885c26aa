/*
 * Lets an admin edit the name, description, photo and visibility of a channel. Edits collect in a
 * partial record that is laid over the channel for display, and nothing leaves the sheet until it
 * is saved. Saving turns that record into an update for the channels store and then closes the
 * sheet.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { cleanName } from '@/core/cleanName';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { orTell } from '@/ui/orTell';
import { Sheet } from '@/ui/Sheet';
import { TextField } from '@/ui/TextField';
import { useAction } from '@/ui/useAction';
import { PhotoButton } from '../PhotoButton';
import { pickAvatarDataUri } from '../pickAvatar';
import type { ChannelSummary } from './channelModel';
import { useChannelsStore } from './channelsStore';

export function EditChannelSheet({
  channel,
  onClose,
}: {
  channel: ChannelSummary;
  onClose: () => void;
}) {
  const t = useT();
  const styles = useGroupStyles();
  const { isBusy, run } = useAction();
  // Only fields that the person has changed are sent, because another admin may have changed the
  // others. For example, the channel may be private now.
  const [changes, setChanges] = useState<Partial<ChannelSummary>>({});
  // Merges into the latest state instead of the rendered one. A photo that is picked slowly
  // therefore can't undo edits that were made in the meantime.
  const change = (more: Partial<ChannelSummary>) =>
    setChanges((earlier) => ({ ...earlier, ...more }));
  // Edits win over the channel. A removed photo is stored as null, which also covers the old
  // photo, whereas a missing key lets the channel's value through.
  const { name, description, avatarData, visibility } = { ...channel, ...changes };

  // Without a picked photo, the earlier choice stays, including a removal.
  async function changePhoto() {
    const picked = await pickAvatarDataUri();
    if (picked) change({ avatarData: picked });
  }

  async function save() {
    // Undefined stands for "not changed". An emptied description is sent as an empty string, so it
    // does count as a change. A removed photo can't be told from an untouched one by avatarData,
    // which is undefined in both cases, so clearAvatar carries the difference. Picking a new photo
    // after removing one replaces the null, and clearAvatar is false again.
    await useChannelsStore.getState().update(channel.id, {
      name: changes.name && cleanName(changes.name),
      description: changes.description?.trim(),
      avatarData: changes.avatarData ?? undefined,
      clearAvatar: changes.avatarData === null,
      visibility: changes.visibility,
    });
    // Reached only if the update succeeded. After a failure, the sheet stays open with all edits
    // in place.
    onClose();
  }

  return (
    <Sheet visible title={t('channels.edit')} onClose={onClose} scroll>
      <View style={{ alignItems: 'center', gap: 10 }}>
        <PhotoButton onPress={() => orTell('groups.photoFailed', changePhoto())}>
          <EntityAvatar
            name={name || t('channels.channel')}
            dataUri={avatarData}
            size={76}
            icon="megaphone"
          />
        </PhotoButton>
        <Text style={styles.muted}>{t('channels.tapPhoto')}</Text>
        {avatarData && (
          <Button
            label={t('channels.removePhoto')}
            variant="dangerSoft"
            size="sm"
            onPress={() => change({ avatarData: null })}
          />
        )}
      </View>
      <TextField
        label={t('channels.name')}
        value={name}
        onChangeText={(text) => change({ name: text })}
        maxLength={64}
      />
      <TextField
        multiline
        label={t('channels.description')}
        value={description ?? ''}
        onChangeText={(text) => change({ description: text })}
        maxLength={1024}
      />
      <View style={styles.rowsInSheet}>
        <ToggleRow
          label={t('channels.private')}
          sublabel={t('channels.privateHint')}
          value={visibility === 'private'}
          onChange={(isOn) => change({ visibility: isOn ? 'private' : 'public' })}
        />
      </View>
      <Button
        label={t('common.save')}
        loading={isBusy}
        disabled={!cleanName(name)}
        onPress={() => run('groups.saveFailed', save)}
      />
    </Sheet>
  );
}
