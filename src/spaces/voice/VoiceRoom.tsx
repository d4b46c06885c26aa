/*
 * Lays out a voice channel: a header, the grid of people present, a footer and an optional text
 * chat. The footer depends on the person's own voice state: ControlBar when they are connected to
 * this channel, JoinBox otherwise. Tiles measures its space and asks tileLayout for a size that
 * fits, then passes it to each Tile. JoinBox turns permissions and the user limit into either a
 * working button or a disabled one that names the obstacle.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { ScrollArea } from '@/ui/ScrollArea';
import { useBackKey } from '@/ui/useBackKey';
import { useLayout } from '@/ui/useLayout';
import { ChannelHeader } from '../channel/ChannelHeader';
import type { ChannelViewProps } from '../channel/channelViewProps';
import { HeaderBtn } from '../channel/HeaderBtn';
import { TextChannelView } from '../channel/TextChannelView';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { spacesStyles } from '../kit/tokens';
import type { SpaceChannel } from '../model/channel';
import { has, P } from '../model/permissions';
import type { VoiceState } from '../model/voice';
import { useChannelPerms, useMyId, useMyVoice, useVoiceMembers } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { ControlBar } from './ControlBar';
import { RoomFooter } from './RoomFooter';
import { Tile } from './Tile';
import { TILE_GAP, tileLayout } from './tileLayout';

/**
 * Free space on each side of the grid. It is real padding above and below, but at the sides it
 * exists only because Tiles subtracts it from the measured width, so both uses must agree.
 */
const INSET = 16;

/**
 * The channel is split off from the other props because those are spread into RoomChat as they
 * are.
 */
export function VoiceRoom({ channel, ...props }: ChannelViewProps & { channel: SpaceChannel }) {
  const { spaceId, channelId, onBack, onPressUser } = props;
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const { isWide } = useLayout();
  const present = useVoiceMembers(spaceId, channelId);
  const mine = useMyVoice();
  const [showsChat, setShowsChat] = useState(false);

  // On a narrow layout an open chat unmounts the grid and the footer, so the area is measured
  // again when the chat closes. RoomChat gets its own onBack after the spread: there it closes the
  // chat, whereas the header's onBack is the one from the caller.
  return (
    <View style={styles.room}>
      <ChannelHeader
        spaceId={spaceId}
        channel={channel}
        onBack={onBack}
        right={
          <HeaderBtn
            icon="chatbubble-ellipses-outline"
            label={t('spaces.ui.textChat')}
            active={showsChat}
            onPress={() => setShowsChat(!showsChat)}
          />
        }
      />
      <View style={styles.panes}>
        {(isWide || !showsChat) && (
          <View style={styles.fill}>
            {present.length > 0 ? (
              <Tiles present={present} onPressUser={onPressUser} />
            ) : (
              <EmptyState
                art="dms"
                title={channel.name}
                text={tx(
                  'No one is here yet. Jump in and others will see you in the channel list.',
                )}
              />
            )}
            {mine?.channelId === channelId ? (
              <ControlBar voice={mine} />
            ) : (
              <JoinBox channel={channel} present={present} isElsewhere={mine !== null} />
            )}
          </View>
        )}
        {showsChat && <RoomChat {...props} onBack={() => setShowsChat(false)} />}
      </View>
    </View>
  );
}

/** The text chat of a voice room. On a phone it replaces the room. */
function RoomChat(props: ChannelViewProps & { onBack: () => void }) {
  const styles = useStyles();
  const { isWide } = useLayout();
  // Called here and not in VoiceRoom, so closing the chat is tied to the back key only while the
  // chat is mounted.
  useBackKey(props.onBack);
  // The undefined onToggleMembers must come after the spread to override a handler passed in by
  // the caller.
  return (
    <View style={isWide ? styles.chat : styles.fill}>
      <TextChannelView {...props} compactHeader onToggleMembers={undefined} />
    </View>
  );
}

interface TilesProps {
  present: VoiceState[];
  onPressUser: (userId: string) => void;
}

/** Scrolls only if even the smallest tiles don't fit. */
function Tiles({ present, onPressUser }: TilesProps) {
  const styles = useStyles();
  // Stands in until the first onLayout reports the real size, so the first render already has
  // plausible tiles.
  const [area, setArea] = useState({ width: 800, height: 500 });
  // With three people in 800 by 500, two columns allow a width of (800 - 8) / 2 = 396, more than
  // one column (286) or three (261), so the tiles become 396 by 222.
  const { columns, width, height } = tileLayout(present.length, area);

  // The fixed width makes the rows wrap after exactly the chosen number of columns. For two
  // columns of 396 it is 2 * 404 - 8 + 1 = 801, where the extra 1 is slack that keeps rounding
  // from pushing the last tile of a row onto the next one.
  return (
    <ScrollArea
      onLayout={({ nativeEvent: { layout } }) =>
        setArea({ width: layout.width - 2 * INSET, height: layout.height - 2 * INSET })
      }
      contentContainerStyle={styles.area}
      style={styles.fill}
    >
      <View style={[styles.tiles, { width: columns * (width + TILE_GAP) - TILE_GAP + 1 }]}>
        {present.map((voice) => (
          <Tile
            key={voice.userId}
            voice={voice}
            width={width}
            height={height}
            onPress={onPressUser}
          />
        ))}
      </View>
    </ScrollArea>
  );
}

interface JoinBoxProps {
  channel: SpaceChannel;
  present: VoiceState[];
  /**
   * Changes only the button's wording from joining to switching.
   */
  isElsewhere: boolean;
}

function JoinBox({ channel: { id, spaceId, userLimit }, present, isElsewhere }: JoinBoxProps) {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const perms = useChannelPerms(spaceId, id);
  const joinVoice = useSpacesStore((state) => state.joinVoice);
  const myId = useMyId();
  // Leaves out the person's own entry, so that they don't take up a place against themselves.
  const others = present.filter(({ userId }) => userId !== myId).length;

  // A limit of 0 or none means the room is never full. With a limit of 5, five others fill it and
  // four don't. MOVE_MEMBERS lets a person in regardless.
  const isFull = Boolean(userLimit && others >= userLimit) && !has(perms, P.MOVE_MEMBERS);
  // Either the text of the obstacle or false. Missing permission to connect is reported first,
  // even if the room is full as well.
  const obstacle = has(perms, P.CONNECT)
    ? isFull && t('spaces.ui.channelFull')
    : t('spaces.ui.noConnectPerm');
  // Counts everyone present, unlike the number used for the limit.
  const count = present.length;
  const here = count > 0 ? t('spaces.ui.inVoice', { count }) : t('spaces.ui.readyToTalk');
  const caption = userLimit ? `${here} · ${tx('limit {{limit}}', { limit: userLimit })}` : here;

  // The obstacle serves as both title and disabled state, so a blocked button always says why.
  return (
    <RoomFooter isConnected={false} caption={caption}>
      <Button
        kind="success"
        icon="volume-high"
        title={obstacle || t(isElsewhere ? 'spaces.ui.switchChannel' : 'spaces.ui.joinVoice')}
        disabled={Boolean(obstacle)}
        onPress={() => joinVoice(id)}
        style={styles.join}
      />
    </RoomFooter>
  );
}

/**
 * The area's flexGrow lets a small grid sit in the vertical centre, while a taller one can still
 * grow and scroll.
 */
const useStyles = spacesStyles((S) => ({
  room: { flex: 1, backgroundColor: S.bg2 },
  panes: { flex: 1, flexDirection: 'row' },
  fill: { flex: 1 },
  chat: { width: 380, borderLeftWidth: 1, borderColor: S.border },
  area: { flexGrow: 1, paddingVertical: INSET, alignItems: 'center', justifyContent: 'center' },
  tiles: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: TILE_GAP },
  join: { minWidth: 220, minHeight: 44 },
}));
