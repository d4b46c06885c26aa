/*
 * Leaves playback to the browser's video element; being muted, it may autoplay before the person
 * interacts.
 */
import type * as phone from './LoopingVideo';

export const LoopingVideo: typeof phone.LoopingVideo = ({ uri, still, fit = 'cover' }) => (
  <video src={uri} autoPlay={!still} loop muted playsInline style={{ ...STYLE, objectFit: fit }} />
);

const STYLE = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
} as const;
