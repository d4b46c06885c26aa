/*
 * Lays out a page with a bar on top, the caller's content below it and the toasts beside the page,
 * so that they aren't part of its content.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { Page } from '@/ui/Page';
import { Toasts } from '../kit/Toasts';
import { spacesStyles } from '../kit/tokens';

interface AdminFrameProps {
  title: string;
  /**
   * Follows the title within the same single line, as in "Title · Subtitle", so a long title cuts
   * it off first.
   */
  subtitle?: string;
  left?: ReactNode;
  right?: ReactNode;
  children: ReactNode;
}

/** The frame around the settings of a space or channel. */
export function AdminFrame({ title, subtitle, left, right, children }: AdminFrameProps) {
  const styles = useStyles();
  return (
    <>
      <Page>
        <View style={styles.bar}>
          {left}
          <Text role="heading" numberOfLines={1} style={styles.title}>
            {title}
            {subtitle && <Text style={styles.subtitle}>{` · ${subtitle}`}</Text>}
          </Text>
          {right}
        </View>
        {children}
      </Page>
      <Toasts />
    </>
  );
}

/**
 * The title takes the width that the side elements leave, which keeps `right` at the edge.
 */
const useStyles = spacesStyles((S) => ({
  bar: {
    height: 60,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 12,
    borderBottomWidth: 1,
    borderColor: S.border,
  },
  title: { flex: 1, paddingHorizontal: 8, fontSize: 17, fontWeight: '700', color: S.text },
  subtitle: { fontSize: 13, color: S.text3 },
}));
