/*
 * Edits the general settings of a space: name, description, accent, discovery, system channel and
 * default notifications. Name and description are collected as edits and sent together by the save
 * button, while the other settings go to the backend as soon as they are changed. Those controls
 * read their value from the space itself, so they show a new choice only when the space passed in
 * has changed. Without the right to manage the space, the same page is shown read-only.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import type { SpacePatch } from '../backend/spacesBackend';
import { AccentChoice } from '../kit/AccentChoice';
import { Button } from '../kit/Button';
import { ChipChoice } from '../kit/ChipChoice';
import { Field } from '../kit/Field';
import { Ico } from '../kit/Ico';
import { SectionLabel } from '../kit/SectionLabel';
import { SpaceIcon } from '../kit/SpaceIcon';
import { ToggleRow } from '../kit/ToggleRow';
import { useS } from '../kit/tokens';
import { has, P } from '../model/permissions';
import type { Space } from '../model/space';
import { useBasePerms, useSpaceData } from '../state/selectors';
import { run, saveSpace } from './adminActions';
import { useAdminStyles } from './adminStyles';
import { SectionPage } from './SectionPage';
import { useEdits } from './useEdits';

export function Overview({ space }: { space: Space }) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  // Offered below as choices for the system channel, reduced to text channels, so a category or
  // another type cannot be picked.
  const { channels } = useSpaceData(space.id);
  // One flag locks the whole page. The save button is hidden by it too, so edits left over from
  // before the right was lost cannot be sent from here.
  const disabled = !has(useBasePerms(space.id), P.MANAGE_SPACE);
  // The stored values are the base of the edits. A space without a description counts as having an
  // empty one, which gives the field a string to show. The second argument receives the changes
  // and passes them on to saveSpace.
  const { shown, isChanged, isSaving, edit, save } = useEdits(
    { name: space.name, description: space.description ?? '' },
    (changes) => saveSpace(space.id, changes, t('spaces.set.saved')),
  );
  // These include unsaved typing, so the letters or label that the icon draws from the name can
  // follow the field before anything is saved.
  const { name, description } = shown;
  // Decides the icon and texts of the mode card, and leaves out the discovery toggle for a private
  // space. The mode itself cannot be changed on this page.
  const isPrivate = space.mode === 'private';
  // For settings that take effect with one press. Each caller passes only its own field, so a
  // press does not send unsaved name or description text along. No success message is passed,
  // unlike in the save above.
  const update = (patch: SpacePatch) => run((backend) => backend.updateSpace(space.id, patch));

  return (
    <SectionPage>
      <Text role="heading" style={styles.heading}>
        {t('spaces.set.overviewTitle')}
      </Text>
      <View style={[styles.line, { gap: 16 }]}>
        <SpaceIcon name={name} url={space.iconUrl} accent={space.accent} size={80} active />
        <View style={[styles.close, { flexShrink: 1 }]}>
          <SectionLabel>{t('spaces.set.accent')}</SectionLabel>
          <AccentChoice
            accent={space.accent}
            disabled={disabled}
            onChange={(accent) => update({ accent })}
          />
        </View>
      </View>
      <Field
        label={t('spaces.set.name')}
        value={name}
        maxLength={100}
        readOnly={disabled}
        onChangeText={(text) => edit({ name: text })}
      />
      <Field
        label={t('spaces.set.description')}
        placeholder={t('spaces.set.descriptionPh')}
        value={description}
        multiline
        maxLength={1000}
        readOnly={disabled}
        onChangeText={(text) => edit({ description: text })}
      />
      {isChanged && !disabled && (
        <Button
          title={t('spaces.set.saveChanges')}
          style={styles.start}
          loading={isSaving}
          onPress={save}
        />
      )}
      <View style={styles.card}>
        <View style={styles.line}>
          <Ico
            name={isPrivate ? 'lock-closed' : 'globe-outline'}
            color={isPrivate ? S.success : S.accentLight}
          />
          <Text style={styles.name}>
            {t(isPrivate ? 'spaces.set.privateTitle' : 'spaces.set.communityTitle')}
          </Text>
        </View>
        <Text style={styles.muted}>
          {t(isPrivate ? 'spaces.set.privateBody' : 'spaces.set.communityBody')}
        </Text>
        {!isPrivate && (
          <ToggleRow
            title={t('spaces.set.discover')}
            description={t('spaces.set.discoverDesc')}
            value={space.isDiscoverable}
            disabled={disabled}
            onChange={(isDiscoverable) => update({ isDiscoverable })}
          />
        )}
      </View>
      <ChipChoice
        label={t('spaces.set.systemChannel')}
        options={channels
          .filter(({ type }) => type === 'text')
          .map(({ id, name }) => ({ value: id, label: `# ${name}` }))}
        value={space.systemChannelId}
        disabled={disabled}
        onChange={(systemChannelId) => update({ systemChannelId })}
      />
      <ChipChoice
        label={t('spaces.set.defaultNotif')}
        options={[
          { value: 0, label: t('spaces.set.allMessages') },
          { value: 1, label: t('spaces.set.onlyMentions') },
        ]}
        value={space.defaultNotifications}
        disabled={disabled}
        onChange={(defaultNotifications) => update({ defaultNotifications })}
      />
    </SectionPage>
  );
}
