import type { StoreApi } from 'zustand';
import type { SpacesBackend } from '../backend/spacesBackend';
import type { NotificationSetting, SpaceAttachment } from '../model/message';
import type { OwnStatus, SpaceUser } from '../model/space';
import type { SpacesState, SpacesToast } from './spacesState';

/**
 * Actions never reject, but show errors as toasts. Responses for an earlier account are ignored.
 */
export type SpacesStore = SpacesState &
  AccountActions &
  SpaceActions &
  MessageActions &
  ToastActions &
  VoiceActions;

/** The store as its actions get it, to read and change the state. */
export type Store = StoreApi<SpacesStore>;

export interface AccountActions {
  /** Does nothing if it already runs for the same person. */
  init(me: SpaceUser, makeBackend?: () => SpacesBackend): Promise<void>;
  teardown(): void;
  /** Loads all spaces again, and retries until that succeeds. */
  reload(): Promise<void>;
  /** Called when the person has changed their display name. */
  setMyName(displayName: string): void;
  /** Without `customStatus`, the current text stays. */
  setMyStatus(status: OwnStatus, customStatus?: string): void;
}

export interface SpaceActions {
  openSpace(spaceId: string | null): Promise<void>;
  refreshSpace(spaceId: string): Promise<void>;
  setLastChannel(spaceId: string, channelId: string): void;
  toggleCollapsed(categoryId: string): void;
  /** Applies on this device at once, even if the backend refuses it. */
  setNotification(setting: NotificationSetting): Promise<void>;
  /** Called after the person has created or joined a space. */
  applyDefaultNotify(spaceId: string): Promise<void>;
}

export interface MessageActions {
  /** Called each time a channel is shown. */
  loadMessages(channelId: string): Promise<void>;
  /** Replaces the loaded messages by the backend's current ones. */
  reloadMessages(channelId: string): Promise<void>;
  loadOlder(channelId: string): Promise<void>;
  /** The message is in the list at once, and stays there as failed if it can't be sent. */
  sendMessage(
    channelId: string,
    content: string,
    replyToId?: string | null,
    attachments?: SpaceAttachment[],
  ): Promise<void>;
  retryMessage(channelId: string, messageId: string): Promise<void>;
  /** Removes a message that could not be sent. */
  discardMessage(channelId: string, messageId: string): void;
  /** Marks this message and all later ones as unread, only on this device, until the next `ack`. */
  markUnread(channelId: string, messageId: string): void;
  /** Marks the channel as read. */
  ack(channelId: string): void;
}

export interface ToastActions {
  toast(text: string, kind?: SpacesToast['kind']): void;
  dismissToast(id: string): void;
  /**
   * Screens use this to change something in the backend. Returns undefined if the operation fails.
   */
  run<Result>(
    operation: (backend: SpacesBackend) => Promise<Result>,
    successText?: string,
  ): Promise<Result | undefined>;
}

export interface VoiceActions {
  joinVoice(channelId: string): Promise<void>;
  leaveVoice(): Promise<void>;
  setPushToTalk(pressed: boolean): void;
  toggleMute(): Promise<void>;
  toggleDeafen(): Promise<void>;
  toggleVideo(): Promise<void>;
  toggleScreen(): Promise<void>;
  setSpeaking(userId: string, speaking: boolean): void;
}
