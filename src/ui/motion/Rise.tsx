import type { ViewProps } from 'react-native';
import { Motion } from '@/theme/tokens';
import { riseIn } from './entering';
import { MotionView, startingAfter } from './Motion';

interface RiseProps extends ViewProps {
  /** Position in a list: its items enter one after another, the later ones together. */
  index?: number;
  delay?: number;
}

export function Rise({ index = 0, delay = 0, style, ...props }: RiseProps) {
  const wait = delay + Math.min(index, 12) * Motion.stagger;
  return <MotionView {...props} style={[style, riseIn, startingAfter(wait)]} />;
}
