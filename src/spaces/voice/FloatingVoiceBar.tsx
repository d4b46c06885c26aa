/*
 * Shows a floating card for the current voice connection, with the channel and space names, a
 * microphone button and a button to leave. Pressing the names opens the channel's screen. The card
 * draws nothing while there is no connection to show.
 */
import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { Hoverable } from '../kit/Hoverable';
import { IconBtn } from '../kit/IconBtn';
import { glass, spacesStyles } from '../kit/tokens';
import { cannotSpeak } from '../model/voice';
import { useMyVoice } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { MicBtn } from './MicBtn';

/** Shows the voice connection over a screen that has no sidebar. */
export function FloatingVoiceBar() {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const voice = useMyVoice();
  const leaveVoice = useSpacesStore((state) => state.leaveVoice);
  // The channel can be missing even when there is a voice state, and the card needs its name and
  // id. This return comes after the hooks, since React needs the same hooks on each render.
  if (!voice?.channel) return null;
  // The space may be unknown; its name is then left blank.
  const { channel, space } = voice;

  return (
    <View style={styles.card}>
      <Hoverable
        aria-label={tx('Open voice')}
        onPress={() => router.navigate(`/space/${channel.spaceId}/${channel.id}`)}
        hoverStyle={{}}
        style={styles.place}
      >
        <View style={styles.dot} />
        <View style={styles.texts}>
          <Text style={styles.state}>
            {t(channel.type === 'stage' ? 'spaces.voice.onStage' : 'spaces.voice.inVoice')}
          </Text>
          <Text numberOfLines={1} style={styles.names}>
            {channel.name} · {space?.name}
          </Text>
        </View>
      </Hoverable>
      <MicBtn isMuted={cannotSpeak(voice)} />
      <IconBtn danger name="call" label={t('spaces.voice.disconnect')} onPress={leaveVoice} />
    </View>
  );
}

/**
 * The card is laid over its parent and leaves 88 free on the right: in a parent 390 wide it takes
 * 390 - 10 - 88 = 292.
 */
const useStyles = spacesStyles((S) => ({
  card: {
    position: 'absolute',
    left: 10,
    right: 88,
    bottom: 10,
    zIndex: 10,
    paddingRight: 10,
    borderRadius: 14,
    backgroundColor: S.card,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    ...glass.lift,
  },
  place: { flex: 1, padding: 10, flexDirection: 'row', alignItems: 'center', gap: 10 },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: S.success },
  texts: { flex: 1 },
  state: { color: S.success, fontSize: 13, fontWeight: '600' },
  names: { color: S.text2, fontSize: 12 },
}));
