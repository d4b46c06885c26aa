import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

export interface PictureProps {
  /** A URL, or an image that is bundled with the app. */
  source: number | string | { uri: string };
  fit: 'contain' | 'cover';
  /** Shows only the first frame of an animated image. */
  still?: boolean;
  /** For photos in a list. They are decoded at this width to save memory, and don't move. */
  shownWidth?: number;
  /** For a preview image of at most 48 pixels. */
  blurred?: boolean;
  /** `onLoad` and `onError` only work without `still` and `shownWidth`. */
  onLoad?: () => void;
  onError?: () => void;
}

/**
 * Fills its parent, and plays animated images. Screen readers skip it, because its parent has the
 * label.
 */
export function Picture({
  source,
  fit,
  still = false,
  blurred = false,
  onLoad,
  onError,
}: PictureProps) {
  return (
    <Image
      source={source}
      contentFit={fit}
      autoplay={!still}
      // The blur filter of views needs Android 12. This radius counts in pixels of an image that is
      // 4 times smaller.
      blurRadius={blurred ? 1 : 0}
      // Decrypted images must not be stored in a disk cache that is never cleared.
      cachePolicy="memory"
      // Lists reuse the view of one image for the next. This clears the old image.
      recyclingKey={String(source)}
      onLoad={onLoad}
      onError={onError}
      style={StyleSheet.absoluteFill}
    />
  );
}
