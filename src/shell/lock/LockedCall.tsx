import { useCallStore } from '@/calls/callStore';
import { CallView } from '@/calls/screen/CallView';
import { useTx } from '@/i18n/phrases';
import { unlock } from './appLock';
import { LockScreen } from './LockScreen';

/**
 * Shows a call above the lock, so that it can be answered, declined and ended without unlocking.
 * Without a call, shows the lock screen.
 */
export function LockedCall() {
  const tx = useTx();
  const call = useCallStore((state) => state.call);
  if (!call) return <LockScreen />;
  return (
    <CallView call={call} exit={{ icon: 'fingerprint', label: tx('Unlock'), onPress: unlock }} />
  );
}
