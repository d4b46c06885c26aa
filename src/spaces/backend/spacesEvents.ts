import type { SpaceChannel } from '../model/channel';
import type { SpaceMessage } from '../model/message';
import type { Space, SpaceMember, SpaceRole, SpaceSnapshot, SpaceUser } from '../model/space';
import type { SpaceStage, VoiceState } from '../model/voice';

/** The same upsert can arrive twice. */
export type SpacesEvent =
  | { type: 'space.upsert'; space: Space }
  | { type: 'space.remove'; spaceId: string }
  /** `meanwhile` are events that arrived during the request, and may be newer than the snapshot. */
  | { type: 'snapshot'; snapshot: SpaceSnapshot; meanwhile?: SpacesEvent[] }
  | { type: 'channel.upsert'; channel: SpaceChannel }
  | { type: 'channel.remove'; spaceId: string; channelId: string }
  | { type: 'role.upsert'; role: SpaceRole }
  | { type: 'role.remove'; spaceId: string; roleId: string }
  | { type: 'member.upsert'; member: SpaceMember; user?: SpaceUser }
  | { type: 'member.remove'; spaceId: string; userId: string }
  | { type: 'user.upsert'; users: UserChange[] }
  | { type: 'message.upsert'; message: SpaceMessage }
  | { type: 'message.remove'; channelId: string; messageId: string }
  | { type: 'typing'; channelId: string; userId: string }
  | { type: 'voice.upsert'; state: VoiceState }
  | ({ type: 'voice.remove' } & Pick<VoiceState, 'userId' | 'channelId' | 'joinedAt'>)
  | { type: 'voice.speaking'; userId: string; speaking: boolean }
  | { type: 'stage.upsert'; stage: SpaceStage }
  | { type: 'stage.remove'; channelId: string }
  /** Too much has changed for single events, so a new snapshot is needed. */
  | { type: 'refresh'; spaceId: string }
  /**
   * Events may have been missed, about the person's spaces as a whole or about a channel's
   * messages.
   */
  | { type: 'reload' }
  | { type: 'messages.reload'; channelId: string }
  /** Content that was locked may be readable now. */
  | { type: 'key.received' }
  | ChannelBump;

export type UserChange = Pick<SpaceUser, 'id'> & Partial<SpaceUser>;

/** Reports a new message to people who don't have its channel open. */
export interface ChannelBump
  extends Pick<
      SpaceMessage,
      'spaceId' | 'channelId' | 'authorId' | 'mentions' | 'mentionEveryone' | 'createdAt'
    >,
    Pick<SpaceChannel, 'messageCount'> {
  type: 'channel.bump';
  lastMessageId: string;
}

export type SpacesListener = (event: SpacesEvent) => void;

/** The listeners of one backend. */
export class SpacesListeners {
  readonly #listeners = new Set<SpacesListener>();

  subscribe(listener: SpacesListener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  emit(event: SpacesEvent): void {
    for (const listener of this.#listeners) {
      try {
        listener(event);
      } catch (error) {
        console.error('[Spaces] listener error', error);
      }
    }
  }

  clear(): void {
    this.#listeners.clear();
  }
}
