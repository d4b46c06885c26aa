import type { ViewProps } from 'react-native';
import { Card } from './Card';

/** For rows, which bring their own margins. */
export const ListCard = (props: ViewProps) => (
  <Card
    {...props}
    style={{ gap: 0, paddingVertical: 8, paddingHorizontal: 0, overflow: 'hidden' }}
  />
);
