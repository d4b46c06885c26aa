import { create } from 'zustand';
import { keepPerAccount } from '@/core/auth/personalState';
import type { SpaceMessage } from '../model/message';

/** What is being written in a channel. */
export interface WrittenText {
  text: string;
  /** Of the mentions that were chosen. */
  tokensByInsert: Record<string, string>;
  /** How many ended with the app before they were sent, and have to be added again. */
  lostPhotos: number;
}

interface Unsent {
  /** By channel. */
  drafts: Record<string, WrittenText>;
  /** On their way, or refused. */
  messages: SpaceMessage[];
}

/** The words that the device keeps until the backend has them, as it keeps the drafts of chats. */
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

/** The server has them, though the answer was lost. */
export function forgetArrived(arrived: SpaceMessage[]): void {
  const nonces = new Set(arrived.map(({ nonce }) => nonce));
  for (const { id } of useUnsent.getState().messages) if (nonces.has(id)) forgetUnsent(id);
}

/** Of channels that have gone. */
export const forgetUnsentIn = (isGone: (channelId: string) => boolean): void =>
  useUnsent.setState(({ drafts, messages }) => ({
    drafts: Object.fromEntries(Object.entries(drafts).filter(([id]) => !isGone(id))),
    messages: messages.filter(({ channelId }) => !isGone(channelId)),
  }));
