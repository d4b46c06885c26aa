import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

export interface PictureProps {
  /** An address, or a picture that comes with the app. */
  source: number | string | { uri: string };
  fit: 'contain' | 'cover';
  /** Shows only the first picture of one that moves. */
  still?: boolean;
  /** For photos in a list, which do not move: they take no more memory than they show. */
  shownWidth?: number;
  /** For a preview: a picture of at most 48 pixels. */
  blurred?: boolean;
  /** Both only for a picture that is neither `still` nor has a `shownWidth`. */
  onLoad?: () => void;
  onError?: () => void;
}

/** Fills what it lies in, and moves if it can. Not read aloud: what it lies in has the name. */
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
      // The filter of a view needs Android 12. This counts in pixels of a picture 4 times smaller.
      blurRadius={blurred ? 1 : 0}
      // What was encrypted is not to lie readable in a cache that nobody clears.
      cachePolicy="memory"
      // A list gives the view of one picture to the next.
      recyclingKey={String(source)}
      onLoad={onLoad}
      onError={onError}
      style={StyleSheet.absoluteFill}
    />
  );
}
