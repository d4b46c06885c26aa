import { type ReactNode, use } from 'react';
import { KeyboardAvoidingView, StyleSheet } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { Backdrop } from './Backdrop';
import { Modal } from './Modal';
import { modalAnimation } from './motion/engine';
import { useSideInsets } from './useSideInsets';

interface SheetLayerProps {
  visible: boolean;
  /** Called after a press outside, the back key or Escape. */
  onClose: () => void;
  label?: string;
  /** Position of the panel. A popover sets its own position, and doesn't dim the screen. */
  form: 'bottom' | 'dialog' | 'popover';
  children: ReactNode;
}

/**
 * The window around every sheet. It keeps the focus inside, and the sheet above the on-screen
 * keyboard.
 */
export function SheetLayer({ visible, onClose, label, form, children }: SheetLayerProps) {
  const t = useT();
  const insetAbove = use(SafeAreaInsetsContext)?.top ?? 0;
  const sides = useSideInsets();
  const isPopover = form === 'popover';

  return (
    <Modal
      visible={visible}
      onRequestClose={onClose}
      aria-label={label ?? t('common.more')}
      transparent
      animationType={isPopover ? 'none' : modalAnimation}
      statusBarTranslucent={!isPopover}
      navigationBarTranslucent={!isPopover}
    >
      <KeyboardAvoidingView
        behavior="padding"
        style={[
          styles.frame,
          form === 'bottom' && [sides, { paddingTop: insetAbove }],
          form === 'dialog' && styles.dialogFrame,
        ]}
      >
        {children}
      </KeyboardAvoidingView>
      {/* Rendered after the panel, so that the Tab key reaches the panel first. */}
      <Backdrop dims={!isPopover} onPress={onClose} />
    </Modal>
  );
}

const styles = StyleSheet.create({
  frame: { flex: 1, justifyContent: 'flex-end', pointerEvents: 'box-none' },
  dialogFrame: { justifyContent: 'center', alignItems: 'center', padding: 24 },
});
