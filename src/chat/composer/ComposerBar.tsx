import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { riseIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { useBackKey } from '@/ui/useBackKey';

interface ComposerBarProps {
  icon: IconName;
  title: string;
  text: string;
  /** Maximum number of lines of the text. */
  lines?: number;
  /** Label of the button that closes the bar. The back key closes it too. */
  closeLabel: string;
  onClose: () => void;
}

/** A bar above the text field, for a reply, an edit or a message that was not sent. */
export function ComposerBar({
  icon,
  title,
  text,
  lines = 1,
  closeLabel,
  onClose,
}: ComposerBarProps) {
  const { c } = useTheme();
  const styles = useStyles();
  useBackKey(onClose);
  return (
    <MotionView style={[styles.bar, riseIn, lasting(200)]}>
      <Icon name={icon} size={18} color={c.accentText} />
      <View style={styles.words}>
        <Text numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        {text !== '' && (
          <Text numberOfLines={lines} style={styles.text}>
            {text}
          </Text>
        )}
      </View>
      <IconButton icon="close" label={closeLabel} size={36} onPress={onClose} />
    </MotionView>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 52,
    paddingVertical: 6,
    paddingLeft: 14,
    paddingRight: 6,
    borderRadius: 10,
    borderLeftWidth: 3,
    borderLeftColor: c.accent,
    backgroundColor: c.raised,
  },
  words: { flex: 1 },
  title: { ...type.caption, fontFamily: f.semibold, color: c.accentText },
  text: type.caption,
}));
