/*
 * Edits the basic settings of a channel or category in two ways. Name and topic are collected as a
 * draft by `useEdits` and sent together when the save button is pressed. The other controls send
 * their change at once through `update` and show what `channel` holds. The channel's kind and type
 * decide which controls appear.
 */
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import type { ChannelPatch } from '../backend/spacesBackend';
import { Button } from '../kit/Button';
import { ChipChoice } from '../kit/ChipChoice';
import { Field } from '../kit/Field';
import { ToggleRow } from '../kit/ToggleRow';
import { DEFAULT_BITRATE, type SpaceChannel } from '../model/channel';
import { has, P } from '../model/permissions';
import { useChannelPerms } from '../state/selectors';
import { run, saveChannel } from './adminActions';
import { kindOf } from './adminRules';
import { useAdminStyles } from './adminStyles';
import { useEdits } from './useEdits';

/**
 * Seconds with their labels. The choice for 0 is added while rendering, because its label is
 * translated.
 */
const SLOW_MODES = [
  [5, '5s'],
  [10, '10s'],
  [30, '30s'],
  [60, '1m'],
  [300, '5m'],
  [900, '15m'],
  [3600, '1h'],
] as const;
/**
 * 0 stands for no limit: `value || '∞'` replaces it in the label, while the number itself is what
 * gets sent.
 */
const USER_LIMITS = [0, 2, 4, 5, 8, 10, 25, 99];
/**
 * In bits per second, so 64_000 is labelled "64 kbps".
 */
const BITRATES = [32_000, 64_000, 96_000].map((value) => ({
  value,
  label: `${value / 1000} kbps`,
}));

export function ChannelOverview({ channel }: { channel: SpaceChannel }) {
  const t = useT();
  const styles = useAdminStyles();
  // Without this permission the settings stay visible, but the fields are read-only, the choices
  // are disabled and the save button is hidden.
  const disabled = !has(useChannelPerms(channel.spaceId, channel.id), P.MANAGE_CHANNELS);
  // A missing topic becomes an empty string, so the field has a text to show and to compare edits
  // with.
  const { shown, isChanged, isSaving, edit, save } = useEdits(
    { name: channel.name, topic: channel.topic ?? '' },
    (changes) => saveChannel(channel, changes, t('spaces.chset.saved')),
  );
  const { name, topic } = shown;
  // The kind alone is not enough below. Slow mode needs the text kind but excludes forums, and the
  // switch for required tags depends on the forum type.
  const kind = kindOf(channel);
  const isForum = channel.type === 'forum';
  // Sends just the changed setting. Nothing is remembered here, so a control shows the new value
  // once `channel` has it.
  const update = (patch: ChannelPatch) =>
    run((backend) => backend.updateChannel(channel.id, patch));

  // Settings that were never stored fall back to a shown value: slow mode and user limit to 0, the
  // bitrate to `DEFAULT_BITRATE`, and the switches to off, because they compare with `true`.
  return (
    <>
      <Field
        label={t(kind === 'category' ? 'spaces.ui.categoryName' : 'spaces.ui.channelName')}
        value={name}
        maxLength={100}
        readOnly={disabled}
        onChangeText={(text) => edit({ name: text })}
      />
      {kind !== 'category' && (
        <Field
          label={t('spaces.chset.topic')}
          placeholder={t('spaces.chset.topicPh')}
          value={topic}
          multiline
          maxLength={1024}
          readOnly={disabled}
          onChangeText={(text) => edit({ topic: text })}
        />
      )}
      {!disabled && isChanged && (
        <Button
          title={t('spaces.chset.saveChanges')}
          style={styles.start}
          loading={isSaving}
          onPress={save}
        />
      )}
      {kind === 'text' && !isForum && (
        <>
          <ChipChoice
            label={t('spaces.chset.slowmode')}
            options={[[0, t('spaces.chset.off')] as const, ...SLOW_MODES].map(([value, label]) => ({
              value: Number(value),
              label,
              spoken: t('spaces.chset.slowmodeA11y', { value: label }),
            }))}
            value={channel.slowmodeSec ?? 0}
            disabled={disabled}
            onChange={(slowmodeSec) => update({ slowmodeSec })}
          />
          <Text style={styles.muted}>{t('spaces.chset.slowmodeDesc')}</Text>
        </>
      )}
      {kind === 'text' && (
        <ToggleRow
          title={t('spaces.chset.ageRestricted')}
          description={t('spaces.chset.ageRestrictedDesc')}
          value={channel.nsfw === true}
          disabled={disabled}
          onChange={(nsfw) => update({ nsfw })}
        />
      )}
      {isForum && (
        <ToggleRow
          title={t('spaces.chset.requireTags')}
          description={t('spaces.chset.requireTagsDesc')}
          value={channel.requireTag === true}
          disabled={disabled}
          onChange={(requireTag) => update({ requireTag })}
        />
      )}
      {kind === 'voice' && (
        <>
          <ChipChoice
            label={t('spaces.chset.userLimit')}
            options={USER_LIMITS.map((value) => ({
              value,
              label: String(value || '∞'),
              spoken: t('spaces.chset.limitA11y', { count: value }),
            }))}
            value={channel.userLimit ?? 0}
            disabled={disabled}
            onChange={(userLimit) => update({ userLimit })}
          />
          <ChipChoice
            label={t('spaces.chset.bitrate')}
            options={BITRATES}
            value={channel.bitrate ?? DEFAULT_BITRATE}
            disabled={disabled}
            onChange={(bitrate) => update({ bitrate })}
          />
        </>
      )}
    </>
  );
}
