/*
 * Sends one moderation action for the member whose voice state is given, using just its ids.
 */
import type { VoiceModeration } from '../../backend/spacesBackend';
import { useSpacesStore } from '../../backend/store/spacesStore';
import type { VoiceState } from '../../model/voice';

export const moderateVoice = ({ spaceId, userId }: VoiceState, action: VoiceModeration) =>
  useSpacesStore.getState().run((backend) => backend.moderateVoice(spaceId, userId, action));
