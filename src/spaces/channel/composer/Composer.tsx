/*
 * Lets the person write and send messages in a channel, or tells them why they can't. `Composer`
 * decides between the two and handles the focus, while `Writing` holds the field, its suggestions
 * and its buttons. Text and attachments live in the draft store under the channel's id, so only
 * the caret is local state. Typing, mentions and emoji all change the draft and then the caret,
 * and both ways of sending end in `afterSending`, which clears the reply and tells the parent.
 */
import dayjs from 'dayjs';
import { useIsFocused } from 'expo-router';
import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { DOUBLE_PRESS_MS } from '@/ui/doublePress';
import { type InputRef, MessageInput } from '@/ui/MessageInput';
import { canHover } from '@/ui/useLayout';
import { useNow } from '@/ui/useNow';
import { Ico } from '../../kit/Ico';
import { IconBtn } from '../../kit/IconBtn';
import { spacesStyles, useS } from '../../kit/tokens';
import { MOST_ATTACHMENTS } from '../../model/attachment';
import { isThread, type SpaceChannel } from '../../model/channel';
import { MAX_MESSAGE_LENGTH, type SpaceMessage } from '../../model/message';
import { has, P } from '../../model/permissions';
import { useChannelPerms, useIsTimedOut, useMyId, useMyMember } from '../../state/selectors';
import { useSpacesPrefs } from '../../state/spacesPrefs';
import { useSpacesStore } from '../../state/spacesStore';
import { namesIn } from '../content/usePreview';
import { useFormatTime } from '../formatTime';
import { AttachmentChips, LostPhotos, MetaRow, ReplyBar } from './ComposerBars';
import {
  changeDraft,
  draftOf,
  pickImage,
  removeImage,
  sendDraft,
  sendMedia,
  takeBackUnsent,
  typeText,
  useDraft,
} from './draftStore';
import { MediaButtons } from './MediaButtons';
import { type MentionSuggestion, triggerAt } from './mentions';
import { Suggestions, useSuggestions } from './Suggestions';
import { useSecondsUntil } from './useSecondsUntil';

interface ComposerProps {
  channel: SpaceChannel;
  inputRef: InputRef;
  /**
   * Whether the text field takes the focus when the channel opens. It always does when the person
   * returns to the screen.
   */
  takesFocus: boolean;
  /**
   * Its id is sent along with the message, and choosing another message to reply to moves the
   * focus to the text field.
   */
  replyTo?: SpaceMessage;
  onCancelReply: () => void;
  onSent: () => void;
}

/** A closing sheet restores the previous focus, so the text field takes it later. */
const AFTER_SHEET_MS = 150;

/** The text field for new messages, or the reason why the person can't write. */
export function Composer(props: ComposerProps) {
  const { channel, inputRef, takesFocus } = props;
  const { id, spaceId, type, locked } = channel;
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const formatTime = useFormatTime();
  const perms = useChannelPerms(spaceId, id);
  const timedOutUntil = useMyMember(spaceId)?.timedOutUntil;
  // `dayjs(undefined)` is the current time, so this says nothing without a timeout. It is only
  // read where `timedOutUntil` is set, to leave out or include the date.
  const endsToday = dayjs(timedOutUntil).isSame(useNow(), 'day');
  const isTimedOut = useIsTimedOut(spaceId, useMyId());
  const isInFront = useIsFocused();
  // Skips only the first run of the effect below, which then clears it. When the person comes back
  // to the screen later, the field takes the focus after all.
  const leavesFocus = useRef(!takesFocus);

  // Not in `Writing`, which is also mounted when the person may write again. They may be typing
  // elsewhere then.
  useEffect(() => {
    // Limited to devices with a pointer that can hover, because on a touch screen the focus would
    // bring up the keyboard unasked.
    if (isInFront && !leavesFocus.current && canHover()) inputRef.current?.focus();
    leavesFocus.current = false;
  }, [isInFront, inputRef]);

  // The bits are combined, so a locked thread asks for the right to manage threads on top of the
  // right to write in them.
  const needed = isThread(type)
    ? P.SEND_MESSAGES_IN_THREADS | (locked ? P.MANAGE_THREADS : 0n)
    : P.SEND_MESSAGES;
  // Administrators keep all permissions during a timeout, but the server still refuses their
  // messages.
  if (has(perms, needed) && !isTimedOut) return <Writing {...props} />;

  const refusal = t(locked ? 'spaces.composer.locked' : 'spaces.composer.noPermission');
  return (
    <View style={styles.closed}>
      <Ico name={isTimedOut ? 'time-outline' : 'lock-closed'} size={17} color={S.text3} />
      <Text style={styles.reason}>
        {isTimedOut && timedOutUntil
          ? t('spaces.composer.timedOut', { time: formatTime(timedOutUntil, !endsToday) })
          : refusal}
      </Text>
    </View>
  );
}

/**
 * Mounted only while the person may write, so its hooks and timers can rely on that. The draft is
 * kept outside, and survives when this component is replaced by the notice.
 */
function Writing({ channel, inputRef, replyTo, onCancelReply, onSent }: ComposerProps) {
  const { id: channelId, spaceId, type, name } = channel;
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const box = useRef<ComponentRef<typeof View>>(null);
  // Holds a timer for a short while after each submit and is undefined otherwise, so it doubles as
  // a flag for `isMeant`.
  const justSubmitted = useRef<ReturnType<typeof setTimeout>>(undefined);
  const perms = useChannelPerms(spaceId, channelId);
  const enterToSend = useSpacesPrefs((prefs) => prefs.enterToSend);
  const { text, tokensByInsert, attachments, lostPhotos, waitUntil } = useDraft(channelId);
  // An earlier draft may already be there, so the caret starts behind it.
  const [caret, setCaret] = useState<Caret>(caretAt(text.length));

  const bypasses = has(perms, P.BYPASS_SLOWMODE) || has(perms, P.MANAGE_MESSAGES);
  // Zero turns the wait off below, even if the draft still has a `waitUntil` from before. That
  // covers people who bypass slow mode as well as channels where it is switched off.
  const slowmodeSec = bypasses ? 0 : (channel.slowmodeSec ?? 0);
  const waitSec = useSecondsUntil(slowmodeSec > 0 ? waitUntil : 0);
  const trigger = triggerAt(text, caret.start);
  const suggestions = useSuggestions(spaceId, trigger, has(perms, P.MENTION_EVERYONE));

  const isLoaded = useSpacesStore(({ messages }) => {
    const page = messages[channelId];
    return page?.loaded === true && !page.failed;
  });
  // Waits for a page that loaded without failing. If something was taken back, the caret goes to
  // the end of the draft, which is read from the store because `text` still belongs to an earlier
  // render.
  useEffect(() => {
    const names = namesIn(t, useSpacesStore.getState(), spaceId);
    if (isLoaded && takeBackUnsent(channelId, names))
      setCaret(caretAt(draftOf(channelId).text.length));
  }, [isLoaded, channelId, spaceId, t]);

  const replyToId = replyTo?.id;
  useEffect(() => {
    if (!replyToId) return;
    const timer = setTimeout(() => inputRef.current?.focus(), AFTER_SHEET_MS);
    return () => clearTimeout(timer);
  }, [replyToId, inputRef]);

  /** Returns the position after the inserted text. */
  function replace(start: number, end: number, by: string): number {
    changeDraft(channelId, { text: text.slice(0, start) + by + text.slice(end) });
    // The caret can lie beyond the end if the text has become shorter. `slice` copes with that by
    // itself, but the sum needs the limit.
    const after = Math.min(start, text.length) + by.length;
    setCaret({ ...caretAt(after), isMoved: true });
    return after;
  }

  // Replaces what was typed from the trigger up to the caret, and adds a space so that the person
  // can write on. The field keeps the readable text, while the token that belongs to it is stored
  // under that text.
  function mention({ insert, token }: MentionSuggestion) {
    if (!trigger) return;
    inputRef.current?.focus();
    replace(trigger.position, caret.start, `${insert} `);
    changeDraft(channelId, { tokensByInsert: { ...tokensByInsert, [insert]: token } });
  }

  function insertEmoji(emoji: string, keepOpen: boolean) {
    // Goes up to the end of the selection, so an emoji replaces selected text.
    const after = replace(caret.start, caret.end, emoji);
    if (keepOpen) return;
    const written = draftOf(channelId).text;
    // With `keepOpen` the picker stays, and so does its focus. Otherwise the field takes the focus
    // a moment later, and the caret is set again in case focusing moved it. If the draft has
    // changed in the meantime, the caret is left alone, because the old position no longer fits.
    setTimeout(() => {
      inputRef.current?.focus();
      if (draftOf(channelId).text === written) setCaret({ ...caretAt(after), isMoved: true });
    }, 30);
  }

  const to = { channelId, replyToId, slowmodeSec };
  // When nothing was sent, the reply stays in place, so the person can try again.
  function afterSending(isSent: boolean) {
    if (!isSent) return;
    onCancelReply();
    onSent();
  }
  function submit() {
    afterSending(sendDraft(to));
    // Don't compare times instead, because a busy phone handles a second tap late, but still before
    // this timer.
    clearTimeout(justSubmitted.current);
    // The previous timer is cleared first, since it would otherwise end this newer period too
    // early.
    justSubmitted.current = setTimeout(() => {
      justSubmitted.current = undefined;
    }, DOUBLE_PRESS_MS);
    keepWriting();
  }
  /** Focuses the text field, because the button that had the focus has disappeared. */
  function keepWriting() {
    if (canHover()) inputRef.current?.focus();
  }
  /**
   * False for the second tap of a double tap on the send button. That button disappears with the
   * text, so the tap hits the button that takes its place.
   */
  function isMeant(): boolean {
    if (!justSubmitted.current) return true;
    keepWriting();
    return false;
  }

  const [first] = suggestions;
  // While suggestions are shown, Enter picks the first one, whatever the preference says. Without
  // suggestions it sends, or has no handler at all if the person turned that off.
  const onEnter = first ? () => mention(first) : enterToSend ? submit : undefined;
  const shownName = type === 'text' || type === 'announcement' ? `#${name}` : name;

  return (
    <View style={styles.composer}>
      {first && <Suggestions suggestions={suggestions} onPick={mention} />}
      {replyTo && <ReplyBar message={replyTo} onCancel={onCancelReply} />}
      {lostPhotos > 0 && (
        <LostPhotos count={lostPhotos} onClose={() => changeDraft(channelId, { lostPhotos: 0 })} />
      )}
      {attachments.length > 0 && (
        <AttachmentChips
          attachments={attachments}
          onRemove={(image) => removeImage(channelId, image)}
        />
      )}
      <View ref={box} style={styles.box}>
        {has(perms, P.ATTACH_FILES) && (
          <IconBtn
            name="add-circle"
            size={22}
            label={t('spaces.composer.attach')}
            disabled={attachments.length >= MOST_ATTACHMENTS}
            onPress={() => pickImage(channelId)}
            style={styles.button}
          />
        )}
        <MessageInput
          inputRef={inputRef}
          aria-label={t('spaces.composer.input')}
          placeholder={
            waitSec > 0
              ? t('spaces.composer.slowWait', { sec: waitSec })
              : t('spaces.composer.placeholder', { name: shownName })
          }
          placeholderTextColor={S.text3}
          maxLength={MAX_MESSAGE_LENGTH}
          editable={waitSec === 0}
          value={text}
          selection={caret.isMoved ? caret : undefined}
          onChangeText={(next) => {
            // This callback doesn't tell where the caret is, so the end is assumed until
            // `onSelectionChange` reports a position. Both drop `isMoved`, which leaves the caret
            // to the text field again.
            typeText(channelId, next);
            setCaret(caretAt(next.length));
          }}
          onSelectionChange={({ nativeEvent }) => setCaret(nativeEvent.selection)}
          onSubmit={onEnter}
          style={styles.input}
        />
        <MediaButtons
          boxRef={box}
          isMeant={isMeant}
          onSend={(media) => afterSending(sendMedia(to, media))}
          canSend={waitSec === 0}
          onEmoji={insertEmoji}
        />
        {(text.trim() !== '' || attachments.length > 0) && (
          <IconBtn
            name="send"
            size={17}
            color={S.onAccent}
            label={t('spaces.composer.send')}
            disabled={waitSec > 0}
            onPress={submit}
            hoverStyle={styles.sendHovered}
            style={[styles.button, styles.send]}
          />
        )}
      </View>
      <MetaRow channel={channel} length={text.length} bypasses={bypasses} />
    </View>
  );
}

/**
 * Positions count from the start of the text. `start` and `end` are equal when nothing is
 * selected.
 */
interface Caret {
  start: number;
  end: number;
  /** Set by the app, so the text field has to apply the new position. */
  isMoved?: boolean;
}

/**
 * Leaves `isMoved` unset, so the result is only a note of the position. Callers that want to move
 * the caret in the field have to add the flag.
 */
const caretAt = (place: number): Caret => ({ start: place, end: place });

/**
 * The box aligns its children at the bottom, so the buttons stay beside the last line as the field
 * grows. One line makes 22 + 2 × 11 = 44, the minimum height of the field. At 240 it stops
 * growing, which is just short of ten lines, and scrolls instead. The outline width of 0 removes
 * the focus ring that browsers draw.
 */
const useStyles = spacesStyles((S) => ({
  closed: {
    marginHorizontal: 12,
    marginBottom: 8,
    padding: 12,
    borderRadius: 8,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: S.borderLight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  reason: { flex: 1, color: S.text2, fontSize: 14 },
  composer: { flexShrink: 1, paddingHorizontal: 12 },
  box: {
    paddingHorizontal: 6,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.field,
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap: 2,
  },
  button: { marginBottom: 6 },
  input: {
    flex: 1,
    minHeight: 44,
    maxHeight: 240,
    paddingHorizontal: 6,
    paddingVertical: 11,
    color: S.text,
    fontSize: 15,
    lineHeight: 22,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  send: { marginLeft: 4, backgroundColor: S.accent },
  sendHovered: { backgroundColor: S.accentDark },
}));
