/*
 * Draws the reply arrow on a round disc, which the swipe rows place and fade in.
 */
import { View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';

/** Shown beside a message that is being swiped to reply. */
export function ReplyIcon() {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.disc}>
      <Icon name="reply" size={16} color={c.accentText} />
    </View>
  );
}

/**
 * The radius is half of the size. Both swipe rows place the disc 34 to the left, which leaves a
 * gap of 6.
 */
const useStyles = makeStyles((c) => ({
  disc: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    backgroundColor: c.accentTint2,
  },
}));
