import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { keepPerAccount } from '@/core/auth/personalState';
import { cutText } from '@/core/cutText';
import { MAX_TEXT_LENGTH } from '@/core/storage/messageRecord';
import { keyValueStore } from '@/platform/storage/keyValueStore';

/** Flags by conversation id. Conversations that are missing have no flag. */
export type Flags = Record<string, true>;

interface ChatPrefs {
  /** Archived chats stay archived when messages arrive. */
  keepArchived: boolean;
  autoDownloadPhotos: boolean;
  favorites: Flags;
  markedUnread: Flags;
  /** Texts that were not sent yet, by conversation id. */
  drafts: Record<string, string>;
  /** Texts that were sent and may not be stored as messages yet, by message id. */
  leaving: Record<string, { conversationId: string; text: string }>;
}

interface ChatPrefsState extends ChatPrefs {
  setKeepArchived(value: boolean): void;
  setAutoDownloadPhotos(value: boolean): void;
  setFavorite(conversationId: string, on: boolean): void;
  setMarkedUnread(conversationId: string, on: boolean): void;
  setDraft(conversationId: string, text: string): void;
  /** Moves a draft to `leaving` in one step, so that the text is never lost. */
  leaveDraft(conversationId: string, messageId: string, text: string): void;
  forgetLeaving(messageId: string): void;
  /** Removes everything about a deleted chat, also its unsent texts. */
  forgetChat(conversationId: string): void;
}

export const useChatPrefsStore = create<ChatPrefsState>()(
  persist(
    (set) => ({
      keepArchived: false,
      autoDownloadPhotos: false,
      favorites: {},
      markedUnread: {},
      drafts: {},
      leaving: {},

      setKeepArchived: (keepArchived) => set({ keepArchived }),
      setAutoDownloadPhotos: (autoDownloadPhotos) => set({ autoDownloadPhotos }),
      setFavorite: (conversationId, on) =>
        set(({ favorites }) => ({ favorites: withFlag(favorites, conversationId, on) })),
      setMarkedUnread: (conversationId, on) =>
        set(({ markedUnread }) => ({ markedUnread: withFlag(markedUnread, conversationId, on) })),
      setDraft: (conversationId, text) =>
        set(({ drafts }) => ({ drafts: withDraft(drafts, conversationId, text) })),
      leaveDraft: (conversationId, messageId, text) =>
        set(({ drafts, leaving }) => ({
          drafts: withDraft(drafts, conversationId, ''),
          leaving: { ...leaving, [messageId]: { conversationId, text } },
        })),
      forgetLeaving: (messageId) =>
        set(({ leaving: { [messageId]: _, ...others } }) => ({ leaving: others })),
      forgetChat: (conversationId) =>
        set(({ favorites, markedUnread, drafts, leaving }) => ({
          favorites: withFlag(favorites, conversationId, false),
          markedUnread: withFlag(markedUnread, conversationId, false),
          drafts: withDraft(drafts, conversationId, ''),
          leaving: Object.fromEntries(
            Object.entries(leaving).filter(([, text]) => text.conversationId !== conversationId),
          ),
        })),
    }),
    {
      name: 'halu-chat-prefs',
      storage: createJSONStorage(() => keyValueStore),
      partialize: ({ keepArchived, autoDownloadPhotos }) => ({ keepArchived, autoDownloadPhotos }),
    },
  ),
);

// Otherwise, if two people share a device and a chat, one would see the unsent texts of the other.
keepPerAccount(useChatPrefsStore, 'halu-chat-prefs', [
  'favorites',
  'markedUnread',
  'drafts',
  'leaving',
]);

/** Returns the same object if nothing changes, so that no listener is called. */
export function withFlag(flags: Flags, conversationId: string, on: boolean): Flags {
  if (on === Boolean(flags[conversationId])) return flags;
  const { [conversationId]: _, ...others } = flags;
  return on ? { ...others, [conversationId]: true } : others;
}

function withDraft(drafts: Record<string, string>, conversationId: string, text: string) {
  const draft = text.trim() ? cutText(text, MAX_TEXT_LENGTH) : '';
  const { [conversationId]: stored = '', ...others } = drafts;
  if (draft === stored) return drafts;
  return draft ? { ...others, [conversationId]: draft } : others;
}
