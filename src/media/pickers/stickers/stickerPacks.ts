/*
 * Holds the catalogue of bundled stickers and looks them up by pack and id. Each pack is written
 * as a compact text, which is parsed once when the module loads. The resulting pack and id also
 * form the key under which the picture is found.
 */
import type { StickerRef } from '@/messages/cards/extensionPayload';

/** A sticker that comes with the app. */
export interface BundledSticker extends StickerRef {
  /** Shown where the sticker has no picture. */
  emoji: string;
}

/**
 * The id doubles as a tab id in the picker, so it must differ from "klipy", "recent", "favourites"
 * and "mine".
 */
export interface StickerPack {
  id: string;
  title: string;
  stickers: BundledSticker[];
}

/** Messages contain only the pack and id of a sticker, so these must never change or be removed. */
export const STICKER_PACKS: readonly StickerPack[] = [
  pack(
    'halu-words',
    'Desi Talk',
    `hello 👋, namaste 🙏, thank-you 🙏, dhanyavaad 🙏, good-morning 🌅, good-night 🌙, lol 😂, ok 👌,
    miss-you 🥺, love-you ❤️, congrats 🎉, happy-birthday 🎂, on-my-way 🏃, busy ⏳, sorry 🙇, wow 😮,
    kya-baat 👏, arey-wah 🤩, chalo 🚶, bas-kar 🙅`,
  ),
  pack(
    'halu-critters',
    'Halu Critters',
    `cat-love 😻, cat-lol 😹, dog-happy 🐶, dog-sad 🥺, panda-hi 🐼, panda-sleepy 😴, bunny-wow 🐰,
    fox-wink 🦊, bear-blush 🐻, frog-ok 🐸, pig-party 🐷, chick-yay 🐥, koala-hug 🐨, cat-angry 😾,
    dog-cool 😎, bunny-love 🥰`,
  ),
  pack(
    'halu-faces',
    'Halu Faces',
    `grin 😀, joy 😂, love 😍, wink 😜, cool 😎, wow 😮, sad 😢, cry 😭, angry 😠, think 🤔, sleepy 😴,
    party 🥳, blush 😊, kiss 😘, sweat 😅, starstruck 🤩`,
  ),
  pack(
    'halu-things',
    'Halu Things',
    `heart ❤️, broken-heart 💔, fire 🔥, star ⭐, rocket 🚀, coffee ☕, pizza 🍕, gift 🎁, cake 🎂,
    balloon 🎈, zap ⚡, check ✅, sun ☀️, moon 🌙, halu-shield 🔒, sparkles ✨`,
  ),
];

/**
 * For example "halu-faces/grin", the form of the keys in BUNDLED_STICKER_ASSETS.
 */
export const stickerKey = ({ pack, id }: StickerRef): string => `${pack}/${id}`;

/**
 * Gives null for an unknown pack as well as for an unknown id within a known pack.
 */
export function findBundledSticker(ref: StickerRef): BundledSticker | null {
  const stickers = STICKER_PACKS.find(({ id }) => id === ref.pack)?.stickers;
  return stickers?.find(({ id }) => id === ref.id) ?? null;
}

/**
 * Must stay a function declaration: STICKER_PACKS calls it further up, before a const would have
 * its value.
 */
function pack(packId: string, title: string, list: string): StickerPack {
  const stickers = list.split(',').map((entry) => {
    // Trimming removes the line breaks of the list, then " grin 😀" splits into "grin" and "😀".
    // Neither part may contain a space or a comma.
    const [id = '', emoji = ''] = entry.trim().split(' ');
    return { pack: packId, id, emoji };
  });
  return { id: packId, title, stickers };
}
