import { makeStyles } from '@/theme/ThemeProvider';

/** Styles for the content of a `ListScreen` other than its rows. */
export const useGroupStyles = makeStyles((c, type) => ({
  scroll: {
    width: '100%',
    maxWidth: 760,
    marginLeft: 'auto',
    marginRight: 'auto',
    paddingBottom: 48,
  },
  centered: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
  hero: { alignItems: 'center', gap: 8, paddingVertical: 24, paddingHorizontal: 16 },
  heroTitle: { ...type.h2, textAlign: 'center' },
  heroSub: { ...type.bodyMuted, maxWidth: 480, textAlign: 'center' },
  body: type.body,
  muted: { ...type.caption, textAlign: 'center' },
  /** Around a `TextField`, a `SearchField` or a row of chips. */
  field: { marginHorizontal: 16, marginBottom: 10 },
  /** Around several fields. */
  form: { gap: 16, paddingHorizontal: 16, paddingVertical: 12 },
  /** Around rows and section headers in a sheet, which already has a margin. */
  rowsInSheet: { marginHorizontal: -20 },
  card: {
    marginHorizontal: 16,
    marginBottom: 10,
    padding: 14,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
}));
