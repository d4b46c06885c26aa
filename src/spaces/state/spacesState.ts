import type { SpacesBackend } from '../backend/spacesBackend';
import type { SpaceChannel } from '../model/channel';
import type { NotificationSetting, ReadState, SpaceMessage } from '../model/message';
import type { Space, SpaceMember, SpaceRole, SpaceUser } from '../model/space';
import type { SpaceStage, VoiceState } from '../model/voice';
import type { MessagePage } from './messagePage';
import type { VoiceEngine } from './voice/voiceEngine';

/** Immutable. A change creates new objects, and unchanged parts stay the same objects. */
export interface SpacesState extends SpacesUiState {
  backend: SpacesBackend | null;
  me: SpaceUser | null;
  /** The first load has succeeded or failed. Screens request nothing before that. */
  ready: boolean;
  /** Why the latest load of all spaces failed, as a text to show. */
  failure: string | null;
  spaceOrder: string[];
  spaces: Record<string, Space>;
  data: Record<string, SpaceData>;
  users: Record<string, SpaceUser>;
  /** By channel. Most channels have no page until they are opened. */
  messages: Record<string, MessagePage>;
  /** When somebody stops counting as typing, in ms since 1970, by channel and person. */
  typing: Record<string, Record<string, number>>;
  readStates: Record<string, ReadState>;
  /** By channel: the time up to which the server's mention count is complete. */
  countedUntil: Record<string, string>;
  /** The latest mentions that this device counted. Several events can report the same message. */
  countedMentions: CountedMention[];
  /** Rises with each received key of a private space. Screens then load locked content again. */
  keysReceived: number;
  notif: NotificationSetting[];
  speaking: Record<string, boolean>;
  /** Oldest first. */
  toasts: SpacesToast[];
  voiceEngine: VoiceEngine | null;
  voiceNotice: string | null;
}

export type CountedMention = Pick<SpaceMessage, 'id' | 'channelId' | 'createdAt'>;

/** What the device stores over a restart. Everything else comes from the backend. */
export interface SpacesUiState {
  activeSpaceId: string | null;
  /** The last open channel of each space. */
  lastChannel: Record<string, string>;
  /** Whether a category is collapsed, by its id. */
  collapsed: Record<string, boolean>;
}

export interface SpaceData {
  roles: SpaceRole[];
  members: SpaceMember[];
  /** Includes categories and threads. Not sorted. */
  channels: SpaceChannel[];
  voiceStates: VoiceState[];
  stages: SpaceStage[];
  /** A snapshot has been loaded. Before that, the lists only hold what single events reported. */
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
 * The person's voice state, but only while this device is in the voice channel. Without an engine,
 * the state belongs to another device of theirs, or to this one before the app was closed.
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
