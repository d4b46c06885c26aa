import { requireSession } from '@/core/auth/session';
import { generateUUID } from '@/core/backend';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { getDecryptedUri, uploadEncryptedBytes } from '@/media/extensionMedia';
import { middleSquare } from '@/media/middleSquare';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { squareWebp } from '@/platform/media/images';
import { mayPickFrom, pickSquarePhoto } from '@/platform/media/mediaPicker';
import { documentFolder, fileAt, type LocalFile } from '@/platform/storage/files';
import { type StickerItem, useStickerStore } from './stickerStore';

const STICKER_SIZE = 512;
const QUALITY = 0.8;

/** The folder with the stickers of all accounts. */
const folder = documentFolder.folder('halu-stickers');

/** The picture of a sticker that the person made or saved. */
export const customStickerFile = (id: string): LocalFile => folder.file(`${id}.webp`);

export const stickerService = {
  /** Makes a sticker from a photo. Returns null if the person cancels. */
  async createFromPhoto(): Promise<StickerItem | null> {
    const { userId } = requireSession();
    if (!(await mayPickFrom('library')))
      throw new Error('Allow photo library access in Settings to make stickers.');
    const photo = await pickSquarePhoto();
    if (!photo) return null;
    const middle = middleSquare(photo.width, photo.height);
    const picture = fileAt(await squareWebp(photo.uri, middle, STICKER_SIZE, QUALITY));
    const item = await addCustom(userId, picture.uri);
    await picture.delete();
    return item;
  },

  /** Saves a received sticker. Returns null if the message has no sticker with its own file. */
  async saveReceived({ messageType, media, ext }: MessageRecord): Promise<StickerItem | null> {
    if (messageType !== 'sticker' || !media) return null;
    const { userId } = requireSession();
    const emoji = ext?.t === 'sticker' ? ext.emoji : undefined;
    return addCustom(userId, await getDecryptedUri(media), emoji);
  },

  async removeCustom({ id }: StickerItem): Promise<void> {
    useStickerStore.getState().removeCustom(requireSession().userId, id);
    await customStickerFile(id)
      .delete()
      .catch(() => {}); // No list contains the sticker any more.
  },

  /** Deletes the lists of an account, and all pictures that are in no list of another account. */
  async removeAccount(userId: string): Promise<void> {
    const { persist, getState, setState } = useStickerStore;
    if (!persist.hasHydrated()) await persist.rehydrate();
    const { [userId]: _, ...accounts } = getState().accounts;
    setState({ accounts });
    const items = Object.values(accounts).flatMap(({ recents, favourites, custom }) => [
      ...recents,
      ...favourites,
      ...custom,
    ]);
    const kept = new Set(items.map(({ id }) => customStickerFile(id).name));
    const pictures = folder.list().files.filter(({ name }) => !kept.has(name));
    await Promise.all(pictures.map((picture) => picture.delete()));
  },

  /** Sends a sticker. If the message can't be delivered, it has the status "failed" in the chat. */
  async send(
    conversationId: string,
    item: StickerItem,
    replyTo?: MessageRecord | null,
  ): Promise<void> {
    const { userId, isDemo } = requireSession();
    const { send } = useMessagesStore.getState();
    if (item.kind === 'bundled') {
      const { pack, id, emoji } = item;
      await send(conversationId, { t: 'sticker', ref: { pack, id }, emoji }, { replyTo });
    } else {
      if (isDemo)
        throw new Error(
          'Custom stickers need a real account so they can be encrypted and uploaded.',
        );
      const file = customStickerFile(item.id);
      const media = await uploadEncryptedBytes(await file.read(), conversationId, {
        mimeType: 'image/webp',
        width: STICKER_SIZE,
        height: STICKER_SIZE,
      });
      await send(
        conversationId,
        { t: 'sticker', media, emoji: item.emoji },
        { mediaId: media.mediaId, localUri: file.uri, replyTo },
      );
    }
    useStickerStore.getState().addRecent(userId, item);
  },
};

async function addCustom(userId: string, uri: string, emoji?: string): Promise<StickerItem> {
  const item: StickerItem = { kind: 'custom', id: generateUUID(), emoji };
  await customStickerFile(item.id).copyFrom(uri);
  useStickerStore.getState().addCustom(userId, item);
  return item;
}
