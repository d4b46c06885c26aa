/** A person is in at most one voice or stage channel, of all spaces together. */
export interface VoiceState {
  userId: string;
  spaceId: string;
  channelId: string;
  selfMute: boolean;
  selfDeaf: boolean;
  /** A moderator has muted the person. `serverDeaf` means the same for deafening. */
  serverMute: boolean;
  serverDeaf: boolean;
  selfVideo: boolean;
  selfStream: boolean;
  /** The person is in the audience of a stage and can't speak. */
  suppress: boolean;
  joinedAt: string;
  /** When the person raised their hand. Missing while it isn't raised. */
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

/** Creates a voice state. Flags that are missing in `fields` are off. */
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
