/*
 * Shows the form for a new thread and creates it through the spaces store. The name may be
 * suggested from the message that the thread starts from. After success the sheet closes and the
 * new thread's id goes to the parent; after a failure it stays open with everything the user
 * typed.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { cutText } from '@/core/cutText';
import { useT } from '@/i18n/translate';
import { useIsGone } from '@/ui/useIsGone';
import { Button } from '../../kit/Button';
import { Field } from '../../kit/Field';
import { Sheet } from '../../kit/Sheet';
import { ToggleRow } from '../../kit/ToggleRow';
import type { SpaceChannel } from '../../model/channel';
import { tokenize } from '../../model/markup';
import { MAX_MESSAGE_LENGTH, type SpaceMessage } from '../../model/message';
import { has, P } from '../../model/permissions';
import { mediaLabel } from '../../model/spaceMedia';
import { useChannelPerms, useSpace } from '../../state/selectors';
import { useSpacesStore } from '../../state/spacesStore';

interface CreateThreadSheetProps {
  channel: SpaceChannel;
  /**
   * The message that the thread hangs on. Its id is sent along, and its text can supply the
   * suggested name.
   */
  from?: SpaceMessage;
  onClose: () => void;
  onCreated: (threadId: string) => void;
}

export function CreateThreadSheet({ channel, from, onClose, onCreated }: CreateThreadSheetProps) {
  const t = useT();
  const run = useSpacesStore((state) => state.run);
  const perms = useChannelPerms(channel.spaceId, channel.id);
  // In private spaces, don't suggest a name from the message. The server can read thread names, but
  // not messages.
  const isOpenSpace = useSpace(channel.spaceId)?.mode === 'community';
  // The suggestion is worked out on the first render only, so it never overwrites what the user
  // types later.
  const [name, setName] = useState(from && isOpenSpace ? nameFrom(from.content) : '');
  const [content, setContent] = useState('');
  // Stays false for members without the permission, because the switch is not drawn for them.
  const [isPrivate, setPrivate] = useState(false);
  const [isCreating, setCreating] = useState(false);
  const isGone = useIsGone();

  async function create() {
    // The keyboard's submit key also calls this and bypasses the disabled state of the button, so
    // an empty name and a second call are stopped here too.
    if (!name.trim() || isCreating) return;
    setCreating(true);
    const input = {
      parentChannelId: channel.id,
      name,
      fromMessageId: from?.id,
      isPrivate,
      content,
    };
    const thread = await run((backend) => backend.createThread(input));
    setCreating(false);
    // No thread means that the creation failed. If the sheet has gone away during the wait, the
    // thread exists but the user is not moved to it.
    if (!thread || isGone()) return;
    // Close first: onCreated may open another view, and the close should not come after that.
    onClose();
    onCreated(thread.id);
  }

  return (
    <Sheet
      visible
      onClose={onClose}
      title={t('spaces.msg.createThread')}
      footer={
        <>
          <Button small kind="ghost" title={t('common.cancel')} onPress={onClose} />
          <Button
            small
            title={t('spaces.files.create')}
            disabled={!name.trim()}
            loading={isCreating}
            onPress={create}
          />
        </>
      }
    >
      <View style={styles.form}>
        <Field
          label={t('spaces.msg.threadName')}
          placeholder={t('spaces.msg.newThread')}
          autoFocus
          maxLength={100}
          value={name}
          onChangeText={setName}
          onSubmitEditing={create}
        />
        <Field
          label={t('spaces.msg.starter')}
          placeholder={t('spaces.msg.optional')}
          multiline
          maxLength={MAX_MESSAGE_LENGTH}
          value={content}
          onChangeText={setContent}
        />
        {has(perms, P.CREATE_PRIVATE_THREADS) && (
          <ToggleRow
            title={t('spaces.msg.privateThread')}
            description={t('spaces.msg.privateThreadText')}
            value={isPrivate}
            onChange={setPrivate}
          />
        )}
      </View>
    </Sheet>
  );
}

/** The first words of a message, without mentions, markup and the text of spoilers. */
const nameFrom = (content: string): string => {
  // Media messages give no words at all. Of the other tokens, those with a text in v keep it, and
  // the rest, like spoilers, become an empty string.
  const words = tokenize(mediaLabel(content) ? '' : content).map((token) =>
    'v' in token && token.t !== 'spoiler' ? token.v : '',
  );
  // Line breaks and runs of spaces become one space, so "Plan\n\n for  Friday" gives "Plan for
  // Friday". The last trim removes a space left at the end by the cut to 40.
  return cutText(words.join('').replace(/\s+/g, ' ').trim(), 40).trim();
};

const styles = StyleSheet.create({ form: { gap: 14 } });
