/*
 * Draws the tile of a file or folder in three layers. An icon chosen from the entry's kind comes
 * first, then the picture itself if the tile is large and the entry is an image with a URL, and a
 * spinner covers both while the entry is being opened. Because the icon stays underneath, an image
 * that is still loading or has failed to load shows its icon instead of a blank tile.
 */
import { type DimensionValue, StyleSheet, View } from 'react-native';
import { Picture } from '@/platform/media/Picture';
import { Spinner } from '@/ui/Spinner';
import { Ico, type IcoName } from '../kit/Ico';
import { useS } from '../kit/tokens';
import type { SpaceFile } from '../model/message';
import type { Openable } from '../state/files/attachmentFiles';
import { useAttachmentUri } from '../state/files/useAttachmentUri';
import { kindOf } from './fileRules';

interface ThumbProps {
  entry: SpaceFile;
  height: number;
  /** Shows a square with an icon, even for images. */
  small?: boolean;
  isOpening: boolean;
}

export function Thumb({ entry, height, small, isOpening }: ThumbProps) {
  const S = useS();
  const { isFolder, url, name, enc } = entry;
  // A small tile of height 40 is 40 by 40. A large one takes its parent's full width.
  const width: DimensionValue = small ? height : '100%';

  return (
    <View style={[styles.thumb, { width, height, backgroundColor: isFolder ? S.active : S.bg0 }]}>
      <Ico
        name={iconOf(entry)}
        size={small ? 18 : Math.round(height * 0.38)}
        color={isFolder ? S.accentLight : S.text3}
      />
      {!small && url && kindOf(entry) === 'images' ? <Preview file={{ url, name, enc }} /> : null}
      {isOpening && (
        // With a background, because the icon or image below would make it nearly invisible.
        <Spinner
          color={S.accentLight}
          style={[StyleSheet.absoluteFill, { backgroundColor: S.bg0 }]}
        />
      )}
    </View>
  );
}

/** A separate component, because rendering it downloads the file. */
function Preview({ file }: { file: Openable }) {
  const { uri } = useAttachmentUri(file);
  return uri ? <Picture source={uri} fit="cover" /> : null;
}

/**
 * Has no `docs` key, so `iconOf` must rule that kind out before it looks here.
 */
const ICONS = { images: 'image', video: 'videocam', audio: 'musical-notes' } as const;

/**
 * A null kind means a folder. Only documents are told apart by MIME type, so `application/x-tar`
 * gives the archive icon.
 */
function iconOf(entry: SpaceFile): IcoName {
  const kind = kindOf(entry);
  if (!kind) return 'folder';
  if (kind !== 'docs') return ICONS[kind];
  if (entry.mime.includes('pdf')) return 'document-text';
  return /zip|compressed|tar/.test(entry.mime) ? 'archive' : 'document';
}

const styles = StyleSheet.create({
  thumb: { borderRadius: 8, overflow: 'hidden', alignItems: 'center', justifyContent: 'center' },
});
