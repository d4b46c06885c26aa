/*
 * Chooses what fills the channel area from the type of the channel that the selector finds: a hint
 * for none or for a category, and otherwise the text view, which gets all props unchanged.
 */
import { useT } from '@/i18n/translate';
import type { ChannelViewProps } from '../channel/channelViewProps';
import { TextChannelView } from '../channel/TextChannelView';
import { EmptyState } from './kit/EmptyState';
import { useChannel } from './selectors';

/** A channel, shown as its kind asks. */
export function ChannelView(props: ChannelViewProps) {
  const t = useT();
  const channel = useChannel(props.spaceId, props.channelId);

  switch (channel?.type) {
    // Covers a missing channel, for which `channel?.type` is undefined.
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
    default:
      return <TextChannelView {...props} />;
  }
}
