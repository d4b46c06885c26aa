import { useEffect, useRef } from 'react';
import { StyleSheet } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { DOUBLE_PRESS_MS } from './doublePress';
import { fadeIn } from './motion/entering';
import { MotionPressable } from './motion/Motion';

interface BackdropProps {
  dims: boolean;
  onPress: () => void;
}

/**
 * The area around a sheet. A press on it closes the sheet, unless it is the second press of the
 * double click that opened the sheet.
 */
export function Backdrop({ dims, onPress }: BackdropProps) {
  const t = useT();
  const styles = useStyles();
  const openedAt = useRef(0);
  useEffect(() => {
    openedAt.current = Date.now();
  }, []);

  return (
    <MotionPressable
      role="button"
      aria-label={t('common.close')}
      onPress={() => Date.now() - openedAt.current > DOUBLE_PRESS_MS && onPress()}
      style={[styles.outside, dims && [styles.dimmed, fadeIn]]}
    />
  );
}

const useStyles = makeStyles((c) => ({
  outside: { ...StyleSheet.absoluteFill, zIndex: -1 },
  dimmed: { backgroundColor: c.overlay },
}));
