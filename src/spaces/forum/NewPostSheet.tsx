/*
 * Shows the form for a new forum post: a title, a message and, if the forum has tags, chips to
 * choose from. All input sits in one draft object, which is sent as it is to `createThread`
 * together with the forum's id. On success the draft is cleared, the sheet closes and the caller
 * receives the new thread's id.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useIsGone } from '@/ui/useIsGone';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { Field } from '../kit/Field';
import { SectionLabel } from '../kit/SectionLabel';
import { Sheet } from '../kit/Sheet';
import type { SpaceChannel } from '../model/channel';
import { MAX_MESSAGE_LENGTH } from '../model/message';
import { useSpacesStore } from '../state/spacesStore';
import { tagTitle, withTagToggled } from './postRules';

interface NewPostSheetProps {
  visible: boolean;
  forum: SpaceChannel;
  onClose: () => void;
  onPosted: (threadId: string) => void;
}

/**
 * Shared by all resets, so edits must replace the object and its array, never change them in
 * place. The cast is needed because a bare `[]` would not accept strings later.
 */
const BLANK = { name: '', content: '', tagIds: [] as string[] };

/** Keeps the text until it has been posted, even if the sheet is closed. */
export function NewPostSheet({ visible, forum, onClose, onPosted }: NewPostSheetProps) {
  const t = useT();
  const tx = useTx();
  const run = useSpacesStore((state) => state.run);
  // Held here and not inside `Sheet`, so hiding the sheet's content doesn't discard it.
  const [draft, setDraft] = useState(BLANK);
  const [isPosting, setPosting] = useState(false);
  const isGone = useIsGone();
  // With `requireTag`, the post button stays disabled until a tag is chosen. A title of only
  // spaces disables it too, while the message may be empty.
  const { tags = [], requireTag } = forum;
  const { name, content, tagIds } = draft;

  // The button shows its loading state from here until `run` has settled.
  async function post() {
    setPosting(true);
    const thread = await run((backend) =>
      backend.createThread({ parentChannelId: forum.id, ...draft }),
    );
    setPosting(false);
    // Without a thread the draft and the open sheet are left alone, so the person can try again.
    // If the component is gone by now, nothing may navigate to the new post, because the person
    // has moved on.
    if (!thread || isGone()) return;
    setDraft(BLANK);
    onClose();
    onPosted(thread.id);
  }

  return (
    <Sheet
      wide
      visible={visible}
      onClose={onClose}
      title={t('spaces.forum.newPost')}
      footer={
        <Button
          small
          title={t('spaces.forum.post')}
          disabled={!name.trim() || (requireTag && tagIds.length === 0)}
          loading={isPosting}
          onPress={post}
        />
      }
    >
      <View style={styles.form}>
        <Field
          label={t('spaces.forum.title')}
          autoFocus
          maxLength={100}
          value={name}
          onChangeText={(name) => setDraft({ ...draft, name })}
        />
        <Field
          label={t('spaces.forum.message')}
          placeholder={t('spaces.forum.messagePh')}
          multiline
          maxLength={MAX_MESSAGE_LENGTH}
          value={content}
          onChangeText={(content) => setDraft({ ...draft, content })}
        />
        {tags.length > 0 && (
          <View style={styles.choice}>
            <SectionLabel>{tx(requireTag ? 'Tags (required)' : 'Tags')}</SectionLabel>
            <View style={styles.chips}>
              {tags.map((tag) => (
                <Chip
                  key={tag.id}
                  role="checkbox"
                  aria-label={tag.name}
                  label={tagTitle(tag)}
                  chosen={tagIds.includes(tag.id)}
                  onPress={() => setDraft({ ...draft, tagIds: withTagToggled(tagIds, tag.id) })}
                />
              ))}
            </View>
          </View>
        )}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  form: { gap: 14 },
  choice: { gap: 8 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
});
