/*
 * Lays out a back button, a title with an optional subtitle, and an optional element at the end in
 * one row. It doesn't navigate by itself but calls `onBack`. It also adds no room for the status
 * bar, so the screen around it has to.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { IconButton } from './IconButton';

interface ScreenHeaderProps {
  title: string;
  /**
   * An empty string counts as no subtitle.
   */
  subtitle?: string;
  onBack: () => void;
  /** Shown at the end of the header. */
  right?: ReactNode;
}

/** The header of screens that were opened from another screen. */
export function ScreenHeader({ title, subtitle, onBack, right }: ScreenHeaderProps) {
  const t = useT();
  const styles = useStyles();
  return (
    <View style={styles.header}>
      <IconButton icon="back" label={t('common.back')} onPress={onBack} />
      <View style={styles.names}>
        <Text role="heading" numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        {!!subtitle && (
          <Text numberOfLines={1} style={styles.subtitle}>
            {subtitle}
          </Text>
        )}
      </View>
      {right}
    </View>
  );
}

/**
 * `names` takes the space that is left, and `minWidth: 0` lets it become narrower than its texts,
 * so that a long title is cut off instead of pushing `right` out. The title's line height grows in
 * proportion to its font size, from 16 to 18: a line height of 20 would become 22.5, rounded to
 * 23.
 */
const useStyles = makeStyles((c, type) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    padding: 8,
    borderBottomWidth: 1,
    borderColor: c.line,
  },
  names: { flex: 1, minWidth: 0 },
  title: { ...type.name, fontSize: 18, lineHeight: Math.round((type.name.lineHeight * 18) / 16) },
  subtitle: type.caption,
}));
