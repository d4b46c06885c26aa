/*
 * Draws a round button for the call screen, with its colours chosen from tone and active. It keeps
 * no state of its own, so the parent has to pass a new active value after a press.
 */
import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';
import { STAGE } from './stageColours';

interface CallButtonProps {
  icon: IconName;
  /**
   * Always given to screen readers. The visible caption of a big button is hidden from them, so
   * that the label isn't read twice.
   */
  label: string;
  onPress: () => void;
  active?: boolean;
  tone?: 'red' | 'green';
  /** Larger, and with its label under it. */
  big?: boolean;
}

export function CallButton({ icon, label, onPress, active, tone, big }: CallButtonProps) {
  const { c } = useTheme();
  const styles = useStyles();
  const size = big ? 68 : 54;
  // A tone wins over active: a red button stays red with a white icon even if it is active.
  const backgroundColor = tone ? STAGE[tone] : active ? c.onStage : STAGE.glass;
  const ink = tone ? STAGE.white : active ? STAGE.ground : c.onStage;
  return (
    <View style={styles.column}>
      <Pressy
        onPress={onPress}
        aria-label={label}
        scaleTo={0.88}
        hoverStyle={!active && !tone && styles.hovered}
        style={[styles.button, { width: size, height: size, backgroundColor }]}
      >
        <View style={tone === 'red' && styles.hungUp}>
          <Icon name={icon} size={big ? 30 : 24} color={ink} />
        </View>
      </Pressy>
      {big && (
        <Text aria-hidden numberOfLines={1} style={styles.caption}>
          {label}
        </Text>
      )}
    </View>
  );
}

/**
 * The radius of 34 is half of the big size, 68, so a larger button would need a larger radius to
 * stay round.
 */
const useStyles = makeStyles((c, type) => ({
  column: { alignItems: 'center', gap: 8 },
  button: { alignItems: 'center', justifyContent: 'center', borderRadius: 34 },
  hovered: { backgroundColor: STAGE.glassHovered },
  hungUp: { transform: [{ rotate: '135deg' }] },
  caption: { ...type.label, maxWidth: 120, color: c.onStageMuted },
}));
