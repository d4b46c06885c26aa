import type { ActiveCall } from '../callStore';
import { isInCall } from '../rules/callRecord';

/** Returns whether the screen is filled with videos or tiles instead of one avatar. */
export function callHasStage({ kind, status, local, participants: [other] }: ActiveCall): boolean {
  const hasPicture = local.cameraOn || local.screenSharing || other?.videoEnabled === true;
  return isInCall(status) && (kind === 'group' || hasPicture);
}

export function gridShape(tiles: number, isWide: boolean): { cols: number; rows: number } {
  const few = isWide ? tiles : 1;
  const many = isWide && tiles > 4 ? 3 : 2;
  const cols = tiles <= 2 ? few : many;
  return { cols, rows: Math.ceil(tiles / cols) };
}
