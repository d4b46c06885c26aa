/*
 * Renders a compact bar for the current voice connection, with its place, a way to leave and,
 * outside stages, switches for video and screen sharing. Everything shown comes from the spaces
 * store, and the buttons call the store's actions. The bar has no local state, so a switch changes
 * its look only when the store's voice state does.
 */
import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { spacesStyles, useS } from '../kit/tokens';
import type { SpaceChannel } from '../model/channel';
import { useMyVoice } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';

/** Shown above the user panel while the person is in a voice or stage channel of any space. */
export function VoiceConnectedBar({ onOpen }: { onOpen?: (channel: SpaceChannel) => void }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const voice = useMyVoice();
  const notice = useSpacesStore((state) => state.voiceNotice);
  const leaveVoice = useSpacesStore((state) => state.leaveVoice);
  const toggleVideo = useSpacesStore((state) => state.toggleVideo);
  const toggleScreen = useSpacesStore((state) => state.toggleScreen);
  // Covers both having no voice state and having one without a channel. It has to stay below the
  // hooks above, since React needs the same hooks in the same order on each render.
  if (!voice?.channel) return null;

  const { channel, space, selfVideo, selfStream } = voice;
  // Changes the status text and removes the row with both switches.
  const isStage = channel.type === 'stage';
  // A caller that passes onOpen takes over completely, and no navigation happens here. Otherwise
  // the route is built from the channel's own spaceId, because the connected channel may belong to
  // another space than the one on screen.
  const open = () =>
    onOpen ? onOpen(channel) : router.navigate(`/space/${channel.spaceId}/${channel.id}`);

  // The disconnect button sits beside the pressable place, not inside it, so leaving doesn't also
  // open the channel. The notice uses a ternary with null because an empty string left by && would
  // become a bare child of a View, and React Native wants strings inside Text. The space may be
  // absent, in which case nothing follows the slash.
  return (
    <View style={styles.bar}>
      <View style={styles.row}>
        <Hoverable aria-label={channel.name} onPress={open} style={styles.place}>
          <View style={styles.row}>
            <Ico name="cellular" size={14} color={S.success} />
            <Text numberOfLines={1} style={styles.connected}>
              {t(isStage ? 'spaces.voice.stageConnectedShort' : 'spaces.voice.connectedShort')}
            </Text>
          </View>
          <Text numberOfLines={1} style={styles.names}>
            {channel.name} / {space?.name}
          </Text>
        </Hoverable>
        <IconBtn
          name="call"
          label={t('spaces.voice.disconnect')}
          onPress={leaveVoice}
          hoverStyle={{}}
          style={styles.hungUp}
        />
      </View>
      {notice ? (
        <Text numberOfLines={2} style={styles.notice}>
          {notice}
        </Text>
      ) : null}
      {!isStage && (
        <View style={styles.row}>
          <IconBtn
            name={selfVideo ? 'videocam' : 'videocam-outline'}
            label={t('spaces.voice.video')}
            role="switch"
            aria-checked={selfVideo}
            active={selfVideo}
            onPress={toggleVideo}
            style={[styles.half, !selfVideo && styles.off]}
          />
          <IconBtn
            name="tv-outline"
            label={t('spaces.voice.screen')}
            role="switch"
            aria-checked={selfStream}
            active={selfStream}
            onPress={toggleScreen}
            style={[styles.half, !selfStream && styles.off]}
          />
        </View>
      )}
    </View>
  );
}

/**
 * The place takes the free width, which pushes the disconnect button to the edge. That button
 * turns the ordinary call icon by 135 degrees to show a hung-up receiver. The two switches share
 * their row equally through flex: 1.
 */
const useStyles = spacesStyles((S) => ({
  bar: { padding: 8, borderTopWidth: 1, borderColor: S.border, backgroundColor: S.bg1, gap: 6 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  place: { flex: 1, padding: 2, borderRadius: 4 },
  connected: { flex: 1, color: S.success, fontSize: 13.5, fontWeight: '600' },
  names: { color: S.text3, fontSize: 12 },
  hungUp: { borderRadius: 16, transform: [{ rotate: '135deg' }] },
  notice: { paddingHorizontal: 2, color: S.warning, fontSize: 11.5 },
  half: { flex: 1 },
  off: { backgroundColor: S.hover },
}));
