/*
 * Draws a voice note from its props alone: a button, the waveform, a line with the times or an
 * error, and the rate. It keeps no state of its own. Taps and seeks leave through the callbacks,
 * and the result comes back as new props. Times arrive in milliseconds, while the waveform gets
 * its progress as a fraction.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';
import { Spinner } from '@/ui/Spinner';
import { formatDuration } from '../playback';
import { resampleForDisplay } from '../waveform';
import { Waveform } from './Waveform';

interface VoiceNoteViewProps {
  waveform?: number[];
  isPlaying: boolean;
  isLoading: boolean;
  /**
   * Takes the place of the times, and turns the icon of the button into a retry.
   */
  error?: string;
  /**
   * Expected between 0 and `durationMs`, because their quotient becomes the progress of the
   * waveform.
   */
  positionMs: number;
  durationMs: number;
  rate: number;
  isOwn: boolean;
  /** Whether the note was received and not played yet. */
  isUnplayed: boolean;
  onToggle: () => void;
  /** Called with the position to continue at, from 0 to 1. */
  onSeek?: (fraction: number) => void;
  onRate: () => void;
}

/**
 * The same for short and long notes, so the number of bars requested doesn't depend on the
 * recording.
 */
const BARS = 40;

export function VoiceNoteView(props: VoiceNoteViewProps) {
  const { isPlaying, isLoading, error, positionMs, durationMs, rate, isOwn } = props;
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // `fill` is the ground of the button and `ink` is drawn on it, so the two have to change
  // together.
  const [fill, ink] = isOwn ? [c.onMine, c.mine] : [c.accent, c.onAccent];
  // The position is `false` until the note has been started, so a new note shows only its
  // duration. The filter below compares with `false` and not for truth, because a position of 0
  // has to stay visible while the note plays.
  const times = [(positionMs > 0 || isPlaying) && positionMs, durationMs];

  // Loading hides the icon, and an error takes precedence over playing and pausing. The button
  // calls `onToggle` in all of these states. While the duration is 0 the progress is set to 0,
  // because a division would give NaN or infinity.
  return (
    <View style={styles.row}>
      <Pressy
        onPress={props.onToggle}
        aria-label={t(isPlaying ? 'voice.pause' : 'voice.play')}
        aria-busy={isLoading}
        scaleTo={0.88}
        hitSlop={4}
        style={[styles.button, { backgroundColor: fill }]}
      >
        {isLoading ? (
          <Spinner size="small" color={ink} />
        ) : (
          <Icon name={error ? 'refresh' : isPlaying ? 'pause' : 'play'} size={20} color={ink} />
        )}
      </Pressy>
      <View style={styles.middle}>
        <Waveform
          bars={resampleForDisplay(props.waveform, BARS)}
          progress={durationMs > 0 ? positionMs / durationMs : 0}
          isOwn={isOwn}
          onSeek={props.onSeek}
        />
        <View style={styles.line}>
          {props.isUnplayed && <View style={styles.dot} />}
          {error ? (
            <Text style={styles.error}>{error}</Text>
          ) : (
            <Text style={[styles.time, isOwn && styles.ownTime]}>
              {times
                .filter((ms) => ms !== false)
                .map(formatDuration)
                .join(' / ')}
            </Text>
          )}
        </View>
      </View>
      <Pressy
        onPress={props.onRate}
        aria-label={t('voice.speed', { rate })}
        scaleTo={0.9}
        hitSlop={8}
        style={[styles.rate, isOwn && styles.ownRate]}
      >
        <Text style={[styles.rateText, isOwn && styles.ownRateText]}>{rate}×</Text>
      </Pressy>
    </View>
  );
}

/**
 * `line` has a minimum height and not a fixed one, so a long error can wrap, and `flexShrink`
 * keeps it within the width beside the dot. The `own` styles contain only what differs, and have
 * to come after their base style in a list to override it.
 */
const useStyles = makeStyles((c, type, f) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 10, width: 260, maxWidth: '100%' },
  button: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
  },
  middle: { flex: 1 },
  line: { minHeight: 16, flexDirection: 'row', alignItems: 'center', gap: 6 },
  dot: { width: 7, height: 7, borderRadius: 3.5, backgroundColor: c.accent },
  time: { ...type.small, fontFamily: f.mono },
  ownTime: { color: c.mineMeta },
  error: { ...type.small, flexShrink: 1, color: c.danger },
  rate: {
    minWidth: 40,
    height: 26,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 13,
    backgroundColor: c.tint2,
  },
  ownRate: { backgroundColor: 'rgba(237,231,217,0.14)' },
  rateText: { ...type.small, fontFamily: f.semibold, color: c.text },
  ownRateText: { color: c.onMine },
}));
