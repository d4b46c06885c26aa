import type { ViewProps } from 'react-native';
import { Motion } from '@/theme/tokens';
import { riseIn } from './entering';
import { MotionView, startingAfter } from './Motion';

interface RiseProps extends ViewProps {
  /** Position in a list: its items enter one after another, the later ones together. */
  index?: number;
  delay?: number;
  /** False for what has been there all along, though it was not drawn. */
  enters?: boolean;
}

export function Rise({ index = 0, delay = 0, enters = true, style, ...props }: RiseProps) {
  const wait = delay + Math.min(index, 12) * Motion.stagger;
  return <MotionView {...props} style={[style, enters && [riseIn, startingAfter(wait)]]} />;
}
