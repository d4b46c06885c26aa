/*
 * Draws one section of a space's channel tree: a header that folds the section, then a row for
 * each channel that passes the filter, with the voice members under voice-like channels. The fold
 * state and the person's own voice channel come from the spaces store, while the unread marks and
 * the open channel come in as props. Presses go out through the callbacks; only folding is written
 * straight to the store.
 */
import { Fragment } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { SectionLabel } from '../kit/SectionLabel';
import { useS } from '../kit/tokens';
import { isVoiceLike, type SpaceChannel } from '../model/channel';
import type { ChannelTreeSection } from '../model/channelTree';
import type { UnreadSummary } from '../model/unread';
import { myVoiceState } from '../state/spacesState';
import { useSpacesStore } from '../state/spacesStore';
import { ChannelRow } from './ChannelRow';
import { VoiceMembers } from './VoiceMembers';

interface ChannelSectionProps {
  section: ChannelTreeSection;
  marks: UnreadSummary['byChannel'];
  activeChannelId?: string;
  onSelect: (channel: SpaceChannel) => void;
  /** Called with the id of a channel or of the category. */
  onShowActions: (channelId: string) => void;
  /** Only passed if the person may create channels. */
  onCreateIn?: (categoryId: string) => void;
  onPressUser: (userId: string) => void;
}

/** A category with its channels, or the channels without a category. */
export function ChannelSection(props: ChannelSectionProps) {
  const { section, marks, activeChannelId, onSelect, onShowActions, onCreateIn } = props;
  const { category, channels } = section;
  const t = useT();
  const tx = useTx();
  const S = useS();
  // A category without an entry counts as expanded, since undefined is not true. Channels without
  // a category get no header below, so this component offers no way to fold them.
  const isCollapsed = useSpacesStore(({ collapsed }) => collapsed[category?.id ?? ''] === true);
  const toggleCollapsed = useSpacesStore((state) => state.toggleCollapsed);
  // Selects just the channel id, so other changes to the voice state don't redraw the section
  // through this selector.
  const myVoiceId = useSpacesStore((state) => myVoiceState(state)?.channelId);

  // A channel may have no entry in marks, hence the optional chaining. Mentions count on their
  // own, even if unread isn't set.
  const isMarked = (id: string) => marks[id]?.unread || Boolean(marks[id]?.mentions);
  // Folding hides just the quiet channels: the open one, the one the person is in by voice and
  // marked ones stay. With channels a, b and c folded, a open and c with 2 mentions, a and c are
  // listed and b is hidden.
  const listed = channels.filter(
    ({ id }) => !isCollapsed || id === activeChannelId || id === myVoiceId || isMarked(id),
  );

  return (
    <View style={[styles.section, category && styles.ofCategory]}>
      {category && (
        <View style={styles.head}>
          <Hoverable
            aria-label={tx('{{name}} category', { name: category.name })}
            aria-expanded={!isCollapsed}
            onPress={() => toggleCollapsed(category.id)}
            onLongPress={() => onShowActions(category.id)}
            style={styles.toggle}
          >
            <Ico
              name={isCollapsed ? 'chevron-forward' : 'chevron-down'}
              size={12}
              color={S.text3}
            />
            <SectionLabel numberOfLines={1} style={styles.name}>
              {category.name}
            </SectionLabel>
          </Hoverable>
          {onCreateIn && (
            <IconBtn
              name="add"
              size={16}
              label={t('spaces.side.createIn', { name: category.name })}
              onPress={() => onCreateIn(category.id)}
              style={styles.add}
            />
          )}
        </View>
      )}
      {listed.map((channel) => (
        <Fragment key={channel.id}>
          <ChannelRow
            channel={channel}
            active={channel.id === activeChannelId}
            {...marks[channel.id]}
            onPress={() => onSelect(channel)}
            onLongPress={() => onShowActions(channel.id)}
          />
          {isVoiceLike(channel.type) && (
            <VoiceMembers channel={channel} onPressUser={props.onPressUser} />
          )}
        </Fragment>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  section: { marginTop: 2, gap: 1 },
  ofCategory: { marginTop: 14 },
  head: { flexDirection: 'row', alignItems: 'center' },
  toggle: {
    flex: 1,
    minHeight: 26,
    paddingHorizontal: 2,
    borderRadius: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
  },
  name: { flex: 1 },
  add: { width: 26, height: 26 },
});
