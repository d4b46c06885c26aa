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

/** In memory only: an edit is over in minutes. */
const editByConversation = new Map<string, Edit>();
onSignedOut(() => editByConversation.clear());

/** Messages that are being stored since the app started. */
const leavingNow = new Set<string>();

/** A text on its way into the chat, as the message with this id. */
export interface Leaving {
  id: string;
  onStored(): void;
}

/** For the app's start: a text that has become a message is to be nowhere else when that goes. */
export async function forgetStoredTexts(): Promise<void> {
  const { leaving, forgetLeaving } = useChatPrefsStore.getState();
  for (const id of Object.keys(leaving).filter((one) => !leavingNow.has(one)))
    if (await databaseService.getMessage(id)) forgetLeaving(id);
}

/** What is being typed in a chat. It belongs to this chat, whatever the person opens next. */
export function openDraft(conversationId: string) {
  const { drafts, setDraft, leaveDraft, forgetLeaving } = useChatPrefsStore.getState();
  let text = drafts[conversationId] ?? '';
  let saving: ReturnType<typeof setTimeout> | undefined;

  function save() {
    clearTimeout(saving);
    // When somebody signs out, this chat closes a little later.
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

    /** The field is empty from now on. The device keeps the text until the message is stored. */
    leave(): Leaving {
      const id = generateUUID();
      clearTimeout(saving);
      leavingNow.add(id);
      leaveDraft(conversationId, id, text);
      text = '';
      return { id, onStored: () => forgetLeaving(id) };
    },

    /** Shows again what was leaving when the app ended, unless it has become a message. */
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
