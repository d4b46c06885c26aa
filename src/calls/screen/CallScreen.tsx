import { useFocusEffect, useLocalSearchParams } from 'expo-router';
import { StatusBar } from 'expo-status-bar';
import { useCallback, useState } from 'react';
import { goBackOr } from '@/ui/goBackOr';
import { useCallStore } from '../callStore';
import { isCallFinished } from '../rules/callRecord';
import { PortraitLayout } from './PortraitLayout';
import { StageLayout } from './StageLayout';
import { callHasStage } from './stageRules';

const LEAVE_MS = 1200;
const LEAVE_AFTER_FAILURE_MS = 2500;

/** The call of this device. It stays for a moment to tell how the call has ended, and then goes. */
export function CallScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  const current = useCallStore((state) => state.call);
  // The service forgets a finished call before this screen has gone.
  const [call, setCall] = useState(current);
  if (current && current !== call) setCall(current);

  const isOver = !current || current.id !== id || isCallFinished(current.status);
  const delayMs = call?.status === 'failed' ? LEAVE_AFTER_FAILURE_MS : LEAVE_MS;
  useFocusEffect(
    useCallback(() => {
      if (!isOver) return;
      const timer = setTimeout(() => goBackOr('/(tabs)/calls'), delayMs);
      return () => clearTimeout(timer);
    }, [isOver, delayMs]),
  );

  return (
    <>
      <StatusBar style="light" />
      {call && callHasStage(call) ? <StageLayout call={call} /> : <PortraitLayout call={call} />}
    </>
  );
}
