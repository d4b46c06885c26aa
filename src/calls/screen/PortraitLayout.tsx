/*
 * Lays out a call that has no stage: the header, the avatar with the name and status, and the
 * buttons. Everything is worked out from the call in each render, without state of its own. The
 * status selects the buttons: AnswerButtons while the call rings here, and CallControls otherwise.
 * The call may be null, and then the texts fall back to general ones and the buttons are left out.
 */
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Grain } from '@/ui/brand/Grain';
import { quadOut } from '@/ui/motion/curves';
import { fadeIn, zoomIn } from '@/ui/motion/entering';
import { animation, MotionView, startingAfter } from '@/ui/motion/Motion';
import { Ripple } from '@/ui/motion/Ripple';
import { Rise } from '@/ui/motion/Rise';
import { Pill } from '@/ui/Pill';
import { Spoken } from '@/ui/Spoken';
import { useLayout } from '@/ui/useLayout';
import type { ActiveCall } from '../callStore';
import { isCallFinished } from '../rules/callRecord';
import { AnswerButtons, CallControls } from './CallControls';
import { type CallExit, CallHeader } from './CallHeader';
import { callStatusText } from './callStatusText';
import { STAGE } from './stageColours';

/** A call without video. Shows the name and the status of the call. */
export function PortraitLayout({ call, exit }: { call: ActiveCall | null; exit: CallExit }) {
  const t = useT();
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const { isWide, height } = useLayout();
  const name = call?.peerName ?? t('call.contact');
  const status = callStatusText(t, call);
  // For a null call, this and the next flags are false, so the page shows a plain avatar without a
  // pill or a clock.
  const isGroup = call?.kind === 'group';
  const isConnected = call?.status === 'connected';
  // True for a video call that is neither connected nor finished, for example while 'calling'. The
  // comparison with 'video' also proves that the call isn't null, so call.status can be read
  // without another check.
  const awaitsVideo = call?.callType === 'video' && !isConnected && !isCallFinished(call.status);
  const size = isWide ? 168 : 132;

  // The key of the status box controls its fade. A new status text gives a new key, so the box is
  // mounted again and fades in. While connected, the key stays 'clock', because otherwise the box
  // would fade in again every second. The three bars beside the clock start 0, 150 and 300 ms
  // late, so that they swing out of step.
  return (
    <View style={[styles.screen, { paddingTop: top, paddingBottom: bottom + 24 }]}>
      <Grain tone="light" opacity={0.08} />
      <CallHeader title={name} detail={isConnected ? status : t('call.encrypted')} exit={exit} />
      <View style={styles.middle}>
        {/* A phone in landscape has no room for the avatar. */}
        {height >= 520 && (
          <MotionView style={[styles.avatar, zoomIn]}>
            <Ripple size={size}>
              <Avatar
                name={name}
                size={size}
                square={isGroup}
                icon={isGroup ? 'users' : undefined}
              />
            </Ripple>
          </MotionView>
        )}
        <Text numberOfLines={2} style={[styles.name, !isWide && styles.narrowName]}>
          {name}
        </Text>
        {/* Don't announce the clock, because it changes every second. */}
        <Spoken aria-live={isConnected ? 'off' : 'polite'} style={styles.status}>
          {isConnected &&
            [0, 150, 300].map((delay) => (
              <MotionView key={delay} style={[styles.level, swing, startingAfter(delay)]} />
            ))}
          <MotionView key={isConnected ? 'clock' : status} style={[styles.statusBox, fadeIn]}>
            <Text style={styles.statusText}>{status}</Text>
          </MotionView>
        </Spoken>
        <View style={styles.remark}>
          {awaitsVideo && <Pill icon="video" tone="stage" label={t('call.videoCall')} />}
          {isConnected && call.local.micMuted && (
            <Text style={styles.muted}>{t('call.muted')}</Text>
          )}
        </View>
      </View>
      {call && (
        <Rise delay={200}>
          {call.status === 'ringing' ? <AnswerButtons call={call} /> : <CallControls call={call} />}
        </Rise>
      )}
    </View>
  );
}

/**
 * At its smallest, a bar of 14 is 14 × 0.29, or about 4 high, which equals its width, so it
 * shrinks to a dot. `alternate` plays every second run backwards, so a bar needs 840 ms to grow
 * and shrink again.
 */
const swing = animation(
  { from: { transform: 'scaleY(0.29)' }, to: { transform: 'scaleY(1)' } },
  { duration: 420, curve: quadOut, forever: true, alternate: true },
);

/**
 * The minimum height of `remark` keeps its place while it is empty, so that the centred content
 * doesn't jump when the pill or the muted text comes and goes. narrowName has to follow `name` in
 * the style array, because the later fontSize wins.
 */
const useStyles = makeStyles((c, type) => ({
  screen: { flex: 1, backgroundColor: c.stage },
  middle: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    paddingHorizontal: 24,
  },
  avatar: { marginBottom: 44 },
  name: { ...type.hero, textAlign: 'center', color: c.onStage },
  narrowName: { fontSize: 32 },
  status: { flexDirection: 'row', alignItems: 'center', gap: 3 },
  level: { width: 4, height: 14, borderRadius: 2, backgroundColor: STAGE.amber },
  statusBox: { flexShrink: 1, paddingHorizontal: 6 },
  statusText: {
    ...type.body,
    textAlign: 'center',
    color: c.onStageMuted,
    fontVariant: ['tabular-nums'],
  },
  remark: { minHeight: 32 },
  muted: { ...type.label, color: STAGE.amber },
}));
