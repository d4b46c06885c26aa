/*
 * Edits the text of a sent message. Stored mentions are turned into readable names for the field,
 * and saving turns them back into tokens before the backend gets the text. The store's run carries
 * out the request, and its result decides whether the sheet closes.
 */
import { useState } from 'react';
import { useT } from '@/i18n/translate';
import { useIsGone } from '@/ui/useIsGone';
import { Button } from '../../kit/Button';
import { Field } from '../../kit/Field';
import { Sheet } from '../../kit/Sheet';
import { MAX_MESSAGE_LENGTH, type SpaceMessage } from '../../model/message';
import { useSpacesStore } from '../../state/spacesStore';
import { asWritten, withMentionTokens } from '../composer/mentions';
import { namesIn } from '../content/usePreview';

/** Stays open and keeps the text if the edit fails. */
export function EditSheet({ message, onClose }: { message: SpaceMessage; onClose: () => void }) {
  const t = useT();
  const run = useSpacesStore((state) => state.run);
  // Converted once on opening. The text and its table of tokens belong together, so a name that
  // changes meanwhile must not replace either of them.
  const [written] = useState(() =>
    asWritten(message.content, namesIn(t, useSpacesStore.getState(), message.spaceId)),
  );
  const [text, setText] = useState(written.text);
  const [isSaving, setSaving] = useState(false);
  const isGone = useIsGone();

  async function save() {
    setSaving(true);
    const isSaved = await run(async (backend) => {
      const content = withMentionTokens(text, written.tokensByInsert);
      // The attachments are passed back as they were, since this form changes the text alone.
      await backend.editMessage(message.id, message.channelId, content, message.attachments);
      // The edit yields no value that is used here, so true marks success for the check below.
      return true;
    });
    setSaving(false);
    if (isSaved && !isGone()) onClose();
  }

  return (
    <Sheet
      visible
      onClose={onClose}
      title={t('spaces.msg.edit')}
      footer={
        <>
          <Button small kind="ghost" title={t('common.cancel')} onPress={onClose} />
          <Button
            small
            title={t('spaces.files.save')}
            disabled={!text.trim()}
            loading={isSaving}
            onPress={save}
          />
        </>
      }
    >
      <Field
        aria-label={t('spaces.msg.edit')}
        multiline
        autoFocus
        maxLength={MAX_MESSAGE_LENGTH}
        value={text}
        onChangeText={setText}
      />
    </Sheet>
  );
}
