/*
 * Gives the media of a message its box, its label and its substitute when it can't be shown.
 * Bundled stickers go through `MediaFill`. For other media, `ProviderView` gets the signed address
 * itself, because it has to tell loading from failure, and passes it to `SignedFill`.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { findBundledSticker } from '@/media/pickers/stickers/stickerPacks';
import { Ico } from '../../kit/Ico';
import { spacesStyles, useS } from '../../kit/tokens';
import type { SpaceMedia } from '../../model/spaceMedia';
import { fitBox } from './fitBox';
import { MediaFill, type ProviderMedia, SignedFill } from './MediaFill';
import { useSignedMedia } from './signedMedia';
import { useIsStill } from './useIsStill';

/** The GIF or sticker of a message. */
export function SpaceMediaView({ media }: { media: SpaceMedia }) {
  const t = useT();
  const styles = useStyles();
  // The key ties the state to the address. Without it, a picture that failed would leave the next
  // one marked as broken too.
  if (media.kind !== 'halu-sticker') return <ProviderView key={media.url} media={media} />;
  // The sticker comes from a newer version of the app.
  if (!findBundledSticker(media)) return <Text style={styles.note}>{t('stickers.sticker')}</Text>;
  return (
    <View role="img" aria-label={t('stickers.sticker')} style={styles.sticker}>
      <MediaFill media={media} />
    </View>
  );
}

function ProviderView({ media }: { media: ProviderMedia }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const isStill = useIsStill();
  // Null means that the media is unavailable. Any other empty value means that it is still
  // loading, and the box is then drawn without content.
  const signed = useSignedMedia(media.url);
  // Set when the picture fails to load although its address was signed.
  const [isBroken, setBroken] = useState(false);
  const isGif = media.kind === 'gif';

  if (signed === null || isBroken)
    return (
      <View style={styles.missing}>
        <Ico name="image" size={16} color={S.text3} />
        <Text style={styles.note}>{t(`spaces.media.${media.kind}Unavailable`)}</Text>
      </View>
    );
  // The box has its size before the media arrives, so the messages around it don't jump. A GIF of
  // 640 by 480 is scaled by 0.5 to 320 by 240, and one of 100 by 50 grows by at most 1.6, to 160
  // by 80. The badge marks a GIF that is held still.
  return (
    <View
      role="img"
      aria-label={isGif ? 'GIF' : t('stickers.sticker')}
      style={isGif ? [styles.gif, fitBox(media.width, media.height, 320, 300)] : styles.sticker}
    >
      {signed && <SignedFill media={media} signed={signed} onError={() => setBroken(true)} />}
      {signed && isGif && isStill && <Text style={styles.badge}>GIF</Text>}
    </View>
  );
}

// Media ignores taps, so that they reach the message. A video would otherwise swallow them.
const useStyles = spacesStyles((S) => ({
  sticker: { width: 160, height: 160, pointerEvents: 'none' },
  gif: {
    maxWidth: '100%',
    borderRadius: 10,
    overflow: 'hidden',
    backgroundColor: S.bg3,
    pointerEvents: 'none',
  },
  badge: {
    position: 'absolute',
    left: 8,
    bottom: 8,
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: 6,
    backgroundColor: 'rgba(0,0,0,0.6)',
    color: '#FFFFFF',
    fontSize: 11,
    fontWeight: '800',
    letterSpacing: 0.6,
  },
  missing: {
    paddingHorizontal: 10,
    paddingVertical: 8,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: S.border,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  note: { color: S.text3, fontSize: 13 },
}));
