import type { ViewProps } from 'react-native';
import { Card } from './Card';

/** A card for rows. It has no side padding, because the rows have their own. */
export const ListCard = (props: ViewProps) => (
  <Card
    {...props}
    style={{ gap: 0, paddingVertical: 8, paddingHorizontal: 0, overflow: 'hidden' }}
  />
);
