import { View, type ViewProps } from 'react-native';

/**
 * Screen readers announce new and changed texts in this view. With the role "alert", they interrupt
 * what they are reading.
 */
export function Spoken(props: ViewProps) {
  const urgency = props.role === 'alert' ? 'assertive' : 'polite';
  // Without `collapsable={false}`, Android creates no view here, and announces nothing.
  return <View collapsable={false} aria-live={urgency} {...props} />;
}

/**
 * Style of a `Spoken` view whose text is only for screen readers, because it is visible elsewhere.
 */
export const UNSEEN = { position: 'absolute', width: 1, height: 1, overflow: 'hidden' } as const;
