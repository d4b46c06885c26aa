/*
 * Picks the view that fits the type of a channel and passes the shared props on to it. Without a
 * channel it asks the person to pick one, and a category gets only a short notice, since it has no
 * content to open.
 */
import { useT } from '@/i18n/translate';
import { ForumView } from '../forum/ForumView';
import { EmptyState } from '../kit/EmptyState';
import { useChannel } from '../state/selectors';
import { StageRoom } from '../voice/StageRoom';
import { VoiceRoom } from '../voice/VoiceRoom';
import type { ChannelViewProps } from './channelViewProps';
import { TextChannelView } from './TextChannelView';

/** Shows a channel with the view for its type. */
export function ChannelView(props: ChannelViewProps) {
  const t = useT();
  const channel = useChannel(props.spaceId, props.channelId);

  switch (channel?.type) {
    case undefined:
      return (
        <EmptyState
          icon="planet-outline"
          title={t('spaces.chan.pick')}
          text={t('spaces.chan.pickText')}
        />
      );
    case 'category':
      return (
        <EmptyState
          icon="folder-open-outline"
          title={channel.name}
          text={t('spaces.chan.categoryText')}
        />
      );
    case 'forum':
      // The key gives each channel its own instance, so local state doesn't carry over from one
      // forum to the next. The rooms below do the same.
      return <ForumView key={channel.id} channel={channel} {...props} />;
    case 'voice':
      return <VoiceRoom key={channel.id} channel={channel} {...props} />;
    case 'stage':
      return <StageRoom key={channel.id} channel={channel} {...props} />;
    default:
      return <TextChannelView {...props} />;
  }
}
