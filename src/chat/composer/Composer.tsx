import { useEffect, useState } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';
import { useStore } from 'zustand';
import { useAuthStore } from '@/core/auth/authStore';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { MAX_TEXT_LENGTH, type MessageRecord } from '@/core/storage/messageRecord';
import { BotCommandSuggestions } from '@/extensions/bots/BotCommandSuggestions';
import { ChatComposerExtras } from '@/extensions/ChatComposerExtras';
import { t as translate, useT } from '@/i18n/translate';
import type { PickedMedia } from '@/media/mediaRepository';
import { voiceRecordingToMedia } from '@/media/mediaSender';
import { dropLastGrapheme } from '@/media/pickers/emoji/dropLastGrapheme';
import { useVoiceRecorder } from '@/media/voice/useVoiceRecorder';
import { VoiceRecordButton } from '@/media/voice/VoiceRecordButton';
import { VoiceRecordingBar } from '@/media/voice/VoiceRecordingBar';
import {
  activeMentionQuery,
  filterMentionCandidates,
  insertMention,
} from '@/messages/format/mentions';
import { onForegroundChange } from '@/platform/system/appState';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { notify } from '@/ui/dialogs';
import { DOUBLE_PRESS_MS } from '@/ui/doublePress';
import { IconButton } from '@/ui/IconButton';
import { KEEP_FOCUS } from '@/ui/keepFocus';
import { MentionList } from '@/ui/MentionList';
import { type InputRef, MessageInput } from '@/ui/MessageInput';
import { Pop } from '@/ui/motion/Pop';
import { canHover, useLayout } from '@/ui/useLayout';
import { AttachButtons } from './AttachButtons';
import { type Edit, type Leaving, NO_EDIT, openDraft } from './draft';
import { EditBanner } from './EditBanner';
import { NotSentNotice } from './NotSentNotice';
import { ReplyBar } from './ReplyBar';
import { typingSignal } from './typingSignal';

interface ComposerProps {
  conversationId: string;
  chatName: string;
  /** The other person, in a direct chat. */
  otherUser?: UserSummary;
  /** People who can be mentioned. */
  people: UserSummary[];
  inputRef: InputRef;
  replyTo: MessageRecord | null;
  onCancelReply: () => void;
  /** Returns whether the message is in the chat, even if it could not be sent. */
  onSend: (text: string, leaving: Leaving) => Promise<boolean>;
  /** The message whose text is being changed. */
  editing: MessageRecord | null;
  onCancelEdit: () => void;
  /** Returns whether the message has its new text. */
  onSaveEdit: (text: string) => Promise<boolean>;
  onTyping: (isTyping: boolean) => void;
  /** Called with a file or a recording. Resolves when that was sent or given up. */
  onAttach: (picked: PickedMedia) => Promise<void>;
  /** Only one attachment is sent at a time. */
  isAttaching: boolean;
  /** Why the last message was not sent. */
  notSent?: string | null;
  onCloseNotSent: () => void;
  /** Whether messages are being selected. A text that was begun is kept. */
  isPutAside?: boolean;
  /** Whether another tab or screen covers the chat. */
  isCovered?: boolean;
  /** Whether the chat was opened automatically. The person may be typing in another field. */
  isAutomatic?: boolean;
}

/** The text field for messages, with the buttons for attachments and voice messages. */
export function Composer(props: ComposerProps) {
  return <ChatComposer key={props.conversationId} {...props} />;
}

function ChatComposer({
  conversationId,
  chatName,
  otherUser,
  people,
  inputRef,
  replyTo,
  onCancelReply,
  onSend,
  editing,
  onCancelEdit,
  onSaveEdit,
  onTyping,
  onAttach,
  isAttaching,
  notSent,
  onCloseNotSent,
  isPutAside = false,
  isCovered = false,
  isAutomatic = false,
}: ComposerProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  const [draft] = useState(() => openDraft(conversationId));
  const [typing] = useState(() => typingSignal(onTyping));
  const [newText, setNewText] = useState(draft.text);
  const [edit, setEdit] = useState(draft.edit);
  const [hasPressed, setPressed] = useState(false);
  const isDemo = useAuthStore((state) => state.isDemo);
  const voice = useVoiceRecorder(conversationId, {
    onRecorded: (recording) => onAttach(voiceRecordingToMedia(recording)),
    onError: (error) => notify(translate('thread.voiceNote'), error),
  });
  const voiceStatus = useStore(voice, ({ status }) => status);
  const isWaiting = voiceStatus === 'kept';
  const isRecording = !isWaiting && voiceStatus !== 'idle' && voiceStatus !== 'starting';

  useEffect(() => void draft.recover(setNewText), [draft]);

  useEffect(() => {
    // An app that is left, or a page that is reloaded, may never run again.
    const endListening = onForegroundChange(draft.save);
    return () => {
      endListening();
      draft.save();
      typing.forget();
    };
  }, [draft, typing]);

  const isEditing = editing !== null;
  useEffect(() => {
    // Stop recording when the person no longer sees that the microphone is on.
    if (isCovered || isEditing) void voice.getState().keep();
  }, [isCovered, isEditing, voice]);

  useEffect(() => {
    if (isCovered || isPutAside || isRecording || !canHover()) return;
    if (!isAutomatic || !TextInput.State.currentlyFocusedField()) inputRef.current?.focus();
  }, [isCovered, isPutAside, isRecording, isAutomatic, inputRef]);

  useEffect(() => {
    // The second click of a double click would start a recording, or send the draft from before an
    // edit.
    if (!hasPressed) return;
    const timer = setTimeout(() => setPressed(false), DOUBLE_PRESS_MS);
    return () => clearTimeout(timer);
  }, [hasPressed]);

  const subject = editing ? `edit ${editing.id}` : replyTo?.id;
  useEffect(() => {
    if (!subject) return;
    // Wait until the sheet with "Reply" and "Edit" has closed, because it then focuses the message.
    const timer = setTimeout(() => inputRef.current?.focus(), 150);
    return () => clearTimeout(timer);
  }, [subject, inputRef]);

  const editedText = edit.id === editing?.id ? edit.text : (editing?.content ?? '');
  const text = editing ? editedText : newText;
  const isBlank = text.trim() === '';
  const mayBeBlank = editing !== null && editing.messageType !== 'text';
  // Picking a name can make the text longer than the field's limit for typing.
  const canSubmit = (!isBlank || mayBeBlank) && text.length <= MAX_TEXT_LENGTH;
  const isSpeaking = isRecording || voiceStatus === 'starting';
  // A text can return to the field during a recording. It stays below the recording.
  const isForVoice = isSpeaking || (!editing && isBlank && !isDemo);
  // A waiting recording must not appear under the second click of a double click.
  const hasVoiceBar = isSpeaking || (isWaiting && isForVoice && !hasPressed);
  const query = activeMentionQuery(text);
  const candidates = query === null ? [] : filterMentionCandidates(people, query);

  function changeDraft(next: string) {
    draft.change(next);
    setNewText(next);
  }

  function changeEdit(next: Edit) {
    draft.changeEdit(next);
    setEdit(next);
  }

  function change(next: string) {
    // The next click is meant for this text, so it is not part of a double click.
    setPressed(false);
    if (editing) changeEdit({ id: editing.id, text: next });
    else changeDraft(next);
  }

  function type(next: string) {
    // The field cuts off a long paste without a notice.
    if (next.length === MAX_TEXT_LENGTH && next.length > text.length + 1)
      notify(translate('thread.textCut'), translate('thread.textCutBody', { count: next.length }));
    change(next);
    typing.changed(next);
  }

  function endEdit() {
    changeEdit(NO_EDIT);
    onCancelEdit();
  }

  async function submit() {
    if (!canSubmit) return;
    typing.stop();
    if (editing) changeEdit(NO_EDIT);
    else setNewText('');
    const leaving = editing ? null : draft.leave();
    const isTaken = leaving ? await onSend(text.trim(), leaving) : await onSaveEdit(text);
    // Put an unsaved text back into the field, together with what was typed before or since.
    if (!isTaken) changeDraft([draft.text(), text].filter(Boolean).join('\n'));
    leaving?.onStored();
  }

  function complete(next: string) {
    change(next);
    inputRef.current?.focus();
  }

  const mention = (displayName: string) => complete(insertMention(text, displayName));

  return (
    <View
      style={[styles.composer, isWide && styles.wide, isPutAside && !hasVoiceBar && styles.aside]}
    >
      {notSent && <NotSentNotice reason={notSent} onClose={onCloseNotSent} />}
      {/* These bars would take the back key, which has to end the selection. */}
      {isPutAside ? null : editing ? (
        <EditBanner message={editing} onCancel={endEdit} />
      ) : (
        replyTo && <ReplyBar message={replyTo} chatName={chatName} onCancel={onCancelReply} />
      )}
      <BotCommandSuggestions botUserId={otherUser?.id} text={text} onPick={complete} />
      {candidates.length > 0 && <MentionList people={candidates} onPick={mention} />}
      <View style={styles.row}>
        <View style={styles.field}>
          <ChatComposerExtras
            conversationId={conversationId}
            otherUser={otherUser}
            replyTo={replyTo}
            onSent={onCancelReply}
            disabled={isAttaching}
            onEmoji={(emoji) => type(text + emoji)}
            draft={text}
            onBackspace={() => type(dropLastGrapheme(text))}
            onOpen={() => canHover() && inputRef.current?.focus()}
          />
          <MessageInput
            inputRef={inputRef}
            value={text}
            onChangeText={type}
            // The Enter key first completes a mention.
            onSubmit={() =>
              query && candidates[0] ? mention(candidates[0].displayName) : submit()
            }
            maxLength={MAX_TEXT_LENGTH}
            placeholder={t('thread.placeholder')}
            aria-label={t('thread.placeholder')}
            placeholderTextColor={c.placeholder}
            selectionColor={c.accent}
            style={styles.input}
          />
          {!editing && (
            <AttachButtons
              conversationId={conversationId}
              replyTo={replyTo}
              onSent={onCancelReply}
              hasCamera={isBlank && !hasVoiceBar}
              disabled={isAttaching}
              onPick={onAttach}
            />
          )}
          {/* Keep the keyboard open, so that the buttons don't move away from the finger. */}
          {hasVoiceBar && (
            <View {...KEEP_FOCUS} style={[styles.cover, isWaiting && styles.waiting]}>
              <VoiceRecordingBar voice={voice} onPress={() => setPressed(true)} />
            </View>
          )}
        </View>
        {!(hasVoiceBar && (isWaiting || voiceStatus === 'locked')) && (
          <View {...KEEP_FOCUS}>
            <View style={hasPressed && styles.resting}>
              {isForVoice ? (
                <VoiceRecordButton voice={voice} disabled={isAttaching} />
              ) : (
                <Pop key={editing ? 'save' : 'send'}>
                  <IconButton
                    icon={editing ? 'check' : 'send'}
                    label={t(editing ? 'thread.saveEdit' : 'thread.send')}
                    size={52}
                    variant={canSubmit ? 'brass' : 'filled'}
                    disabled={!canSubmit}
                    onPress={() => {
                      setPressed(true);
                      void submit();
                    }}
                    style={styles.button}
                  />
                </Pop>
              )}
            </View>
          </View>
        )}
      </View>
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  composer: { gap: 8, paddingTop: 8, paddingHorizontal: 12 },
  wide: { paddingTop: 14, paddingHorizontal: 24 },
  aside: { display: 'none' },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  field: {
    flex: 1,
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'flex-end',
    paddingVertical: 5,
    paddingHorizontal: 6,
    borderRadius: 26,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.raised,
  },
  input: {
    ...type.body,
    flex: 1,
    minHeight: 40,
    maxHeight: 150,
    paddingVertical: 9,
    paddingHorizontal: 0,
    // The box around the text field shows the focus.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  cover: {
    ...StyleSheet.absoluteFill,
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: 26,
    backgroundColor: c.raised,
  },
  // A tap between the buttons of a waiting recording reaches the text field and opens the keyboard.
  waiting: { pointerEvents: 'box-none' },
  button: { borderRadius: 26 },
  resting: { pointerEvents: 'none' },
}));
