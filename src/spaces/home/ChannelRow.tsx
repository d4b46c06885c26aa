/*
 * Shows one channel in a list, with its icon, name and signs of activity. Store data decides
 * whether it is live or muted, while the parent passes in whether it is active, unread or
 * mentioned. These states overlap, so each visual part settles its own priority: the icon colour
 * picks one state, the name has a bold style, and dimming applies only if nothing overrides it.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useNow } from '@/ui/useNow';
import { Badge } from '../kit/Badge';
import { ChannelIcon } from '../kit/ChannelIcon';
import { Hoverable } from '../kit/Hoverable';
import { Pill } from '../kit/Pill';
import { spacesStyles, useS } from '../kit/tokens';
import { FOR_ROLE, isVoiceLike, type SpaceChannel } from '../model/channel';
import { has, P } from '../model/permissions';
import { isMuted } from '../model/unread';
import { dataOf, useVoiceMembers } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';

interface ChannelRowProps {
  channel: SpaceChannel;
  active: boolean;
  unread?: boolean;
  mentions?: number;
  onPress: () => void;
  onLongPress: () => void;
}

/**
 * `presses` holds both press handlers and is spread onto the row unchanged.
 */
export function ChannelRow({ channel, active, unread, mentions, ...presses }: ChannelRowProps) {
  const { id, spaceId, type, name, userLimit } = channel;
  const t = useT();
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  // Undefined if the person has no setting for this channel.
  const setting = useSpacesStore(({ notif }) => notif.find(({ channelId }) => channelId === id));
  // The selector returns a boolean, so changes to other channels' stages don't render this row
  // again.
  const isLive = useSpacesStore((state) =>
    dataOf(state, spaceId).stages.some(({ channelId }) => channelId === id),
  );
  const [isHovered, setHovered] = useState(false);
  // A muted row is dimmed unless it is open or under the pointer. The running clock is passed in
  // so that a mute can be judged again as time passes. Only the icon and name fade, and the badge
  // keeps its full strength.
  const quiet = isMuted(setting, useNow()) && !active && !isHovered;

  const standsOut = active || unread;
  // The first match wins: live, then active, then unread. A live channel that is also open gets
  // the success colour. If none applies the value is falsy, and the icon falls back to `S.text3`.
  const iconColor = (isLive && S.success) || (active && S.accentLight) || (unread && S.text);
  // Says in words what the pip and bold name show only visually. The label with mentions is built
  // around this text.
  const withMark = unread ? tx('{{name}}, unread', { name }) : name;

  return (
    <Hoverable
      aria-label={
        mentions ? t('spaces.side.mentions', { name: withMark, count: mentions }) : withMark
      }
      aria-current={active}
      {...presses}
      onHoverIn={() => setHovered(true)}
      onHoverOut={() => setHovered(false)}
      hoverStyle={active ? {} : undefined}
      style={[styles.row, active && styles.active]}
    >
      {unread && !active && <View style={styles.pip} />}
      <View style={[styles.title, quiet && styles.muted]}>
        <ChannelIcon type={type} isPrivate={isPrivate(channel)} color={iconColor || S.text3} />
        <Text
          numberOfLines={1}
          style={[styles.name, isHovered && styles.hovered, standsOut && styles.bold]}
        >
          {name}
        </Text>
      </View>
      {isVoiceLike(type) && userLimit ? <Occupancy channel={channel} limit={userLimit} /> : null}
      {isLive && <Pill text={tx('LIVE')} color={S.danger} />}
      <Badge count={mentions} />
    </Hoverable>
  );
}

/**
 * Private means that viewing is denied to the role whose id equals the space's id. Denying it to
 * another role or to a single member doesn't count.
 */
const isPrivate = ({ spaceId, overwrites }: SpaceChannel) =>
  overwrites.some(
    ({ type, id, deny }) => type === FOR_ROLE && id === spaceId && has(deny, P.VIEW_CHANNEL),
  );

/**
 * A separate component, so that only voice-like channels with a limit follow their voice members.
 * Both numbers are padded to two digits: 3 of 10 gives `03/10`.
 */
function Occupancy({ channel, limit }: { channel: SpaceChannel; limit: number }) {
  const styles = useStyles();
  const count = useVoiceMembers(channel.spaceId, channel.id).length;
  return (
    <Text style={styles.occupancy}>
      {[count, limit].map((number) => String(number).padStart(2, '0')).join('/')}
    </Text>
  );
}

/**
 * `bold` is applied after `hovered`, so an active or unread name keeps its colour under the
 * pointer.
 */
const useStyles = spacesStyles((S) => ({
  row: {
    minHeight: 32,
    paddingHorizontal: 8,
    borderRadius: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  active: { backgroundColor: S.active },
  pip: {
    position: 'absolute',
    left: -8,
    width: 4,
    height: 8,
    borderTopRightRadius: 4,
    borderBottomRightRadius: 4,
    backgroundColor: S.text,
  },
  title: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 8 },
  muted: { opacity: 0.5 },
  name: { flex: 1, color: S.text3, fontSize: 15, fontWeight: '500' },
  hovered: { color: S.text2 },
  bold: { color: S.text, fontSize: 15, fontWeight: '700' },
  occupancy: { color: S.text3, fontFamily: S.font.mono, fontSize: 11 },
}));
