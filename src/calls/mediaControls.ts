import { type Phrase, tx } from '@/i18n/phrases';
import { callService } from './callService';
import type { LocalMedia } from './connection/localMedia';

/**
 * These functions handle the buttons of a running call. If one fails, the call continues and shows
 * a notice.
 */

export function toggleMute(): void {
  const local = callService.current?.local;
  local?.setMicMuted(!local.state.micMuted);
}

export const toggleCamera = () =>
  orNotice('Camera unavailable', (local) => local.setCameraOn(!local.state.cameraOn));

export const flipCamera = () => orNotice("Couldn't switch camera", (local) => local.flipCamera());

export const toggleScreenShare = () =>
  orNotice("Couldn't share the screen", (local) =>
    local.state.screenSharing ? local.stopScreenShare() : local.startScreenShare(),
  );

export function toggleSpeaker(): void {
  const call = callService.current;
  if (!call?.local) return;
  call.sound.toggle();
  call.emit();
}

async function orNotice(failure: Phrase, work: (local: LocalMedia) => Promise<void>) {
  const call = callService.current;
  // Don't show the system's error message, because it is in English and meant for developers.
  if (call?.local) await work(call.local).catch(() => call.showNotice(tx(failure)));
}
