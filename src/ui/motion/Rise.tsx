import type { ViewProps } from 'react-native';
import { Motion } from '@/theme/tokens';
import { riseIn } from './entering';
import { MotionView, startingAfter } from './Motion';

interface RiseProps extends ViewProps {
  /**
   * Position in a list, from 0. The items enter one after another, but those from 12 on together.
   */
  index?: number;
  delay?: number;
  /** False for a row that appears without animation, because it was only scrolled into view. */
  enters?: boolean;
}

export function Rise({ index = 0, delay = 0, enters = true, style, ...props }: RiseProps) {
  const wait = delay + Math.min(index, 12) * Motion.stagger;
  return <MotionView {...props} style={[style, enters && [riseIn, startingAfter(wait)]]} />;
}
