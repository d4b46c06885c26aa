/*
 * Draws one participant as layers: the video or the avatar at the back, a badge for the state of
 * the connection at the top, and a footer with icons and the name. Everything comes from the
 * props, so the caller decides about mirroring, highlighting and size. The labels come after the
 * video in the tree, which puts them on top of it.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Icon } from '@/ui/icons/Icon';
import type { CallParticipant } from '../callStore';
import { CallVideoView } from './CallVideoView';
import { STAGE } from './stageColours';

interface ParticipantTileProps {
  participant: CallParticipant;
  /** The person's name, if the tile shows something else, such as "You". */
  avatarName?: string;
  /**
   * Like zOrder, this is handed on to the video and has no effect while the avatar is shown.
   */
  mirror?: boolean;
  /** Highlights the tile of the active speaker. */
  active?: boolean;
  /**
   * For small tiles: the avatar shrinks from 84 to 44, and the icon for a camera that is off is
   * left out.
   */
  compact?: boolean;
  zOrder?: number;
}

/**
 * Maps the state of a connection to the translation key of its badge. null means no badge, as for
 * a working connection.
 */
const BADGES = {
  waiting: 'call.connecting',
  connecting: 'call.connecting',
  connected: null,
  interrupted: 'call.reconnecting',
  failed: 'call.cantConnect',
} as const;

/** Shows one device of a call, with its video or with the person's avatar. */
export function ParticipantTile({
  participant,
  avatarName,
  mirror,
  active,
  compact,
  zOrder,
}: ParticipantTileProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { name, picture, audioMuted, videoEnabled, screenSharing, speaking } = participant;
  const badge = BADGES[participant.connection];
  // The picture alone decides between video and avatar; videoEnabled only controls the icon in the
  // footer. The ring for `speaking` surrounds the avatar, so a tile with video can be highlighted
  // only by its border, through `active`.
  return (
    <View style={[styles.tile, active && styles.active]}>
      {picture ? (
        <CallVideoView picture={picture} mirror={mirror} isScreen={screenSharing} zOrder={zOrder} />
      ) : (
        <View style={[styles.ring, speaking && styles.speaking]}>
          <Avatar name={avatarName || name} size={compact ? 44 : 84} />
        </View>
      )}
      {badge && (
        <View style={[styles.label, styles.badge]}>
          <Text numberOfLines={1} style={styles.text}>
            {t(badge)}
          </Text>
        </View>
      )}
      <View style={[styles.label, styles.footer]}>
        {audioMuted && <Icon name="micOff" size={13} color={c.onStage} />}
        {!videoEnabled && !compact && <Icon name="videoOff" size={13} color={c.onStage} />}
        {screenSharing && <Icon name="screen" size={13} color={c.onStage} />}
        <Text numberOfLines={1} style={styles.text}>
          {screenSharing ? t('call.presenting', { name }) : name}
        </Text>
      </View>
    </View>
  );
}

/**
 * The tile and the ring have a transparent border at rest, so that a highlight changes a colour
 * and doesn't shift the content. Around an avatar of 84, the ring measures 84 + 2 × (3 + 2) = 94,
 * and a radius of 50 is more than half of that, which makes it a full circle.
 */
const useStyles = makeStyles((c, type) => ({
  tile: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 20,
    borderWidth: 2,
    borderColor: 'transparent',
    backgroundColor: STAGE.tile,
  },
  active: { borderColor: STAGE.amber },
  ring: { padding: 3, borderWidth: 2, borderRadius: 50, borderColor: 'transparent' },
  speaking: { borderColor: c.success },
  label: {
    position: 'absolute',
    maxWidth: '88%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingHorizontal: 9,
    paddingVertical: 4,
    borderRadius: 12,
    backgroundColor: STAGE.shade,
  },
  badge: { top: 8 },
  footer: { left: 6, bottom: 6 },
  text: { ...type.caption, flexShrink: 1, color: c.onStage },
}));
