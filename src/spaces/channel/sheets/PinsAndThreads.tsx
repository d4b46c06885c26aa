/*
 * Two sheets for one channel, the first with its pinned messages and the second with its threads,
 * both as a column of pressable cards. The parent decides whether a sheet exists: each is rendered
 * as visible and leaves by calling onClose. Pins arrive as a prop, while threads and their mention
 * counts are read through selectors. Pressing a card closes the sheet first and then navigates, to
 * a pin after a delay and to a thread at once.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Badge } from '../../kit/Badge';
import { Button } from '../../kit/Button';
import { ChannelIcon } from '../../kit/ChannelIcon';
import { Hoverable } from '../../kit/Hoverable';
import { Sheet } from '../../kit/Sheet';
import { spacesStyles } from '../../kit/tokens';
import { useMemberDisplay } from '../../kit/useMemberDisplay';
import type { SpaceChannel } from '../../model/channel';
import type { SpaceMessage } from '../../model/message';
import { useMentionCount, useThreads } from '../../state/selectors';
import { usePreview } from '../content/usePreview';
import { MessageTime } from '../messages/Author';

/**
 * A closing sheet restores the previous focus, which can scroll the list. So wait this long before
 * jumping.
 */
const CLOSING_MS = 200;

interface PinsSheetProps {
  channel: SpaceChannel;
  pins: SpaceMessage[];
  onJumpTo: (messageId: string) => void;
  onClose: () => void;
}

export function PinsSheet({ channel, pins, onJumpTo, onClose }: PinsSheetProps) {
  const t = useT();
  const styles = useStyles();
  // The timer isn't cleared on unmount, and the jump relies on that: onClose may have removed this
  // sheet before the 200 ms are over.
  const jumpTo = (id: string) => {
    onClose();
    setTimeout(() => onJumpTo(id), CLOSING_MS);
  };

  return (
    <Sheet visible onClose={onClose} title={t('spaces.chan.pinnedIn', { name: channel.name })}>
      <View style={styles.cards}>
        {pins.length === 0 && <Text style={styles.none}>{t('spaces.chan.noPins')}</Text>}
        {pins.map((message) => (
          <PinCard key={message.id} message={message} onPress={() => jumpTo(message.id)} />
        ))}
      </View>
    </Sheet>
  );
}

function PinCard({ message, onPress }: { message: SpaceMessage; onPress: () => void }) {
  const t = useT();
  const styles = useStyles();
  const { name } = useMemberDisplay(message.spaceId, message.authorId);
  // The preview can be empty, for example when a message has only attachments. The card then shows
  // the name of the first attachment, and an empty text if there is none.
  const preview = usePreview(message.spaceId, message.content);

  return (
    <Hoverable
      aria-label={`${t('spaces.chan.jumpToPin')}, ${name}`}
      onPress={onPress}
      hoverStyle={styles.hovered}
      style={styles.card}
    >
      <View style={styles.head}>
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <MessageTime iso={message.createdAt} long />
      </View>
      <Text numberOfLines={4} style={styles.text}>
        {preview || message.attachments[0]?.name}
      </Text>
    </Hoverable>
  );
}

interface ThreadsSheetProps {
  channel: SpaceChannel;
  /**
   * Called right after onClose in the same press, so the parent has to cope with both calls
   * together.
   */
  onOpen: (threadId: string) => void;
  /** Only passed if the person may create threads. */
  onCreate?: () => void;
  onClose: () => void;
}

/**
 * Without onCreate the sheet has no footer. Pressing the create button doesn't close the sheet
 * from here, so that is up to onCreate.
 */
export function ThreadsSheet({ channel, onOpen, onCreate, onClose }: ThreadsSheetProps) {
  const t = useT();
  const styles = useStyles();
  const threads = useThreads(channel.spaceId, channel.id);

  return (
    <Sheet
      visible
      onClose={onClose}
      title={t('spaces.chan.threads')}
      footer={
        onCreate && (
          <Button
            small
            kind="secondary"
            icon="add"
            title={t('spaces.msg.createThread')}
            onPress={onCreate}
          />
        )
      }
    >
      <View style={styles.cards}>
        {threads.length === 0 && <Text style={styles.none}>{t('spaces.chan.noThreads')}</Text>}
        {threads.map((thread) => (
          <ThreadCard
            key={thread.id}
            thread={thread}
            onPress={() => {
              // Unlike a jump to a pin, this doesn't wait for the sheet to have closed.
              onClose();
              onOpen(thread.id);
            }}
          />
        ))}
      </View>
    </Sheet>
  );
}

/**
 * A thread is itself a SpaceChannel, so its own id finds the mention count and its type picks the
 * icon.
 */
function ThreadCard({ thread, onPress }: { thread: SpaceChannel; onPress: () => void }) {
  // A thread without a messageCount counts as 0, so that the translated text gets a number.
  const { id, type, name, messageCount = 0, archived } = thread;
  const t = useT();
  const styles = useStyles();
  // With 0 mentions the card gets no aria-label of its own. With 3 it gets a translated one that
  // holds the name and the 3.
  const mentions = useMentionCount(id);

  return (
    <Hoverable
      aria-label={mentions ? t('spaces.side.mentions', { name, count: mentions }) : undefined}
      onPress={onPress}
      hoverStyle={styles.hovered}
      style={styles.card}
    >
      <View style={styles.head}>
        <ChannelIcon type={type} size={15} />
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <Badge count={mentions} />
      </View>
      <Text style={styles.text}>
        {t('spaces.chan.threadMeta', {
          count: messageCount,
          state: t(archived ? 'spaces.chan.archived' : 'spaces.chan.active'),
        })}
      </Text>
    </Hoverable>
  );
}

/**
 * The name may shrink, so a long one is cut off while the time or the badge beside it stays in the
 * row.
 */
const useStyles = spacesStyles((S) => ({
  cards: { gap: 8 },
  none: { paddingVertical: 12, color: S.text2, fontSize: 14, lineHeight: 20 },
  card: {
    padding: 12,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    gap: 4,
  },
  hovered: { backgroundColor: S.card },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  name: { flexShrink: 1, color: S.text, fontSize: 14.5, fontWeight: '600' },
  text: { color: S.text2, fontSize: 14, lineHeight: 20 },
}));
