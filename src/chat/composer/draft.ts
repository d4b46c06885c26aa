import { currentSession } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { generateUUID } from '@/core/backend';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import { databaseService } from '@/core/storage/databaseService';

const SAVE_DELAY_MS = 300;

/** The new text of the message with this id. */
export interface Edit {
  id: string;
  text: string;
}
export const NO_EDIT: Edit = { id: '', text: '' };

/** Unfinished edits. They are kept in memory only, because an edit takes minutes at most. */
const editByConversation = new Map<string, Edit>();
onSignedOut(() => editByConversation.clear());

/**
 * Ids of texts that were sent or restored since the app started. Other texts are from an earlier
 * run.
 */
const leavingNow = new Set<string>();

/** A text that is being stored as the message with this id. */
export interface Leaving {
  id: string;
  onStored(): void;
}

/**
 * Called when the app starts. Deletes the copies of sent texts that were stored as messages, so
 * that no copy is left when such a message is deleted.
 */
export async function forgetStoredTexts(): Promise<void> {
  const { leaving, forgetLeaving } = useChatPrefsStore.getState();
  for (const id of Object.keys(leaving).filter((one) => !leavingNow.has(one)))
    if (await databaseService.getMessage(id)) forgetLeaving(id);
}

/** The text that is being typed in a chat. It is kept when the person opens another chat. */
export function openDraft(conversationId: string) {
  const { drafts, setDraft, leaveDraft, forgetLeaving } = useChatPrefsStore.getState();
  let text = drafts[conversationId] ?? '';
  let saving: ReturnType<typeof setTimeout> | undefined;

  function save() {
    clearTimeout(saving);
    // After signing out, this chat closes a little later. Its draft must not be saved then.
    if (currentSession()) setDraft(conversationId, text);
  }

  return {
    text: () => text,
    change(next: string) {
      text = next;
      clearTimeout(saving);
      saving = setTimeout(save, SAVE_DELAY_MS);
    },
    save,

    /** Empties the draft. The device keeps the text until it is stored as a message. */
    leave(): Leaving {
      const id = generateUUID();
      clearTimeout(saving);
      leavingNow.add(id);
      leaveDraft(conversationId, id, text);
      text = '';
      return { id, onStored: () => forgetLeaving(id) };
    },

    /** Restores texts that were being sent when the app ended, unless they were stored. */
    async recover(show: (text: string) => void) {
      for (const [id, left] of Object.entries(useChatPrefsStore.getState().leaving)) {
        if (left.conversationId !== conversationId || leavingNow.has(id)) continue;
        leavingNow.add(id);
        if (!(await databaseService.getMessage(id))) {
          text = [left.text, text].filter(Boolean).join('\n');
          save();
          show(text);
        }
        forgetLeaving(id);
      }
    },

    edit: () => editByConversation.get(conversationId) ?? NO_EDIT,
    changeEdit: (edit: Edit) => editByConversation.set(conversationId, edit),
  };
}
