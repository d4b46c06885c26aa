/*
 * Renders the one-line quote above a reply: a curved line, a small avatar, the author's name and a
 * short text. The original message is looked up in the store by `replyToId`, and its author and
 * content feed the hooks that give name, colour and preview. Pressing the row hands the original's
 * id to `onJumpTo`.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Avatar } from '../../kit/Avatar';
import { Hoverable } from '../../kit/Hoverable';
import { spacesStyles } from '../../kit/tokens';
import { useMemberDisplay } from '../../kit/useMemberDisplay';
import type { SpaceMessage } from '../../model/message';
import { useUser } from '../../state/selectors';
import { useSpacesPrefs } from '../../state/spacesPrefs';
import { useSpacesStore } from '../../state/spacesStore';
import { usePreview } from '../content/usePreview';

interface ReplyPreviewProps {
  message: SpaceMessage;
  onJumpTo: (messageId: string) => void;
}

/** Shows the message that was replied to. Empty if that message is not loaded or was deleted. */
export function ReplyPreview({
  message: { spaceId, channelId, replyToId },
  onJumpTo,
}: ReplyPreviewProps) {
  const t = useT();
  const styles = useStyles();
  // Searches from the end of the channel's loaded messages. The result is undefined if the channel
  // has no entry in the store or no id matches.
  const replied = useSpacesStore(({ messages }) =>
    messages[channelId]?.items.findLast(({ id }) => id === replyToId),
  );
  const { name, color } = useMemberDisplay(spaceId, replied?.authorId);
  const author = useUser(replied?.authorId);
  // An empty preview, as for a message that holds just a picture, falls back to the first
  // attachment's name below.
  const preview = usePreview(spaceId, replied?.content ?? '');
  const isColored = useSpacesPrefs((prefs) => prefs.roleColors === 'names');
  // This return must stay below the hooks, since React needs the same hooks in each render. That
  // is why the calls above accept a missing message.
  if (!replied) return null;

  return (
    <Hoverable
      aria-label={`${t('spaces.msg.jumpToReplied')}, ${name}`}
      onPress={() => onJumpTo(replied.id)}
      hoverStyle={{}}
      style={styles.preview}
    >
      <View style={styles.curve} />
      <Avatar id={replied.authorId} name={name} url={author?.avatarUrl} size={16} />
      <Text numberOfLines={1} style={[styles.name, isColored && color && { color }]}>
        @{name}
      </Text>
      <Text numberOfLines={1} style={styles.text}>
        {preview || replied.attachments[0]?.name}
      </Text>
    </Hoverable>
  );
}

const useStyles = spacesStyles((S) => ({
  preview: { minHeight: 22, paddingLeft: 34, flexDirection: 'row', alignItems: 'center', gap: 4 },
  curve: {
    width: 32,
    height: 11,
    alignSelf: 'flex-end',
    borderTopWidth: 2,
    borderLeftWidth: 2,
    borderTopLeftRadius: 6,
    borderColor: S.borderLight,
  },
  name: { maxWidth: '45%', color: S.text2, fontSize: 13, fontWeight: '600' },
  text: { flex: 1, color: S.text2, fontSize: 13 },
}));
