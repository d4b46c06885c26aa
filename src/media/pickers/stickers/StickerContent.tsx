/*
 * Shows the sticker of a message, either from the app's bundled pictures or from the decrypted
 * attachment. A sticker with a `ref` is looked up by its key and loads nothing, while one without
 * it goes through `useDecryptedUri`. Until there is a picture, the placeholder shows an error with
 * a retry, the sticker's emoji or a spinner. A tap retries after an error, and otherwise offers to
 * keep the sticker.
 */
import { Text, View } from 'react-native';
import { currentSession } from '@/core/auth/session';
import { friendlyError } from '@/core/backend';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { t as translate, useT } from '@/i18n/translate';
import { useDecryptedUri } from '@/media/useDecryptedUri';
import { Picture } from '@/platform/media/Picture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { confirmAction, notify } from '@/ui/dialogs';
import { Icon } from '@/ui/icons/Icon';
import { useReducedMotion } from '@/ui/motion/engine';
import { Pressy } from '@/ui/Pressy';
import { Spinner } from '@/ui/Spinner';
import { BUNDLED_STICKER_ASSETS } from './bundledStickerAssets';
import { offerFavourite } from './offerFavourite';
import { findBundledSticker, stickerKey } from './stickerPacks';
import { stickerService } from './stickerService';

export const STICKER_DISPLAY_SIZE = 160;

interface StickerContentProps {
  message: MessageRecord;
  onLongPress?: () => void;
}

/** The sticker of a message. A tap offers to save it. */
export function StickerContent({ message, onLongPress }: StickerContentProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const isStill = useReducedMotion();
  const sticker = message.ext?.t === 'sticker' ? message.ext : undefined;
  const ref = sticker?.ref;
  // Hooks must run on each render, so a bundled sticker passes undefined instead of skipping the
  // call.
  const { uri, error, retry } = useDecryptedUri(ref ? undefined : message.media);
  // A key that this app doesn't have gives undefined, so the emoji takes the place of the picture.
  const source = ref ? BUNDLED_STICKER_ASSETS[stickerKey(ref)] : uri;

  return (
    <Pressy
      onPress={() => (error ? retry() : offerToKeep(message))}
      onLongPress={onLongPress}
      delayLongPress={280}
      aria-label={`${t('stickers.sticker')} ${sticker?.emoji ?? ''}`}
      scaleTo={0.94}
      style={styles.sticker}
    >
      {source ? (
        <Picture source={source} fit="contain" still={isStill} />
      ) : (
        <View style={styles.placeholder}>
          {error ? (
            <>
              <Icon name="info" size={24} color={c.danger} />
              <Text style={styles.retry}>{t('thread.tapRetry')}</Text>
            </>
          ) : ref ? (
            <Text style={styles.emoji}>{sticker.emoji ?? '🙂'}</Text>
          ) : (
            <Spinner color={c.accent} />
          )}
        </View>
      )}
    </Pressy>
  );
}

/** Offers to add a sticker of the app to the favourites, or to save another person's sticker. */
function offerToKeep(message: MessageRecord): void {
  const session = currentSession();
  if (!session) return;
  const ref = message.ext?.t === 'sticker' ? message.ext.ref : undefined;
  // Three outcomes: a known `ref` is offered as a favourite, and an attachment from another person
  // is offered for saving. A `ref` that isn't found leads to nothing, because the second branch
  // requires that there is no `ref`.
  const bundled = ref && findBundledSticker(ref);
  if (bundled) {
    offerFavourite(session.userId, { kind: 'bundled', ...bundled });
  } else if (!ref && !message.isOwn && message.media) {
    confirmAction({
      title: translate('stickers.sticker'),
      message: translate('stickers.saveQ'),
      confirmLabel: translate('stickers.save'),
      // Saving starts only once the person confirms.
      onConfirm: () => save(message),
    });
  }
}

/**
 * Reports success and failure itself, because `onConfirm` is called without anyone waiting for the
 * promise.
 */
async function save(message: MessageRecord): Promise<void> {
  try {
    await stickerService.saveReceived(message);
    notify(translate('thread.savedTitle'), translate('stickers.saved'));
  } catch (error) {
    notify(translate('stickers.saveFailed'), friendlyError(error));
  }
}

const useStyles = makeStyles((c, type) => ({
  sticker: { width: STICKER_DISPLAY_SIZE, height: STICKER_DISPLAY_SIZE, borderRadius: 24 },
  placeholder: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    borderRadius: 24,
    backgroundColor: c.tint2,
  },
  retry: type.caption,
  emoji: { fontSize: 72, lineHeight: 90 },
}));
