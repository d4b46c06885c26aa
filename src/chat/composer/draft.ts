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

type Draft = ReturnType<typeof newDraft>;

/** Those with a text that was sent and is not a stored message yet. */
const leavingDrafts = new Map<string, Draft>();
onSignedOut(() => leavingDrafts.clear());

/** What is being typed in a chat. It belongs to this chat, whatever the person opens next. */
export const openDraft = (conversationId: string): Draft =>
  leavingDrafts.get(conversationId) ?? newDraft(conversationId);

function newDraft(conversationId: string) {
  const { drafts, setDraft } = useChatPrefsStore.getState();
  let text = drafts[conversationId] ?? '';
  let saving: ReturnType<typeof setTimeout> | undefined;
  const leaving = new Set<{ text: string }>();

  function save() {
    clearTimeout(saving);
    const texts = [...[...leaving].map((sent) => sent.text), text];
    // When somebody signs out, this chat closes a little later.
    if (currentSession()) setDraft(conversationId, texts.filter(Boolean).join('\n'));
  }

  const draft = {
    text: () => text,
    change(next: string) {
      text = next;
      clearTimeout(saving);
      // A sent text must not come back when the app ends now.
      if (text === '') save();
      else saving = setTimeout(save, SAVE_DELAY_MS);
    },
    /**
     * The text is sent, and the field empty. The device keeps it until the function is called that
     * this gives: the app may end before the message is stored.
     */
    leave() {
      const sent = { text };
      leaving.add(sent);
      leavingDrafts.set(conversationId, draft);
      draft.change('');
      return () => {
        if (!leaving.delete(sent)) return;
        if (leaving.size === 0) leavingDrafts.delete(conversationId);
        save();
      };
    },
    save,
    edit: () => editByConversation.get(conversationId) ?? NO_EDIT,
    changeEdit: (edit: Edit) => editByConversation.set(conversationId, edit),
  };
  return draft;
}
