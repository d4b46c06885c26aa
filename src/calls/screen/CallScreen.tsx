import { useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { Modal } from '@/ui/Modal';
import { useLayout } from '@/ui/useLayout';
import { useCallStore } from '../callStore';
import { useCallWindow } from '../placeCall';
import { isCallFinished } from '../rules/callRecord';
import type { CallExit } from './CallHeader';
import { CallView } from './CallView';

const LEAVE_MS = 1200;
const LEAVE_AFTER_FAILURE_MS = 2500;

/** Shows this device's call. After the call, shows for a moment how it ended, and then closes. */
export function CallScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  const { call, leaveAfterMs } = useShownCall(id);
  const exit = useMinimise(() => goBackOr('/(tabs)/chats'));
  useFocusEffect(
    useCallback(() => {
      if (leaveAfterMs === null) return;
      const timer = setTimeout(() => goBackOr('/(tabs)/calls'), leaveAfterMs);
      return () => clearTimeout(timer);
    }, [leaveAfterMs]),
  );
  return <CallView call={call} exit={exit} />;
}

/**
 * Shows the call over an open sheet. The sheet stays open below, with everything that was typed in
 * it.
 */
export function CallWindow({ id }: { id: string }) {
  const { call, leaveAfterMs } = useShownCall(id);
  const exit = useMinimise(closeWindow);
  useEffect(() => {
    if (leaveAfterMs === null) return;
    const timer = setTimeout(closeWindow, leaveAfterMs);
    return () => clearTimeout(timer);
  }, [leaveAfterMs]);
  return (
    <Modal
      aria-label={call?.peerName}
      onRequestClose={closeWindow}
      statusBarTranslucent
      navigationBarTranslucent
    >
      <CallView call={call} exit={exit} />
    </Modal>
  );
}

const closeWindow = () => useCallWindow.setState({ id: null });

function useShownCall(id: string) {
  const current = useCallStore((state) => state.call);
  // Keep the last call, because the service removes a finished one before its screen has closed.
  const [call, setCall] = useState(current);
  if (current && current !== call) setCall(current);

  const isOver = !current || current.id !== id || isCallFinished(current.status);
  const delayMs = call?.status === 'failed' ? LEAVE_AFTER_FAILURE_MS : LEAVE_MS;
  return { call, leaveAfterMs: isOver ? delayMs : null };
}

function useMinimise(onPress: () => void): CallExit {
  const t = useT();
  const { isWide } = useLayout();
  return { icon: isWide ? 'back' : 'down', label: t('call.minimise'), onPress };
}
