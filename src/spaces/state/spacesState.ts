import type { SpacesBackend } from '../backend/spacesBackend';
import type { SpaceChannel } from '../model/channel';
import type { NotificationSetting, ReadState, SpaceMessage } from '../model/message';
import type { Space, SpaceMember, SpaceRole, SpaceUser } from '../model/space';
import type { SpaceStage, VoiceState } from '../model/voice';
import type { MessagePage } from './messagePage';
import type { VoiceEngine } from './voice/voiceEngine';

/** Nothing in it is ever changed in place: what is the same stays the same object. */
export interface SpacesState extends SpacesUiState {
  backend: SpacesBackend | null;
  me: SpaceUser | null;
  /** The first load is over, whether it worked or not. Screens ask for nothing before. */
  ready: boolean;
  /** Why the latest load of all spaces did not work, for the person. */
  failure: string | null;
  spaceOrder: string[];
  spaces: Record<string, Space>;
  data: Record<string, SpaceData>;
  users: Record<string, SpaceUser>;
  /** Of the channels that were opened. */
  messages: Record<string, MessagePage>;
  /** By channel and person: until when. */
  typing: Record<string, Record<string, number>>;
  readStates: Record<string, ReadState>;
  /** By channel: until when the server has counted the mentions. */
  countedUntil: Record<string, string>;
  /** The latest that were counted here: one message is told of more than once. */
  countedMentions: CountedMention[];
  /** Rises with each key of a private space: who has fetched something locked asks again. */
  keysReceived: number;
  notif: NotificationSetting[];
  speaking: Record<string, boolean>;
  /** Oldest first. */
  toasts: SpacesToast[];
  voiceEngine: VoiceEngine | null;
  voiceNotice: string | null;
}

export type CountedMention = Pick<SpaceMessage, 'id' | 'channelId' | 'createdAt'>;

/** What outlives a restart. Everything else comes from the backend. */
export interface SpacesUiState {
  activeSpaceId: string | null;
  /** By space. */
  lastChannel: Record<string, string>;
  /** By category. */
  collapsed: Record<string, boolean>;
}

export interface SpaceData {
  roles: SpaceRole[];
  members: SpaceMember[];
  /** With categories and threads, in no order. */
  channels: SpaceChannel[];
  voiceStates: VoiceState[];
  stages: SpaceStage[];
  /** From a snapshot, not only from single events. */
  loaded: boolean;
}

export interface SpacesToast {
  id: string;
  kind: 'error' | 'success' | 'info';
  text: string;
}

export const NO_DATA: SpaceData = {
  roles: [],
  members: [],
  channels: [],
  voiceStates: [],
  stages: [],
  loaded: false,
};

export const SIGNED_OUT: SpacesState = {
  backend: null,
  me: null,
  ready: false,
  failure: null,
  spaceOrder: [],
  spaces: {},
  data: {},
  users: {},
  messages: {},
  typing: {},
  readStates: {},
  countedUntil: {},
  countedMentions: [],
  keysReceived: 0,
  notif: [],
  speaking: {},
  activeSpaceId: null,
  lastChannel: {},
  collapsed: {},
  toasts: [],
  voiceEngine: null,
  voiceNotice: null,
};

export function findChannel(
  { data }: Pick<SpacesState, 'data'>,
  channelId: string,
): SpaceChannel | undefined {
  for (const { channels } of Object.values(data)) {
    const channel = channels.find(({ id }) => id === channelId);
    if (channel) return channel;
  }
}

export const findSpaceOfChannel = (
  state: Pick<SpacesState, 'data'>,
  channelId: string,
): string | undefined => findChannel(state, channelId)?.spaceId;

/**
 * Only while this device takes part. Without an engine it is another one of theirs, or this one
 * before the app was closed.
 */
export const myVoiceState = ({
  data,
  me,
  voiceEngine,
}: Pick<SpacesState, 'data' | 'me' | 'voiceEngine'>): VoiceState | undefined =>
  voiceEngine
    ? Object.values(data)
        .flatMap(({ voiceStates }) => voiceStates)
        .find(({ userId }) => userId === me?.id)
    : undefined;
