import { StyleSheet, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Badge } from '@/ui/Badge';
import { Icon } from '@/ui/icons/Icon';
import { cubicOut, spring } from '@/ui/motion/curves';
import { MotionView, transition } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { useLayout } from '@/ui/useLayout';
import { TAB_META, TAB_NAMES, type TabName } from './tabs';

interface TabItemProps {
  name: TabName;
  focused: boolean;
  onPress: () => void;
  /** Number of unread messages. */
  badge?: number;
}

/** One section in the bar along the bottom. */
export function BottomItem({ name, focused, onPress, badge = 0 }: TabItemProps) {
  const { c } = useTheme();
  const t = useT();
  const styles = useStyles();
  const { labelKey, icon } = TAB_META[name];
  // The longest label, in Tamil, is seven times as wide as its font size.
  const fontSize = Math.min(11, (useLayout().width / TAB_NAMES.length - 6) / 7);
  return (
    <Pressy
      role="tab"
      aria-selected={focused}
      aria-label={useItemLabel(name, badge)}
      onPress={onPress}
      scaleTo={0.9}
      style={styles.bottomItem}
    >
      <View style={styles.pillPlace}>
        <MotionView
          style={[
            StyleSheet.absoluteFill,
            styles.pill,
            { opacity: focused ? 1 : 0, transform: [{ scaleX: focused ? 1 : 0.6 }] },
            slide,
          ]}
        />
        <View>
          <Icon name={icon} size={22} color={focused ? c.accentText : c.faint} />
        </View>
        {badge > 0 && (
          <View style={styles.badge}>
            <Badge count={badge} />
          </View>
        )}
      </View>
      <Text
        numberOfLines={1}
        adjustsFontSizeToFit
        style={[styles.label, { fontSize }, focused && styles.focusedLabel]}
      >
        {t(labelKey)}
      </Text>
    </Pressy>
  );
}

/** One section in the rail along the left edge. */
export function RailItem({ name, focused, onPress, badge = 0 }: TabItemProps) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.railPlace}>
      <MotionView
        style={[
          styles.railBar,
          { opacity: focused ? 1 : 0, transform: [{ scaleY: focused ? 1 : 0 }] },
          slide,
        ]}
      />
      <Pressy
        role="tab"
        aria-selected={focused}
        aria-label={useItemLabel(name, badge)}
        onPress={onPress}
        scaleTo={0.9}
        hoverStyle={!focused && styles.hovered}
        style={styles.railItem}
      >
        <MotionView
          style={[StyleSheet.absoluteFill, styles.ground, { opacity: focused ? 1 : 0 }, fade]}
        />
        <View>
          <Icon name={TAB_META[name].icon} size={22} color={focused ? c.accentText : c.faint} />
        </View>
        {badge > 0 && <View style={styles.dot} />}
      </Pressy>
    </View>
  );
}

function useItemLabel(name: TabName, count: number) {
  const t = useT();
  const label = t(TAB_META[name].labelKey);
  return count > 0 ? t('tabs.withUnread', { label, count }) : label;
}

const slide = transition(
  ['opacity', 'transform'],
  spring({ damping: 24, stiffness: 260, overshootClamping: true }),
);
const fade = transition(['opacity'], { duration: 180, curve: cubicOut });

const useStyles = makeStyles((c, type) => ({
  bottomItem: { flex: 1, alignItems: 'center', gap: 3, paddingTop: 9, borderRadius: 16 },
  pillPlace: { width: 58, height: 32, alignItems: 'center', justifyContent: 'center' },
  pill: { borderRadius: 16, backgroundColor: c.accentTint2 },
  badge: { position: 'absolute', top: -6, right: -2, transform: [{ scale: 0.82 }] },
  label: { ...type.small, maxWidth: '100%' },
  focusedLabel: { color: c.text },
  railPlace: { alignSelf: 'stretch', alignItems: 'center' },
  railBar: {
    position: 'absolute',
    left: 0,
    top: 14,
    width: 4,
    height: 20,
    borderTopRightRadius: 4,
    borderBottomRightRadius: 4,
    backgroundColor: c.accent,
  },
  railItem: {
    width: 48,
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
  },
  hovered: { backgroundColor: c.raised },
  ground: { borderRadius: 14, backgroundColor: c.raised },
  dot: {
    position: 'absolute',
    top: 9,
    right: 9,
    width: 12,
    height: 12,
    borderRadius: 6,
    borderWidth: 2,
    borderColor: c.bg,
    backgroundColor: c.accent,
  },
}));
