/*
 * Zooms a view in when it appears, after an optional delay in milliseconds.
 */
import type { ViewProps } from 'react-native';
import { zoomIn } from './entering';
import { MotionView, startingAfter } from './Motion';

export function Pop({ delay = 0, style, ...props }: ViewProps & { delay?: number }) {
  // The delay has to follow `zoomIn` to apply to it.
  return <MotionView {...props} style={[style, zoomIn, startingAfter(delay)]} />;
}
