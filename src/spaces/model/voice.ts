/** A person is in at most one voice or stage channel, of all spaces together. */
export interface VoiceState {
  userId: string;
  spaceId: string;
  channelId: string;
  selfMute: boolean;
  selfDeaf: boolean;
  /** By a moderator. */
  serverMute: boolean;
  serverDeaf: boolean;
  selfVideo: boolean;
  selfStream: boolean;
  /** In the audience of a stage. */
  suppress: boolean;
  joinedAt: string;
  /** While the hand is raised. */
  requestToSpeakAt?: string | null;
}

export interface SpaceStage {
  channelId: string;
  topic: string;
  startedBy: string;
  startedAt: string;
}

export const cannotSpeak = ({ selfMute, serverMute, suppress }: VoiceState): boolean =>
  selfMute || serverMute || suppress;

export const cannotHear = ({ selfDeaf, serverDeaf }: VoiceState): boolean => selfDeaf || serverDeaf;

/** With every flag off, but for those that are given. */
export const voiceStateOf = (
  fields: Pick<VoiceState, 'userId' | 'spaceId' | 'channelId' | 'joinedAt'> & Partial<VoiceState>,
): VoiceState => ({
  selfMute: false,
  selfDeaf: false,
  serverMute: false,
  serverDeaf: false,
  selfVideo: false,
  selfStream: false,
  suppress: false,
  ...fields,
});
