/*
 * Asks for the device's position as soon as the form opens, and lets the person send it with a
 * name of their own. The form is locating, has a position or shows an error, and all of this
 * follows from `position` and `error`. Retrying only clears the error, which makes the form locate
 * again. Sending is possible once there is a position.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { friendlyError } from '@/core/backend';
import type { LocationCard } from '@/core/storage/messageExt';
import { useT } from '@/i18n/translate';
import { coordinatesText } from '@/messages/cards/location';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { Spinner } from '@/ui/Spinner';
import { TextField } from '@/ui/TextField';
import { attachmentService } from '../cards/attachmentService';
import { ErrorLine } from '../forms/ErrorLine';
import { Remark } from '../forms/Remark';
import { type CardComposerProps, ComposerSheet } from './ComposerSheet';

export function LocationComposer({ conversationId, replyTo, ...sheet }: CardComposerProps) {
  const t = useT();
  const { c, type } = useTheme();
  const styles = useStyles();
  const [name, setName] = useState('');
  const [position, setPosition] = useState<LocationCard | null>(null);
  const [error, setError] = useState<string | null>(null);
  // Derived instead of stored, so it can't contradict the other two. Both are null at first, which
  // means that locating starts at once.
  const isLocating = !position && !error;

  // Runs on opening and again when a retry turns `isLocating` back to true. Either result turns it
  // false, and the effect then returns early. It depends on nothing else, so typing a name doesn't
  // request the position again.
  useEffect(() => {
    if (!isLocating) return;
    attachmentService
      .currentLocation()
      .then(setPosition, (failure) => setError(friendlyError(failure)));
  }, [isLocating]);

  // `send` is null until there is a position, which disables the button. `name` comes after the
  // spread, so the typed name, even an empty one, replaces any name in `position`.
  return (
    <ComposerSheet
      {...sheet}
      title={t('attach.sendLocation')}
      sendLabel={t('attach.sendCurrent')}
      send={
        position &&
        (() => attachmentService.sendLocation(conversationId, { ...position, name }, replyTo))
      }
    >
      <View style={styles.box}>
        {isLocating && <Spinner color={c.accent} />}
        {position && <Icon name="mapPin" color={c.accentText} />}
        <View style={styles.texts}>
          {isLocating && <Text style={type.bodyMuted}>{t('attach.locating')}</Text>}
          {position && (
            <>
              <Text style={type.name}>{t('attach.currentLocation')}</Text>
              {position.address && <Text style={type.bodyMuted}>{position.address}</Text>}
              <Text style={type.caption}>{coordinatesText(position)}</Text>
            </>
          )}
          <ErrorLine text={error} />
        </View>
        {error && (
          <IconButton icon="refresh" label={t('common.retry')} onPress={() => setError(null)} />
        )}
      </View>
      <TextField
        label={t('attach.placeName')}
        placeholder={t('attach.placeNamePlaceholder')}
        maxLength={128}
        value={name}
        onChangeText={setName}
      />
      <Remark icon="lock">{t('attach.locationPrivacy')}</Remark>
    </ComposerSheet>
  );
}

/**
 * The minimum height limits how much the box changes when the spinner gives way to the result.
 * `texts` takes the free width, which puts the retry button at the far edge.
 */
const useStyles = makeStyles((c) => ({
  box: {
    minHeight: 76,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 14,
    borderRadius: 16,
    backgroundColor: c.tint2,
  },
  texts: { flex: 1, gap: 2 },
}));
