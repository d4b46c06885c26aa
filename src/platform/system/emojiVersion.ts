import { Platform } from 'react-native';

/** Android's API levels, each with the newest emoji version that it can show. */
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

/** The newest emoji version that this device can show. Newer emoji would appear as empty boxes. */
export const emojiVersion: number =
  ANDROID.find(([android]) => Number(Platform.Version) >= android)?.[1] ?? 5;
