/*
 * Lets a viewer answer a story with a text or an emoji. Both ways go through `send`, which allows
 * one message at a time and confirms after success. The parent holds `isReplying`: the bar reports
 * focus through `useFocusAmong`, and gets the value back to show the reactions. The field and the
 * reactions count as one area, so moving between them doesn't hide the row that is being pressed.
 */
import { type ComponentRef, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Keyboard, Text, TextInput, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { orTell } from '@/ui/orTell';
import { Pressy } from '@/ui/Pressy';
import { MAX_REPLY_LENGTH, reactToStory, replyToStory } from '../storyMessages';
import { STORY_QUICK_REACTIONS } from '../storyPayload';
import type { StoryRecord } from '../storyRecord';
import { FAINT_INK, INK, LINE, SHADE } from './stageColours';

interface ReplyBarProps {
  story: StoryRecord;
  /** Whether the text field or one of the reactions above it has the focus. */
  isReplying: boolean;
  onReplying: (isReplying: boolean) => void;
  onSent: (confirmation: string) => void;
}

/**
 * The first quick reaction doubles as the button beside the field while there is no text to send.
 */
const [HEART] = STORY_QUICK_REACTIONS;

/**
 * Needs the author's id as its `key`, so that a text typed for one author is never sent to the
 * next.
 */
export function ReplyBar({ story, isReplying, onReplying, onSent }: ReplyBarProps) {
  const t = useT();
  const styles = useStyles();
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  const [text, setText] = useState('');
  const [isSending, setSending] = useState(false);
  // Spaces alone don't count as text: the button remains a heart, and the keyboard's send key does
  // nothing. The text itself is handed over untrimmed.
  const hasText = text.trim() !== '';
  const placeholder = t('stories.replyTo', { name: story.authorName || t('stories.unknown') });
  const focus = useFocusAmong(onReplying);

  // `sending` is a function and not a promise, so that a call rejected by the `isSending` check
  // doesn't start a message at all. `confirm` runs only if `orTell` reports success, and the
  // controls are released after either result.
  async function send(sending: () => Promise<unknown>, confirm: () => void) {
    if (isSending) return;
    setSending(true);
    if (await orTell('stories.sendFailed', sending(), t('stories.tryAgain'))) confirm();
    setSending(false);
  }

  const reply = () =>
    send(
      () => replyToStory(story, text),
      () => {
        // Cleared on success only, so after a failed attempt the text is still there to send
        // again.
        setText('');
        // Losing the focus leads through `onBlur` to `onReplying(false)`, which hides the
        // reactions.
        field.current?.blur();
        onSent(t('stories.replySent'));
      },
    );

  // The field takes the focus back only during a reply. A heart sent from the button while nobody
  // is replying therefore doesn't open the keyboard. A text already typed is kept, because a
  // reaction doesn't touch it.
  function react(emoji: string) {
    // In a browser, the click has moved the focus to a button that is about to be disabled.
    if (isReplying) field.current?.focus();
    return send(
      () => reactToStory(story, emoji),
      () => onSent(t('stories.sentReaction', { emoji })),
    );
  }

  return (
    <>
      {isReplying && (
        <View style={styles.reactions}>
          {STORY_QUICK_REACTIONS.map((emoji) => (
            <Pressy
              key={emoji}
              {...focus}
              aria-label={t('thread.react', { emoji })}
              disabled={isSending}
              onPress={() => react(emoji)}
              scaleTo={0.85}
              style={styles.reaction}
            >
              <Text style={styles.emoji}>{emoji}</Text>
            </Pressy>
          ))}
        </View>
      )}
      <View style={styles.bar}>
        <TextInput
          ref={field}
          {...focus}
          value={text}
          onChangeText={setText}
          onSubmitEditing={() => hasText && reply()}
          submitBehavior="submit"
          blurOnSubmit={false}
          returnKeyType="send"
          maxLength={MAX_REPLY_LENGTH}
          aria-label={placeholder}
          placeholder={placeholder}
          placeholderTextColor={FAINT_INK}
          style={[styles.field, isReplying && styles.focused]}
        />
        <IconButton
          icon={hasText ? 'send' : 'heart'}
          label={hasText ? t('thread.send') : t('thread.react', { emoji: HEART })}
          variant={hasText ? 'brass' : 'glass'}
          size={46}
          disabled={isSending}
          onPress={() => (hasText ? reply() : react(HEART))}
        />
      </View>
      <Text style={styles.note}>{t('stories.replyNote')}</Text>
    </>
  );
}

/** Reports whether one of several controls has the focus. Doesn't report moves between them. */
function useFocusAmong(onChange: (hasFocus: boolean) => void) {
  // Holds the pending report that the focus has left. It is a ref because changing it needs no
  // render.
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  // The effect below runs once, so its cleanup would otherwise keep the `onChange` of the first
  // render.
  const leave = useEffectEvent(() => onChange(false));

  useEffect(() => {
    // The back key hides the keyboard, but leaves the focus in the field.
    const hiding = Keyboard.addListener('keyboardDidHide', () => Keyboard.dismiss());
    // On unmounting, the pending timer is cancelled and the loss of focus is reported directly.
    // Without this call, a bar replaced during a reply, as happens when its `key` changes, would
    // leave the parent with `isReplying` set to true.
    return () => {
      hiding.remove();
      clearTimeout(leaving.current);
      leave();
    };
  }, []);

  // These handlers are spread onto each control of the group. Moving from the field to a reaction
  // runs `onBlur`, which starts the timer, and then `onFocus`, which cancels it; the parent gets
  // true again and never a false in between.
  return {
    onFocus() {
      clearTimeout(leaving.current);
      onChange(true);
    },
    onBlur() {
      // Waits for the next timer turn, because at the time of the blur it isn't known whether
      // another control of the group is about to get the focus. If none does, false is reported.
      leaving.current = setTimeout(() => onChange(false));
    },
  };
}

const useStyles = makeStyles((_c, type, f) => ({
  reactions: {
    flexDirection: 'row',
    alignSelf: 'center',
    paddingHorizontal: 8,
    borderRadius: 26,
    backgroundColor: SHADE,
  },
  reaction: { width: 48, height: 52, alignItems: 'center', justifyContent: 'center' },
  emoji: { fontSize: 28, color: INK },
  bar: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  field: {
    flex: 1,
    minWidth: 0,
    height: 46,
    paddingHorizontal: 16,
    borderRadius: 15,
    borderWidth: 1,
    borderColor: LINE,
    backgroundColor: SHADE,
    fontFamily: f.body,
    fontSize: 15,
    color: INK,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  focused: { borderColor: INK },
  note: { ...type.small, textAlign: 'center', color: FAINT_INK },
}));
