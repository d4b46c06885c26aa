/*
 * Shows a modal panel in one of three shapes. A narrow window gets a sheet at the bottom, a wide
 * one gets a centred dialog, and a given `buttonAt` makes it a popover near that button. The
 * parent owns the visibility: the backdrop and the system's close request only call `onClose`.
 */
import { type ReactNode, use } from 'react';
import { KeyboardAvoidingView, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { makeStyles } from '@/theme/ThemeProvider';
import { Backdrop } from '@/ui/Backdrop';
import { Modal } from '@/ui/Modal';
import { cubicOut } from '@/ui/motion/curves';
import { modalAnimation } from '@/ui/motion/engine';
import { fadeIn } from '@/ui/motion/entering';
import { animation, lasting, MotionView } from '@/ui/motion/Motion';
import { useLayout } from '@/ui/useLayout';
import { useSideInsets } from '@/ui/useSideInsets';
import { panelKeys } from './gridKeys';

/** A position in the window. */
export interface Place {
  x: number;
  y: number;
}

/**
 * `buttonAt` alone selects the popover, whatever the width. Pass null in a narrow window,
 * otherwise the styles of the sheet and the popover are mixed.
 */
interface PanelFrameProps {
  visible: boolean;
  label: string;
  onClose: () => void;
  /**
   * The position of the button above which the panel opens in a wide window. Without one, the panel
   * is centred.
   */
  buttonAt: Place | null;
  children: ReactNode;
}

/**
 * Used for the style and for keeping the popover inside the window, so both always agree. In a
 * window 1000 wide, a button at x = 700 would give left = 688, but the limit is 1000 - 440 - 8 =
 * 552.
 */
const POPOVER = { width: 440, height: 430 };
const EDGE = 8;
/**
 * Moves the popover to the left of the position and above it. With a height of 800 and y = 760,
 * its bottom is 800 - 760 + 12 = 52.
 */
const DISTANCE = 12;

/** The frame of a panel, which slides up on a phone. Its content has to scroll by itself. */
export function PanelFrame({ visible, label, onClose, buttonAt, children }: PanelFrameProps) {
  const styles = useStyles();
  // The sheet takes 56% of the height, between 380 and 560, but at most 88%. A height of 800 gives
  // 448, 1200 gives 560, and 400 gives 352 rather than 380.
  const { isWide, width, height } = useLayout();
  const sides = useSideInsets();
  // Reads the context directly, because `useSafeAreaInsets` would throw without a provider. Here
  // the inset is then 0.
  const insetBelow = use(SafeAreaInsetsContext)?.bottom ?? 0;

  return (
    <Modal
      visible={visible}
      onRequestClose={onClose}
      aria-label={label}
      transparent
      animationType={buttonAt ? 'none' : modalAnimation}
      statusBarTranslucent
      navigationBarTranslucent
    >
      <KeyboardAvoidingView
        behavior="padding"
        style={[styles.frame, isWide ? styles.middle : sides]}
      >
        <MotionView
          {...panelKeys()}
          style={[
            styles.panel,
            !isWide && [
              styles.bottom,
              {
                height: Math.min(560, Math.max(380, height * 0.56), height * 0.88),
                paddingBottom: insetBelow,
              },
              slideUp,
            ],
            isWide && !buttonAt && [styles.dialog, slideUp],
            buttonAt && [
              styles.popover,
              {
                left: Math.max(EDGE, Math.min(buttonAt.x - DISTANCE, width - POPOVER.width - EDGE)),
                bottom: Math.max(EDGE, height - buttonAt.y + DISTANCE),
              },
              fadeIn,
              lasting(140),
            ],
          ]}
        >
          {!isWide && <View style={styles.handle} />}
          {children}
        </MotionView>
      </KeyboardAvoidingView>
      {/* After the panel, so that the keyboard reaches the panel first. */}
      <Backdrop dims={!buttonAt} onPress={onClose} />
    </Modal>
  );
}

/**
 * The percentages refer to the panel's own height, so the movement fits any size.
 */
const slideUp = animation(
  { from: { transform: 'translateY(100%)' }, to: { transform: 'translateY(0%)' } },
  { duration: 200, curve: cubicOut },
);

/**
 * The frame fills the window, and `box-none` keeps it from catching presses beside the panel.
 */
const useStyles = makeStyles((c) => ({
  frame: { flex: 1, alignItems: 'center', justifyContent: 'flex-end', pointerEvents: 'box-none' },
  middle: { justifyContent: 'center' },
  panel: {
    flexShrink: 1,
    paddingHorizontal: 12,
    gap: 8,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  bottom: {
    width: '100%',
    maxWidth: 640,
    borderTopLeftRadius: 24,
    borderTopRightRadius: 24,
    borderBottomWidth: 0,
  },
  dialog: { width: 520, height: 520, borderRadius: 24 },
  popover: { ...POPOVER, position: 'absolute', borderRadius: 20, borderColor: c.line2 },
  handle: {
    width: 40,
    height: 4,
    marginTop: 10,
    alignSelf: 'center',
    borderRadius: 2,
    backgroundColor: c.line3,
  },
}));
