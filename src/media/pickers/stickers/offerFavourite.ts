import { t } from '@/i18n/translate';
import { confirmAction } from '@/ui/dialogs';
import { itemKey, type StickerItem, useStickerStore } from './stickerStore';

/** Asks whether to add a sticker to the favourites, or to remove it from them. */
export function offerFavourite(userId: string, item: StickerItem): void {
  const { forUser, toggleFavourite } = useStickerStore.getState();
  const isFavourite = forUser(userId).favourites.some((other) => itemKey(other) === itemKey(item));
  confirmAction({
    title: t('stickers.sticker'),
    message: t(isFavourite ? 'stickers.removeFavouriteQ' : 'stickers.addFavouriteQ'),
    confirmLabel: t(isFavourite ? 'stickers.removeFavourite' : 'stickers.addFavourite'),
    onConfirm: () => toggleFavourite(userId, item),
  });
}
