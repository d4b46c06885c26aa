/*
 * Lays a strip of shortcut buttons over the top right corner of a message. MessageItem mounts it
 * only for a stored message under the mouse in a wide layout. Quick reactions are toggled
 * directly, while the other buttons hand the message to the row's handlers.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Hoverable } from '../../kit/Hoverable';
import { Ico, type IcoName } from '../../kit/Ico';
import { spacesStyles } from '../../kit/tokens';
import type { SpaceMessage } from '../../model/message';
import { QUICK_REACTIONS, type RowHandlers, toggleReaction } from './rowHandlers';

interface HoverToolbarProps {
  message: SpaceMessage;
  /**
   * Controls both the quick reactions and the button that opens the picker.
   */
  canReact: boolean;
  /**
   * Not enough on its own: the button is also hidden once the message has a thread.
   */
  canThread: boolean;
  handlers: RowHandlers;
}

/** Shortcuts for the mouse. The action sheet has the same actions. */
export function HoverToolbar({ message, canReact, canThread, handlers }: HoverToolbarProps) {
  const t = useT();
  const styles = useStyles();
  // A plain function that returns an element, not a component. A component defined here would be a
  // new type on every render, and React would mount its buttons again each time.
  const button = (icon: IcoName, label: string, act: (message: SpaceMessage) => void) => (
    <Hoverable aria-label={label} onPress={() => act(message)} style={styles.button}>
      <Ico name={icon} size={17} />
    </Hoverable>
  );

  // With all permissions and no thread yet there are up to eight buttons: four emoji, picker,
  // reply, thread and more. Without permissions, reply and more remain.
  return (
    <View role="toolbar" style={styles.toolbar}>
      {canReact &&
        QUICK_REACTIONS.slice(0, 4).map((emoji) => (
          <Hoverable
            key={emoji}
            aria-label={t('thread.react', { emoji })}
            onPress={() => toggleReaction(message, emoji)}
            style={styles.button}
          >
            <Text style={styles.emoji}>{emoji}</Text>
          </Hoverable>
        ))}
      {canReact && button('happy-outline', t('spaces.msg.addReaction'), handlers.onPickReaction)}
      {button('arrow-undo-outline', t('spaces.msg.reply'), handlers.onReply)}
      {canThread &&
        !message.threadId &&
        button('chatbubbles-outline', t('spaces.msg.createThread'), handlers.onCreateThread)}
      {button('ellipsis-horizontal', t('common.more'), handlers.onActions)}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  // Only as high as one line, because the list clips everything outside of a row.
  toolbar: {
    position: 'absolute',
    top: 0,
    right: 16,
    height: 26,
    overflow: 'hidden',
    borderRadius: 6,
    borderWidth: 1,
    borderColor: S.borderLight,
    backgroundColor: S.card,
    flexDirection: 'row',
  },
  button: { width: 30, alignItems: 'center', justifyContent: 'center' },
  emoji: { fontSize: 15 },
}));
