import type * as phone from './LoopingVideo';

export const LoopingVideo: typeof phone.LoopingVideo = ({ uri, still }) => (
  <video src={uri} autoPlay={!still} loop muted playsInline style={STYLE} />
);

const STYLE = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  objectFit: 'cover',
} as const;
