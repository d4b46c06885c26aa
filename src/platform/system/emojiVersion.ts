import { Platform } from 'react-native';

/** The first Android version (as its number for apps) that draws the emoji of a Unicode version. */
const ANDROID = [
  [37, 17],
  [36, 16],
  [35, 15.1],
  [34, 15],
  [32, 14],
  [31, 13.1],
  [30, 13],
  [29, 12],
  [28, 11],
] as const;

/** The newest emoji that the device draws; later ones would be empty boxes. */
export const emojiVersion: number =
  ANDROID.find(([android]) => Number(Platform.Version) >= android)?.[1] ?? 5;
