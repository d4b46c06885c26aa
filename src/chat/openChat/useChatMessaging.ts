/*
 * Gathers what a person can do with messages that are already in a chat: edit, select, forward,
 * star, search and read earlier versions. Each group of actions is a small hook with its own
 * state, and useChatMessaging merges their results into one object. Selection and forwarding store
 * only ids and look the messages up in the store on each render, so they follow changes and
 * deletions. Starring and forwarding receive clearSelection, because they can start from a
 * selection and should end it.
 */
import { useState } from 'react';
import { friendlyError } from '@/core/backend';
import { serverNow } from '@/core/serverClock';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { toggled } from '@/core/toggled';
import { t } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { canDeleteForEveryone } from '@/messages/rules/deleteRules';
import { canEditMessage, editHistory } from '@/messages/rules/editRules';
import { checkForwardSelection, isForwardable } from '@/messages/rules/forwardRules';
import { messagingStore } from '@/messages/stored/messagingStore';
import { copyText } from '@/platform/system/clipboard';
import { notify } from '@/ui/dialogs';
import { orTell } from '@/ui/orTell';
import { useChatSearch } from './useChatSearch';
import { useShownMessage } from './useConversation';
import { useHeldMessage } from './useHeldMessage';

export type ChatMessaging = ReturnType<typeof useChatMessaging>;

const NO_MESSAGES: MessageRecord[] = [];

/** The actions for the messages of one conversation, apart from writing new ones. */
export function useChatMessaging(conversationId: string, userId: string | undefined) {
  const selection = useSelection(conversationId);
  const { clearSelection } = selection;
  return {
    ...useEditing(conversationId, userId),
    ...selection,
    ...useForwarding(conversationId, clearSelection),
    // The selection ends whether or not the stars could be changed, unlike copying and deleting,
    // which keep it after a failure.
    toggleStar: (messages: MessageRecord[]) => toggleStar(messages).finally(clearSelection),
    ...useHistory(conversationId),
    ...useSearch(conversationId),
  };
}

function useEditing(conversationId: string, userId: string | undefined) {
  // A missing message counts as not editable. This matters for useHeldMessage, which asks once
  // when the screen starts: if the message of an earlier screen is not found or too old, the edit
  // is not resumed.
  const canEdit = (message?: MessageRecord | null): boolean =>
    Boolean(message && userId && canEditMessage(message, userId, serverNow()).ok);
  const { message: editing, hold: setEditing } = useHeldMessage('edit', conversationId, canEdit);

  return {
    editing,

    /** Returns the text to edit, or null if the message can't be edited. */
    startEdit(message: MessageRecord): string | null {
      if (!userId) return null;
      // Asks the rule directly instead of using canEdit, because the notice needs the reason for a
      // refusal.
      const verdict = canEditMessage(message, userId, serverNow());
      if (verdict.ok) {
        setEditing(message);
        return message.content ?? '';
      }
      notify(t('messages.cantEdit'), friendlyError({ message: verdict.reason }));
      return null;
    },

    cancelEdit: () => setEditing(null),

    /** Returns whether the message has its new text. */
    async submitEdit(text: string): Promise<boolean> {
      if (!editing) return false;
      // Ends the edit at once instead of waiting for the result. The constant from this render
      // still holds the message for the call below.
      setEditing(null);
      const { edit } = useMessagesStore.getState();
      return orTell('messages.editFailed', edit(editing, text), t('messages.editFailedBody'));
    },

    canEdit,

    canDeleteEveryone: (message?: MessageRecord | null): boolean =>
      Boolean(message && userId && canDeleteForEveryone(message, userId, serverNow())),
  };
}

function useSelection(conversationId: string) {
  const [selectedIds, setSelectedIds] = useState<string[]>([]);
  // The ids are in the order of tapping, but the messages come in the order of the chat. Copying
  // and deleting rely on that.
  const selectedMessages = useMessagesWith(conversationId, selectedIds);
  const clearSelection = () => setSelectedIds([]);

  return {
    selecting: selectedIds.length > 0,
    /** In the order in which they were selected. */
    selectedIds,
    /** The oldest first. */
    selectedMessages,
    startSelect: ({ id }: MessageRecord) => setSelectedIds([id]),
    toggleSelect: ({ id }: MessageRecord) => setSelectedIds((ids) => toggled(ids, id)),
    clearSelection,

    async copySelection() {
      const texts = selectedMessages.flatMap(({ messageType, content }) =>
        messageType === 'text' && content ? content : [],
      );
      // With no text to copy, the selection simply ends. Otherwise it ends only after copying
      // worked, so that a failed attempt can be repeated.
      if (texts.length === 0 || (await orTell('thread.copy', copyText(texts.join('\n')))))
        clearSelection();
    },

    /** Deletes the messages on this device. Those that could not be deleted stay selected. */
    async deleteSelectionForMe() {
      const { deleteMessage } = useMessagesStore.getState();
      // One after the other, up to the first failure, so the person sees one notice at most. The
      // loop runs over the list of this render, which doesn't shift while messages leave the
      // store.
      for (const message of selectedMessages)
        if (!(await orTell('thread.deleteFailed', deleteMessage(message, false)))) return;
      clearSelection();
    },
  };
}

/** The current versions of the messages with these ids, the oldest first. */
function useMessagesWith(conversationId: string, ids: string[]): MessageRecord[] {
  // The filter stays outside the selector. A selector that returns a new array each time would
  // look like a change at every update of the store.
  const messages = useMessagesStore(({ chats }) => chats[conversationId]?.messages) ?? NO_MESSAGES;
  return messages.filter(({ id }) => ids.includes(id));
}

/**
 * The messages to forward. Those that are deleted or disappear while the person chooses a chat are
 * left out.
 */
function useForwarding(conversationId: string, clearSelection: () => void) {
  const [ids, setIds] = useState<string[]>([]);
  // Filters again although openForward did so, because a message can be deleted while the sheet is
  // open.
  const left = useMessagesWith(conversationId, ids).filter(isForwardable);
  // Null instead of an empty list, so the sheet has nothing to show once the last message is gone.
  const forwarding = left.length > 0 ? left : null;

  return {
    forwarding,

    openForward(messages: MessageRecord[]) {
      const forwardable = messages.filter(isForwardable);
      if (forwardable.length === 0)
        return notify(t('messages.cantForward'), t('messages.cantForwardBody'));
      // Counts only what can be forwarded: 30 texts and one deleted message pass a limit of 30. A
      // refusal leaves the stored ids as they were.
      const verdict = checkForwardSelection(forwardable, 1);
      if (verdict.ok) setIds(forwardable.map(({ id }) => id));
      else notify(t('messages.forwardFailed'), verdict.reason);
    },

    closeForward: () => setIds([]),

    async doForward(conversationIds: string[]) {
      if (!forwarding) return;
      try {
        const { failed } = await useMessagesStore.getState().forward(forwarding, conversationIds);
        // Reached when the call resolves, even if some messages failed, which are then counted in
        // a notice. If it throws, the ids and the selection stay for another attempt.
        setIds([]);
        clearSelection();
        if (failed > 0)
          notify(
            t('messages.someNotForwarded'),
            t('messages.someNotForwardedBody', { count: failed }),
          );
      } catch (error) {
        notify(t('messages.forwardFailed'), friendlyError(error, t('messages.forwardFailedBody')));
      }
    },
  };
}

/** Adds a star to all messages, or removes it if all have one. */
async function toggleStar(messages: MessageRecord[]): Promise<void> {
  // Without this, every() would be true for an empty list and the store would be asked to remove
  // stars from nothing.
  if (messages.length === 0) return;
  const starred = !messages.every((message) => message.starred);
  await orTell('messages.starFailed', useMessagesStore.getState().star(messages, starred));
}

function useHistory(conversationId: string) {
  const [shown, show] = useState<{ id: string; versions: ReturnType<typeof editHistory> }>();
  const message = useShownMessage(conversationId, shown?.id ?? null);

  return {
    /** The versions of one message, the oldest first. Null again when the message is deleted. */
    history: shown && message && !message.revokedAt ? shown.versions : null,
    async showHistory({ id, content = '', createdAt }: MessageRecord) {
      // Waits for the stored edits before showing anything, so the history appears complete. The
      // versions are not loaded again while it is open.
      show({ id, versions: editHistory(content, createdAt, await messagingStore.getEdits(id)) });
    },
    closeHistory: () => show(undefined),
  };
}

function useSearch(conversationId: string) {
  const [searchOpen, setSearchOpen] = useState(false);
  const { jumpTo, clearFocus } = useMessagesStore.getState();
  const search = useChatSearch(conversationId, (messageId) => jumpTo(conversationId, messageId));

  return {
    searchOpen,
    openSearch: () => setSearchOpen(true),
    // Hiding the search is not enough. The query lives in useChatSearch and the focused message in
    // the store, so each is reset here.
    closeSearch() {
      setSearchOpen(false);
      search.setQuery('');
      clearFocus(conversationId);
    },
    search,
    focusMessageId: useMessagesStore(({ chats }) => chats[conversationId]?.focusMessageId) ?? null,
  };
}
