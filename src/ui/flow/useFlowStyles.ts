import { makeStyles } from '@/theme/ThemeProvider';

/** Styles for the content of a `FlowScreen` other than its cards. */
export const useFlowStyles = makeStyles((c, type, f) => ({
  title: { ...type.h2, textAlign: 'center' },
  body: { ...type.bodyMuted, textAlign: 'center' },
  label: { ...type.bodyMuted, fontFamily: f.semibold, color: c.text },
  muted: type.caption,
  center: { alignItems: 'center', gap: 12 },
}));
