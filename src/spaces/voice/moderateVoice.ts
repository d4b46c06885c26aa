/*
 * Sends a moderation action for one member's voice state to the backend through the store's run.
 */
import type { VoiceModeration } from '../backend/spacesBackend';
import type { VoiceState } from '../model/voice';
import { useSpacesStore } from '../state/spacesStore';

export const moderateVoice = ({ spaceId, userId }: VoiceState, action: VoiceModeration) =>
  useSpacesStore.getState().run((backend) => backend.moderateVoice(spaceId, userId, action));
