import { useRef, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { DragArea } from '@/ui/DragArea';
import { Icon } from '@/ui/icons/Icon';
import { Ripple } from '@/ui/motion/Ripple';
import type { VoiceRecorder } from './voiceRecorder';

interface VoiceRecordButtonProps {
  voice: VoiceRecorder;
  disabled?: boolean;
}

/** Sliding the finger this far to the left discards the recording. */
export const CANCEL_AT = -110;
/** Sliding the finger this far up continues the recording without the finger. */
const LOCK_AT = -80;
/** A shorter press is a tap, which continues the recording without the finger. */
const TAP_MS = 250;
const SIZE = 52;

/**
 * Records while it is held by a finger, the mouse, or the Space or Enter key. With the keyboard,
 * the arrow keys replace the sliding.
 */
export function VoiceRecordButton({ voice, disabled = false }: VoiceRecordButtonProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const isHeld = useStore(voice, ({ status }) => status === 'starting' || status === 'recording');
  const [lift, setLift] = useState(0);
  const pressedAt = useRef<number | null>(null);

  function press() {
    if (disabled) return;
    pressedAt.current = Date.now();
    voice.getState().start();
  }

  function slide(dx: number, dy: number) {
    if (pressedAt.current === null) return;
    voice.setState({ dragX: Math.min(0, dx) });
    setLift(Math.min(0, dy));
    if (dx <= CANCEL_AT) decide('cancel');
    else if (dy <= LOCK_AT) decide('lock');
  }

  function release() {
    const heldMs = Date.now() - (pressedAt.current ?? 0);
    decide(heldMs < TAP_MS ? 'lock' : 'finish');
  }

  /** Ends the press with one action. Further calls for the same press do nothing. */
  function decide(action: 'lock' | 'finish' | 'cancel') {
    if (pressedAt.current === null) return;
    pressedAt.current = null;
    setLift(0);
    voice.setState({ dragX: 0 });
    // A call may have ended the recording while the button was held.
    if (voice.getState().status !== 'kept') voice.getState()[action]();
  }

  return (
    <View style={[styles.place, disabled && styles.off]}>
      {isHeld && (
        <>
          <View style={[styles.lock, { transform: [{ translateY: Math.max(-40, lift / 2) }] }]}>
            <Icon name="lock" size={16} color={c.muted} />
            <Icon name="chevronUp" size={16} color={c.muted} />
          </View>
          <View style={styles.ripple}>
            <Ripple size={SIZE} color={c.danger} />
          </View>
        </>
      )}
      <DragArea
        onDragStart={press}
        onDrag={({ dx, dy }) => slide(dx, dy)}
        onDragEnd={release}
        onDragCancel={() => decide('cancel')}
        role="button"
        tabIndex={0}
        aria-label={t('voice.recordA11y')}
        aria-disabled={disabled}
        onKeyDown={({ nativeEvent: { key, repeat } }) => {
          if (isPressKey(key) && !repeat) press();
          if (key === 'ArrowLeft') decide('cancel');
          if (key === 'ArrowUp') decide('lock');
        }}
        onKeyUp={({ nativeEvent: { key } }) => isPressKey(key) && release()}
        onBlur={() => decide('cancel')}
        accessibilityActions={[{ name: 'activate' }]}
        onAccessibilityAction={() => {
          press();
          release();
        }}
        style={[styles.button, isHeld && styles.heldButton]}
      >
        <Icon name="mic" size={24} color={isHeld ? c.onDanger : c.onAccent} />
      </DragArea>
    </View>
  );
}

const isPressKey = (key: string) => key === ' ' || key === 'Enter';

const useStyles = makeStyles((c) => ({
  place: { width: SIZE, height: SIZE },
  off: { opacity: 0.5 },
  button: {
    width: SIZE,
    height: SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: SIZE / 2,
    backgroundColor: c.accent,
    outlineColor: c.accentText,
    outlineOffset: 2,
  },
  heldButton: { backgroundColor: c.dangerFill, transform: [{ scale: 1.18 }] },
  ripple: { position: 'absolute' },
  lock: {
    position: 'absolute',
    bottom: SIZE + 20,
    alignSelf: 'center',
    alignItems: 'center',
    gap: 2,
    paddingVertical: 10,
    paddingHorizontal: 8,
    borderRadius: 18,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.raised,
  },
}));
