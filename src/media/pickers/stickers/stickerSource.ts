import { BUNDLED_STICKER_ASSETS } from './bundledStickerAssets';
import { stickerKey } from './stickerPacks';
import { customStickerFile } from './stickerService';
import type { StickerItem } from './stickerStore';

/** The picture of a sticker; undefined for one that this version of the app does not have. */
export const stickerSource = (item: StickerItem) =>
  item.kind === 'bundled'
    ? BUNDLED_STICKER_ASSETS[stickerKey(item)]
    : customStickerFile(item.id).uri;
