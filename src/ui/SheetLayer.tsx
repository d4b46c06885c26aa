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
  /** After a press outside, the back key or Escape. */
  onClose: () => void;
  label?: string;
  /** Where the panel goes. A popover places itself, and dims nothing. */
  form: 'bottom' | 'dialog' | 'popover';
  children: ReactNode;
}

/** What every sheet lies in: it holds the focus, and keeps clear of the keyboard. */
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
      {/* After the panel, so that the keyboard reaches the panel first. */}
      <Backdrop dims={!isPopover} onPress={onClose} />
    </Modal>
  );
}

const styles = StyleSheet.create({
  frame: { flex: 1, justifyContent: 'flex-end', pointerEvents: 'box-none' },
  dialogFrame: { justifyContent: 'center', alignItems: 'center', padding: 24 },
});
