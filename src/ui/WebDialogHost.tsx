/*
 * Turns the queue of dialog requests in `useWebDialog` into modals. The host shows the first
 * request, and each way out of it, a button or a request to close, goes through `settle` with the
 * id of the dialog. Importing this module also registers a step for signing out, which works on
 * the store directly and so needs no mounted host.
 */
import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { onSignedOut } from '@/core/auth/signOutSteps';
import {
  markWebDialogHost,
  useWebDialog,
  type WebDialogRequest,
} from '@/platform/system/webDialog';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from './Button';
import { Modal } from './Modal';
import { modalAnimation } from './motion/engine';
import { fadeIn, zoomIn } from './motion/entering';
import { MotionView } from './motion/Motion';

/**
 * Shows dialogs in a browser, one after another. Renders nothing on a phone, which has its own
 * dialogs.
 */
export function WebDialogHost() {
  const dialog = useWebDialog((state) => state.queue[0]);

  // Tells the platform code whether a host is mounted. The cleanup takes the mark back when the
  // host goes away.
  useEffect(() => {
    markWebDialogHost(true);
    return () => markWebDialogHost(false);
  }, []);

  // The id as key gives every request a new `WebDialog`, so that nothing carries over from the
  // dialog before it, even if both have the same texts.
  return dialog ? <WebDialog key={dialog.id} {...dialog} /> : null;
}

// Close all dialogs after signing out. They may name the person's chats, and nobody else should
// answer them.
onSignedOut(() => {
  // Null is also the answer when a dialog is dismissed without a button, so no action is chosen
  // here.
  const { queue, settle } = useWebDialog.getState();
  for (const { id } of queue) settle(id, null);
});

function WebDialog({ id, title, message, buttons }: WebDialogRequest) {
  const styles = useStyles();
  const settle = useWebDialog((state) => state.settle);
  // Labels are the keys of the buttons, so they must differ within a dialog.
  return (
    <Modal
      transparent
      animationType={modalAnimation}
      aria-label={title}
      onRequestClose={() => settle(id, null)}
    >
      <MotionView style={[styles.backdrop, fadeIn]}>
        <MotionView style={[styles.box, zoomIn]}>
          <Text role="heading" style={styles.title}>
            {title}
          </Text>
          {!!message && <Text style={styles.message}>{message}</Text>}
          <View style={styles.buttons}>
            {buttons.map((button) => (
              <Button
                key={button.label}
                label={button.label}
                size="md"
                variant={VARIANTS[button.style ?? 'default']}
                onPress={() => settle(id, button)}
              />
            ))}
          </View>
        </MotionView>
      </MotionView>
    </Modal>
  );
}

/**
 * A button without a `style` counts as `default` and looks primary.
 */
const VARIANTS = { default: 'primary', cancel: 'ghost', destructive: 'danger' } as const;

const useStyles = makeStyles((c, type) => ({
  backdrop: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 24,
    backgroundColor: c.overlay,
  },
  box: {
    width: '100%',
    maxWidth: 400,
    padding: 22,
    gap: 8,
    borderRadius: 24,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  title: type.h3,
  message: type.bodyMuted,
  buttons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: 10,
    marginTop: 14,
  },
}));
