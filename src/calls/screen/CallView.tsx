import { StatusBar } from 'expo-status-bar';
import type { ActiveCall } from '../callStore';
import type { CallExit } from './CallHeader';
import { PortraitLayout } from './PortraitLayout';
import { StageLayout } from './StageLayout';
import { callHasStage } from './stageRules';

/** Fills a screen or a window with a call. Only the exit button leads anywhere else. */
export function CallView({ call, exit }: { call: ActiveCall | null; exit: CallExit }) {
  return (
    <>
      <StatusBar style="light" />
      {call && callHasStage(call) ? (
        <StageLayout call={call} exit={exit} />
      ) : (
        <PortraitLayout call={call} exit={exit} />
      )}
    </>
  );
}
