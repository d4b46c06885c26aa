/*
 * Draws a round button that calls beginNewChat when pressed. Pop carries the position and the
 * delayed entrance, while the Pressy inside it carries the look and the press.
 */
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pop } from '@/ui/motion/Pop';
import { Pressy } from '@/ui/Pressy';
import { beginNewChat } from './newChat';

/** Floats above the list where the thumb is. */
export function NewChatButton() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <Pop delay={450} style={styles.place}>
      <Pressy
        aria-label={t('chats.newChat')}
        onPress={beginNewChat}
        scaleTo={0.92}
        hoverStyle={styles.hovered}
        style={styles.button}
      >
        <Icon name="chatPlus" size={26} color={c.onAccent} />
      </Pressy>
    </Pop>
  );
}

/**
 * The absolute place lays the button over its parent and takes no room in the layout. A radius of
 * 30 is half of 60, so the button stays a circle only if these sizes change together.
 */
const useStyles = makeStyles((c) => ({
  place: { position: 'absolute', right: 20, bottom: 20 },
  button: {
    width: 60,
    height: 60,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 30,
    backgroundColor: c.accent,
    boxShadow: '0 6px 18px rgba(0,0,0,0.28)',
  },
  hovered: { backgroundColor: c.accentHover },
}));
