import { LinearGradient, Stop } from 'react-native-svg';

interface GlossProps {
  id: string;
  /** Opacity of the white at the top and at the bottom. */
  from: number;
  to?: number;
}

/** Light from above, as a gradient to fill shapes with. */
export function Gloss({ id, from, to = 0 }: GlossProps) {
  return (
    <LinearGradient id={id} x1="0%" y1="0%" x2="0%" y2="100%">
      <Stop offset={0} stopColor="#fff" stopOpacity={from} />
      <Stop offset={1} stopColor="#fff" stopOpacity={to} />
    </LinearGradient>
  );
}
