/*
 * Shows the top of the group screen and switches it between a plain view and a form for the name
 * and description. Photo changes and the form both save through the group store, inside the action
 * runner that the parent passes in, so the parent's busy state covers them. The banners from the
 * parent stay visible in both views.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { cleanName } from '@/core/cleanName';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { Row } from '@/ui/list/Row';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Pill } from '@/ui/Pill';
import { TextField } from '@/ui/TextField';
import type { RunAction } from '@/ui/useAction';
import type { GroupDetails } from '../groupRepository';
import { useGroupStore } from '../groupStore';
import { Hero } from '../Hero';
import { reloadChatList } from '../openChat';
import { PhotoButton } from '../PhotoButton';
import { pickAvatarDataUri } from '../pickAvatar';

interface GroupIntroProps {
  group: GroupDetails;
  mayEdit: boolean;
  isBusy: boolean;
  run: RunAction;
  /** Banners below the description. */
  children: ReactNode;
}

/** The group's photo, name and description, with buttons to change them. */
export function GroupIntro({ group, mayEdit, isBusy, run, children }: GroupIntroProps) {
  const t = useT();
  const styles = useGroupStyles();
  const updateInfo = useGroupStore((state) => state.updateInfo);
  const [isEditing, setEditing] = useState(false);
  const { id, name, settings, members } = group;

  // Without a picked photo, nothing is sent. Picking and saving are one action, so an error in
  // either of them is reported as a failed photo change.
  async function changePhoto() {
    const avatarData = await pickAvatarDataUri();
    if (avatarData) await updateInfo(id, { avatarData });
  }
  const onChangePhoto = () => run('groups.photoFailed', changePhoto);

  const picture = <EntityAvatar name={name} dataUri={settings.avatarData} size={96} icon="users" />;
  const avatar = mayEdit ? <PhotoButton onPress={onChangePhoto}>{picture}</PhotoButton> : picture;

  // The right is checked again here because it can be lost while the form is open, for example
  // when the person is demoted. The form then gives way to the plain view.
  if (isEditing && mayEdit)
    return (
      <>
        <View style={styles.hero}>{avatar}</View>
        <InfoForm group={group} isBusy={isBusy} run={run} onDone={() => setEditing(false)} />
        {children}
      </>
    );
  return (
    <>
      <Hero avatar={avatar} name={name} description={settings.description}>
        <Pill icon="users" label={t('groups.groupMembers', { count: members.length })} />
      </Hero>
      {children}
      {mayEdit && (
        <>
          <Row icon="edit" label={t('groups.editInfo')} onPress={() => setEditing(true)} />
          <Row icon="image" label={t('groups.changePhoto')} onPress={onChangePhoto} />
          {!!settings.avatarData && (
            <Row
              icon="trash"
              label={t('groups.removePhoto')}
              onPress={() => run('groups.photoFailed', () => updateInfo(id, { clearAvatar: true }))}
            />
          )}
        </>
      )}
    </>
  );
}

type InfoFormProps = Pick<GroupIntroProps, 'group' | 'isBusy' | 'run'> & { onDone: () => void };

function InfoForm({ group, isBusy, run, onDone }: InfoFormProps) {
  const t = useT();
  // Fields that the person has not changed are not sent, because somebody else may have changed
  // them.
  const [before] = useState({ name: group.name, description: group.settings.description ?? '' });
  // The fields start from the values at opening and are not tied to the group afterwards, so a
  // live reload does not overwrite what the person is typing.
  const [name, setName] = useState(before.name);
  const [description, setDescription] = useState(before.description);

  // If the update fails, the lines after it don't run, and the form stays open with the typed
  // text. After a success, the form closes first and doesn't wait for the chat list, which is
  // reloaded because it shows the group's name too.
  async function save() {
    await useGroupStore.getState().updateInfo(group.id, {
      name: ifChanged(cleanName(name), before.name),
      description: ifChanged(description.trim(), before.description),
    });
    onDone();
    await reloadChatList();
  }

  return (
    <View style={own.form}>
      <TextField
        aria-label={t('groups.namePlaceholder')}
        placeholder={t('groups.namePlaceholder')}
        value={name}
        onChangeText={setName}
        maxLength={group.community?.isAnnouncements ? 48 : 64}
        autoFocus
      />
      <TextField
        multiline
        aria-label={t('channels.description')}
        placeholder={t('groups.descriptionPlaceholder')}
        value={description}
        onChangeText={setDescription}
        maxLength={512}
      />
      <View style={own.buttons}>
        <Button
          label={t('common.cancel')}
          variant="secondary"
          size="md"
          onPress={onDone}
          style={own.button}
        />
        <Button
          label={t('common.save')}
          size="md"
          disabled={!cleanName(name) || isBusy}
          onPress={() => run('groups.saveFailed', save)}
          style={own.button}
        />
      </View>
    </View>
  );
}

/**
 * Undefined marks a field as unchanged. If the name stays "Hikers" and the description goes from
 * "Rocks" to "Peaks", the name becomes undefined and only "Peaks" is a new value. A cleared
 * description differs from "Rocks", so it counts as a change and is sent as empty text.
 */
const ifChanged = (text: string, before: string) => (text === before ? undefined : text);

const own = StyleSheet.create({
  form: { gap: 10, paddingHorizontal: 16, paddingBottom: 10 },
  buttons: { flexDirection: 'row', gap: 10 },
  button: { flex: 1 },
});
