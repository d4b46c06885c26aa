import { currentSession } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';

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

/** What is being typed in a chat. It belongs to this chat, whatever the person opens next. */
export function openDraft(conversationId: string) {
  const { drafts, setDraft } = useChatPrefsStore.getState();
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
      // A sent text must not come back when the app ends now.
      if (text === '') save();
      else saving = setTimeout(save, SAVE_DELAY_MS);
    },
    save,
    edit: () => editByConversation.get(conversationId) ?? NO_EDIT,
    changeEdit: (edit: Edit) => editByConversation.set(conversationId, edit),
  };
}
