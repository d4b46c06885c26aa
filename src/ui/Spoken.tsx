import { View, type ViewProps } from 'react-native';

/** A screen reader says what comes or changes in here: at once with the role "alert", else in turn. */
export function Spoken(props: ViewProps) {
  const urgency = props.role === 'alert' ? 'assertive' : 'polite';
  // Android gets no view that only lays out, and would say nothing.
  return <View collapsable={false} aria-live={urgency} {...props} />;
}

/** Its style for what the eye finds elsewhere. */
export const UNSEEN = { position: 'absolute', width: 1, height: 1, overflow: 'hidden' } as const;
