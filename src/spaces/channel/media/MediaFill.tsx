/*
 * Draws a GIF or sticker to fill its parent. Bundled stickers come from the app's own assets,
 * while other media first needs a signed address from `useSignedMedia`. `SignedFill` can also be
 * used directly by a caller that already has that address and wants to hear of errors.
 */
import { BUNDLED_STICKER_ASSETS } from '@/media/pickers/stickers/bundledStickerAssets';
import { stickerKey } from '@/media/pickers/stickers/stickerPacks';
import { LoopingVideo } from '@/platform/media/LoopingVideo';
import { Picture } from '@/platform/media/Picture';
import type { SpaceMedia } from '../../model/spaceMedia';
import { useSignedMedia } from './signedMedia';
import { useIsStill } from './useIsStill';

export type ProviderMedia = Exclude<SpaceMedia, { kind: 'halu-sticker' }>;

/** Fills its parent with a GIF or sticker. Empty while the media is loading or missing. */
export function MediaFill({ media }: { media: SpaceMedia }) {
  const isStill = useIsStill();
  if (media.kind !== 'halu-sticker') return <ProviderFill media={media} />;
  // A sticker without a bundled asset gives no picture, and nothing is drawn.
  const picture = BUNDLED_STICKER_ASSETS[stickerKey(media)];
  return picture ? <Picture source={picture} fit="contain" still={isStill} /> : null;
}

function ProviderFill({ media }: { media: ProviderMedia }) {
  const signed = useSignedMedia(media.url);
  return signed ? <SignedFill media={media} signed={signed} /> : null;
}

interface SignedFillProps {
  media: ProviderMedia;
  signed: string;
  onError?: () => void;
}

export function SignedFill({ media, signed, onError }: SignedFillProps) {
  const isStill = useIsStill();
  const fit = media.kind === 'gif' ? 'cover' : 'contain';
  // The type is read from the original address, with or without a query, as in `a.mp4?x=1`. The
  // key mounts the video anew when `isStill` changes. `onError` reaches pictures only.
  return /\.mp4($|\?)/i.test(media.url) ? (
    <LoopingVideo key={String(isStill)} uri={signed} fit={fit} still={isStill} />
  ) : (
    <Picture source={signed} fit={fit} still={isStill} onError={onError} />
  );
}
