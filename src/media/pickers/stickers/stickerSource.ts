import { BUNDLED_STICKER_ASSETS } from './bundledStickerAssets';
import { stickerKey } from './stickerPacks';
import { customStickerFile } from './stickerService';
import type { StickerItem } from './stickerStore';

/** The picture of a sticker, or undefined if this version of the app doesn't have it. */
export const stickerSource = (item: StickerItem) =>
  item.kind === 'bundled'
    ? BUNDLED_STICKER_ASSETS[stickerKey(item)]
    : customStickerFile(item.id).uri;
