import { type ComponentRef, useEffect, useRef } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { quadInOut } from '@/ui/motion/curves';
import { animation, MotionView } from '@/ui/motion/Motion';
import { useBackKey } from '@/ui/useBackKey';
import { formatDuration } from '../playback';
import { CANCEL_AT } from './VoiceRecordButton';
import type { VoiceRecorder } from './voiceRecorder';

interface VoiceRecordingBarProps {
  voice: VoiceRecorder;
  /** Called when the person sends or discards the recording with a button. */
  onPress: () => void;
}

/** Replaces the text field while a voice message is recorded or waits to be sent. */
export function VoiceRecordingBar({ voice, onPress }: VoiceRecordingBarProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { status, durationMs, levels, dragX, cancel, finish } = useStore(voice);
  const isKept = status === 'kept';
  const isLocked = status === 'locked';
  const hasButtons = isLocked || isKept;
  const sendButton = useRef<ComponentRef<typeof View>>(null);

  useEffect(() => {
    // The record button is gone, so the keyboard needs another one. A waiting recording never takes
    // the focus, because the next space typed would send it.
    if (isLocked) sendButton.current?.focus();
  }, [isLocked]);

  const press = (action: () => Promise<void>) => () => {
    onPress();
    void action();
  };

  const slid = Math.min(1, dragX / CANCEL_AT);
  return (
    <View style={styles.bar}>
      {hasButtons && (
        <IconButton
          icon="trash"
          label={t('voice.discard')}
          size={38}
          color={c.danger}
          onPress={press(cancel)}
        />
      )}
      {!isKept && <RunningDot onBack={cancel} />}
      <Text role="timer" style={styles.time}>
        {formatDuration(durationMs)}
      </Text>
      <View style={styles.levels}>
        {levels.map((level, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          <View key={i} style={[styles.level, { height: 3 + Math.round(level * 21) }]} />
        ))}
      </View>
      {hasButtons ? (
        <IconButton
          ref={sendButton}
          icon="send"
          label={t('voice.send')}
          size={38}
          variant="brass"
          onPress={press(finish)}
        />
      ) : (
        <View
          style={[
            styles.hint,
            { opacity: 1 - 0.8 * slid, transform: [{ translateX: -55 * slid }] },
          ]}
        >
          <Icon name="back" size={16} color={c.muted} />
          <Text numberOfLines={1} style={styles.hintText}>
            {t('voice.slideCancel')}
          </Text>
        </View>
      )}
    </View>
  );
}

/**
 * Shown while recording, when the back key discards the recording. A waiting recording stays in its
 * chat, which people leave with the back key.
 */
function RunningDot({ onBack }: { onBack: () => void }) {
  const styles = useStyles();
  useBackKey(onBack);
  return <MotionView style={[styles.dot, pulse]} />;
}

const pulse = animation(
  { from: { opacity: 1 }, to: { opacity: 0.2 } },
  { duration: 500, curve: quadInOut, forever: true, alternate: true },
);

const useStyles = makeStyles((c, type, f) => ({
  bar: { flexDirection: 'row', alignItems: 'center', gap: 10, pointerEvents: 'box-none' },
  dot: { width: 10, height: 10, borderRadius: 5, backgroundColor: c.danger },
  time: { ...type.label, fontFamily: f.mono, color: c.text, pointerEvents: 'none' },
  levels: {
    flex: 1,
    height: 24,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 2,
    overflow: 'hidden',
    pointerEvents: 'none',
  },
  level: { width: 3, borderRadius: 1.5, backgroundColor: c.accent },
  hint: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  hintText: type.caption,
}));
