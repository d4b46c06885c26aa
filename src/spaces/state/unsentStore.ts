import { create } from 'zustand';
import { keepPerAccount } from '@/core/auth/personalState';
import type { SpaceMessage } from '../model/message';

/** What is being written in a channel. */
export interface WrittenText {
  text: string;
  /** The token of each chosen mention, by the name that the text shows for it. */
  tokensByInsert: Record<string, string>;
  /** How many photos were lost when the app closed, and have to be added again. */
  lostPhotos: number;
}

interface Unsent {
  /** By channel. */
  drafts: Record<string, WrittenText>;
  /** Messages that are being sent or have failed. */
  messages: SpaceMessage[];
}

/** Unsent texts, which the device stores until the backend has them, like the drafts of chats. */
export const useUnsent = create<Unsent>()(() => ({ drafts: {}, messages: [] }));

export const unsentIsLoaded = keepPerAccount(useUnsent, 'halu-spaces-unsent', [
  'drafts',
  'messages',
]);

export const keepDrafts = (written: Record<string, WrittenText>): void =>
  useUnsent.setState(({ drafts }) => ({
    drafts: Object.fromEntries(
      Object.entries({ ...drafts, ...written }).filter(
        ([, { text, lostPhotos }]) => text.trim() !== '' || lostPhotos > 0,
      ),
    ),
  }));

export const keepUnsent = (message: SpaceMessage): void =>
  useUnsent.setState(({ messages }) => ({
    messages: [...messages.filter(({ id }) => id !== message.id), message],
  }));

export const forgetUnsent = (nonce: string): void =>
  useUnsent.setState(({ messages }) => ({ messages: messages.filter(({ id }) => id !== nonce) }));

/** Forgets messages that the server has stored, even if its response was lost. */
export function forgetArrived(arrived: SpaceMessage[]): void {
  const nonces = new Set(arrived.map(({ nonce }) => nonce));
  for (const { id } of useUnsent.getState().messages) if (nonces.has(id)) forgetUnsent(id);
}

/** Forgets the drafts and messages of removed channels. */
export const forgetUnsentIn = (isGone: (channelId: string) => boolean): void =>
  useUnsent.setState(({ drafts, messages }) => ({
    drafts: Object.fromEntries(Object.entries(drafts).filter(([id]) => !isGone(id))),
    messages: messages.filter(({ channelId }) => !isGone(channelId)),
  }));
