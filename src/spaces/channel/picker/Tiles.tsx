/*
 * Draws the square or sized cells of the GIF and sticker pickers. One kind of tile starts from a
 * provider's search result and turns it into sendable media, the other starts from media the
 * device already has. Both hand over to a shared tile that handles the press to send, the long
 * press to change the favourite, the hover frame and the star. The favourite state comes from the
 * media shelf, so tiles for the same media follow the same source.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '@/i18n/translate';
import type { GifItem } from '@/media/pickers/gifs/gifPage';
import { cellKeys } from '@/media/pickers/gridKeys';
import { Picture } from '@/platform/media/Picture';
import { Icon } from '@/ui/icons/Icon';
import { canHover } from '@/ui/useLayout';
import { Hoverable } from '../../kit/Hoverable';
import { spacesStyles } from '../../kit/tokens';
import type { SpaceMedia } from '../../model/spaceMedia';
import { MediaFill } from '../media/MediaFill';
import { useMediaShelf } from '../media/mediaShelf';
import { originalUrl, rememberSigned } from '../media/signedMedia';
import { useIsStill } from '../media/useIsStill';
import type { Size } from './Masonry';

interface TileProps {
  size: Size;
  onSend: (media: SpaceMedia) => void;
}

/** A GIF or sticker found by the provider. */
export function ResultTile({
  item,
  kind,
  size,
  onSend,
}: TileProps & { item: GifItem; kind: 'gif' | 'sticker' }) {
  const isStill = useIsStill();
  // The address without its signature parts identifies the media. A result for which none can be
  // made gets no tile.
  const url = originalUrl(item.sendUri);
  if (!url) return null;
  // The size of the file that is sent wins. The item's own size steps in when that is missing or
  // 0, because || also skips 0.
  const media = {
    kind,
    url,
    width: item.sendWidth || item.width,
    height: item.sendHeight || item.height,
  };
  // The signed address is recorded under the plain one before onSend runs, so it is already there
  // for whatever onSend sets off.
  const send = () => {
    rememberSigned(url, item.sendUri);
    onSend(media);
  };
  return (
    <Tile media={media} label={item.title} size={size} onSend={send}>
      <Picture
        source={item.previewUri}
        fit={kind === 'gif' ? 'cover' : 'contain'}
        still={isStill}
      />
    </Tile>
  );
}

/** A GIF or sticker that the device knows: a favourite, a recent one, or a sticker of the app. */
export function ShelfTile({ media, ...tile }: TileProps & { media: SpaceMedia }) {
  // An id such as "happy-cat" is read out as "happy cat". Other media have no text to offer, and
  // the empty label makes the shared tile use a general name.
  const label = media.kind === 'halu-sticker' ? media.id.replaceAll('-', ' ') : '';
  return (
    <Tile media={media} label={label} {...tile}>
      <MediaFill media={media} />
    </Tile>
  );
}

/**
 * The star is a sibling of the large press area and not a child of it, so pressing the star does
 * not also send the media.
 */
function Tile({
  media,
  label,
  size,
  onSend,
  children,
}: TileProps & { media: SpaceMedia; label: string; children: ReactNode }) {
  const t = useT();
  const styles = useStyles();
  const [isHovered, setHovered] = useState(false);
  // Asked inside the selector, so the tile updates when the shelf changes, also when the change
  // came from another tile.
  const isFavorite = useMediaShelf((shelf) => shelf.isFavorite(media));
  const toggleFavorite = useMediaShelf((shelf) => shelf.toggleFavorite);
  const isGif = media.kind === 'gif';

  return (
    <View
      onPointerEnter={() => setHovered(canHover())}
      onPointerLeave={() => setHovered(false)}
      style={size}
    >
      <Hoverable
        aria-label={label || (isGif ? 'GIF' : t('stickers.sticker'))}
        {...cellKeys}
        onPress={() => onSend(media)}
        onLongPress={() => toggleFavorite(media)}
        style={[styles.tile, isGif && styles.gif]}
      >
        <View style={[styles.picture, !isGif && styles.sticker]}>{children}</View>
        {isGif && isHovered && <View style={styles.frame} />}
      </Hoverable>
      {/* On touch screens, the star shows that the long press has worked. */}
      {(isHovered || isFavorite) && (
        <Hoverable
          aria-label={t(isFavorite ? 'spaces.media.removeFavorite' : 'spaces.media.addFavorite')}
          {...cellKeys}
          onPress={() => toggleFavorite(media)}
          hoverStyle={{}}
          style={styles.star}
        >
          <Icon
            name={isFavorite ? 'starFilled' : 'star'}
            size={15}
            color={isFavorite ? '#FFD45C' : '#FFFFFF'}
          />
        </Hoverable>
      )}
    </View>
  );
}

/**
 * The picture ignores pointer events, so presses land on the tile around it. The frame is drawn
 * after the picture and lies over it, which keeps the layout still on hover.
 */
const useStyles = spacesStyles((S) => ({
  tile: { flex: 1, borderRadius: 8, overflow: 'hidden', outlineOffset: 1 },
  gif: { backgroundColor: S.bg3 },
  picture: { flex: 1, pointerEvents: 'none' },
  sticker: { margin: 5 },
  frame: { ...StyleSheet.absoluteFill, borderRadius: 8, borderWidth: 2, borderColor: S.accent },
  star: {
    position: 'absolute',
    top: 4,
    right: 4,
    width: 26,
    height: 26,
    borderRadius: 13,
    backgroundColor: 'rgba(0,0,0,0.6)',
    alignItems: 'center',
    justifyContent: 'center',
  },
}));
