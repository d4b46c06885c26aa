/*
 * Lists three points with icons, which the screens for signing in and for a new password pass to
 * AuthShell as their panel. Points sets the order and the texts, and Point builds the tile and
 * hands everything to PitchRow, which does the layout and the animation.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { PitchRow } from './PitchRow';

/** Reasons to trust Halu. Its colours fit the background of own messages. */
export function Points() {
  const t = useT();
  const styles = useStyles();
  return (
    <View style={styles.points}>
      <Point index={0} icon="lock" title={t('auth.point1Title')} body={t('auth.point1Body')} />
      <Point
        index={1}
        icon="shieldCheck"
        title={t('auth.point2Title')}
        body={t('auth.point2Body')}
      />
      <Point index={2} icon="devices" title={t('auth.point3Title')} body={t('auth.point3Body')} />
    </View>
  );
}

interface PointProps {
  icon: IconName;
  title: string;
  body: string;
  /**
   * Sets the delay in PitchRow, which is 150 + 100 * index, so the three rows start after 150, 250
   * and 350. Two rows with the same index would appear together.
   */
  index: number;
}

function Point({ icon, title, body, index }: PointProps) {
  const { c } = useTheme();
  const styles = useStyles();
  const mark = (
    <View style={styles.tile}>
      <Icon name={icon} size={20} color={c.accentHover} />
    </View>
  );
  return (
    <PitchRow index={index} mark={mark}>
      <Text style={styles.title}>{title}</Text>
      <Text style={styles.body}>{body}</Text>
    </PitchRow>
  );
}

/**
 * The translucent colours are fixed and do not follow the theme. They rely on AuthShell's default
 * tone, which both screens get by not setting one.
 */
const useStyles = makeStyles((c, type, f) => ({
  points: { gap: 22 },
  tile: {
    width: 42,
    height: 42,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 13,
    borderWidth: 1,
    borderColor: 'rgba(237,231,217,0.12)',
    backgroundColor: 'rgba(12,14,13,0.35)',
  },
  title: { ...type.name, color: c.onMine },
  body: {
    fontFamily: f.body,
    fontSize: 14,
    lineHeight: f.script === 'latin' ? 20 : 22,
    color: 'rgba(244,238,225,0.75)',
  },
}));
