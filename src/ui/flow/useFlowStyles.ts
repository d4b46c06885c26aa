import { makeStyles } from '@/theme/ThemeProvider';

/** For what stands in a `FlowScreen` beside its cards. */
export const useFlowStyles = makeStyles((c, type, f) => ({
  title: { ...type.h2, textAlign: 'center' },
  body: { ...type.bodyMuted, textAlign: 'center' },
  label: { ...type.bodyMuted, fontFamily: f.semibold, color: c.text },
  muted: type.caption,
  center: { alignItems: 'center', gap: 12 },
}));
