/*
 * Draws a small pressable box with a thread's name and message count, read from the store by
 * `threadId`, and passes that id to `onOpen` when pressed.
 */
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { Hoverable } from '../../kit/Hoverable';
import { Ico } from '../../kit/Ico';
import { spacesStyles } from '../../kit/tokens';
import { useChannel } from '../../state/selectors';

interface ThreadLinkProps {
  spaceId: string;
  threadId: string;
  onOpen: (threadId: string) => void;
}

/** Link to a thread, shown under the message that started it. */
export function ThreadLink({ spaceId, threadId, onOpen }: ThreadLinkProps) {
  const t = useT();
  const styles = useStyles();
  const thread = useChannel(spaceId, threadId);
  // The thread may be absent from the store, and then there is no name to show. The hooks above
  // have to run before this return.
  if (!thread) return null;

  // A thread without a `messageCount` is shown with a count of 0.
  return (
    <Hoverable
      aria-label={t('spaces.msg.openThread', { name: thread.name })}
      onPress={() => onOpen(threadId)}
      hoverStyle={styles.hovered}
      style={styles.link}
    >
      <Ico name="git-branch-outline" size={15} />
      <Text numberOfLines={1} style={styles.name}>
        {thread.name}
      </Text>
      <Text style={styles.count}>
        {t('spaces.msg.inThread', { count: thread.messageCount ?? 0 })}
      </Text>
    </Hoverable>
  );
}

/**
 * The box is as wide as its content, up to the full row. A long name is cut off first, because the
 * count doesn't shrink.
 */
const useStyles = spacesStyles((S) => ({
  link: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    marginTop: 6,
    paddingHorizontal: 10,
    paddingVertical: 8,
    borderRadius: 6,
    backgroundColor: S.bg1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  hovered: { backgroundColor: S.card },
  name: { flexShrink: 1, color: S.text, fontSize: 13.5, fontWeight: '600' },
  count: { flexShrink: 0, color: S.accentLight, fontSize: 13, fontWeight: '600' },
}));
