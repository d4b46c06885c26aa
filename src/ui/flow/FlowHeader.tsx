/*
 * Lays out a back button, a title and a slot for one icon in a row. The title takes the width that
 * the other two leave and may wrap to two lines.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { goBackOr } from '../goBackOr';
import { IconButton } from '../IconButton';

export interface FlowHeaderProps {
  title: string;
  /**
   * If left out, the button returns to the previous screen, or replaces this one with "/" if there
   * is none.
   */
  onBack?: () => void;
  /** One icon button. */
  right?: ReactNode;
}

/**
 * A header with a centred title, above a centred column. `ScreenHeader` has its title at the start.
 */
export function FlowHeader({ title, onBack = () => goBackOr('/'), right }: FlowHeaderProps) {
  const t = useT();
  const styles = useStyles();
  // The slot is rendered even when empty: its fixed width of 44 balances the back button.
  return (
    <View style={styles.header}>
      <IconButton icon="back" label={t('common.back')} onPress={onBack} />
      <Text role="heading" numberOfLines={2} style={styles.title}>
        {title}
      </Text>
      <View style={styles.right}>{right}</View>
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    padding: 8,
    borderBottomWidth: 1,
    borderColor: c.line,
  },
  title: {
    ...type.name,
    flex: 1,
    fontSize: 17,
    lineHeight: type.name.lineHeight + 2,
    textAlign: 'center',
  },
  right: { width: 44, alignItems: 'center' },
}));
