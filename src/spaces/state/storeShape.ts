import type { StoreApi } from 'zustand';
import type { SpacesBackend } from '../backend/spacesBackend';
import type { NotificationSetting, SpaceAttachment } from '../model/message';
import type { OwnStatus, SpaceUser } from '../model/space';
import type { SpacesState, SpacesToast } from './spacesState';

/** No action fails: it shows a toast. What comes back for an earlier account is dropped. */
export type SpacesStore = SpacesState &
  AccountActions &
  SpaceActions &
  MessageActions &
  ToastActions &
  VoiceActions;

/** What the files of the store are handed. */
export type Store = StoreApi<SpacesStore>;

export interface AccountActions {
  /** Does nothing for the person for whom it runs already. */
  init(me: SpaceUser, makeBackend?: () => SpacesBackend): Promise<void>;
  teardown(): void;
  /** Loads all spaces anew, and keeps trying until that has worked. */
  reload(): Promise<void>;
  /** Called when the person has changed their display name. */
  setMyName(displayName: string): void;
  /** Without a text, the one that was set before stays. */
  setMyStatus(status: OwnStatus, customStatus?: string): void;
}

export interface SpaceActions {
  openSpace(spaceId: string | null): Promise<void>;
  refreshSpace(spaceId: string): Promise<void>;
  setLastChannel(spaceId: string, channelId: string): void;
  toggleCollapsed(categoryId: string): void;
  /** Holds on this device at once, whatever the backend says. */
  setNotification(setting: NotificationSetting): Promise<void>;
  /** For a space that the person has just made or joined. */
  applyDefaultNotify(spaceId: string): Promise<void>;
}

export interface MessageActions {
  /** Each time a channel is shown. */
  loadMessages(channelId: string): Promise<void>;
  /** Replaces those that are loaded by what the backend has now. */
  reloadMessages(channelId: string): Promise<void>;
  loadOlder(channelId: string): Promise<void>;
  /** It is in the list at once, and stays there as failed when it is refused. */
  sendMessage(
    channelId: string,
    content: string,
    replyToId?: string | null,
    attachments?: SpaceAttachment[],
  ): Promise<void>;
  retryMessage(channelId: string, messageId: string): Promise<void>;
  /** Takes one that could not be sent out of the list. */
  discardMessage(channelId: string, messageId: string): void;
  /** From this message on, on this device, until the next `ack`. */
  markUnread(channelId: string, messageId: string): void;
  /** Marks the channel as read. */
  ack(channelId: string): void;
}

export interface ToastActions {
  toast(text: string, kind?: SpacesToast['kind']): void;
  dismissToast(id: string): void;
  /** How screens write. Gives nothing when the operation has failed. */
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
