import { useNavigation } from 'expo-router';
import { useRef, useState } from 'react';
import { friendlyError } from '@/core/backend';
import { t } from '@/i18n/translate';
import { mentionSegments } from '@/messages/format/mentions';
import { notify } from '@/ui/dialogs';
import { goBackOr } from '@/ui/goBackOr';
import type { StoryContact } from '../audience/audienceRules';
import { useStoriesStore } from '../storiesStore';
import type { PostStage, StoryDraft } from '../storyDraft';
import { notifyStoryMentions } from '../storyMessages';

export const closeComposer = (): void => goBackOr('/stories');

/** Posts a draft and closes the composer. After a failure, the composer stays open for a retry. */
export function usePosting(contacts: StoryContact[]) {
  const navigation = useNavigation();
  const [stage, setStage] = useState<PostStage | null>(null);
  // A ref, because a second tap can come before the new state is rendered.
  const isPosting = useRef(false);

  async function post(draft: StoryDraft) {
    if (isPosting.current) return;
    isPosting.current = true;
    setStage(draft.kind === 'media' ? 'uploading' : 'encrypting');
    const recipients = await useStoriesStore
      .getState()
      .post(draft, setStage)
      .catch((error) => {
        notify(t('stories.postFailed'), friendlyError(error, t('stories.tryAgain')));
        return null;
      });
    if (recipients === null) {
      isPosting.current = false;
      setStage(null);
      return;
    }
    if (recipients === 0) notify(t('stories.posted'), t('stories.noAudience'));
    void notifyStoryMentions(mentionedIn(draft, contacts));
    // The person may have left during a long upload.
    if (navigation.isFocused()) closeComposer();
  }

  return { stage, post };
}

/** Returns the ids of the contacts who are mentioned. If two have the same name, both count. */
function mentionedIn(draft: StoryDraft, contacts: StoryContact[]): string[] {
  const text = draft.kind === 'text' ? draft.text : (draft.caption ?? '');
  const names = contacts.map(({ displayName }) => displayName);
  const mentioned = new Set(mentionSegments(text, names)?.map(({ name }) => name));
  return contacts.filter(({ displayName }) => mentioned.has(displayName)).map(({ id }) => id);
}
