/*
 * Lets a person write a text story or pick a photo or video, and hands the result to `usePosting`.
 * The composer holds the content of both modes in its own state and derives a single `draft` from
 * it on each render; while that is null, the share button has no handler. Mention suggestions are
 * derived in the same way from the text of the current mode, and picking one writes back into that
 * text. `stage` tells that a post is running, and while it is set the mode switch and the footer
 * don't react. A demo account gets an explanation instead of the editor.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { type ComponentRef, useRef, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import {
  activeMentionQuery,
  filterMentionCandidates,
  insertMention,
} from '@/messages/format/mentions';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { EmptyState } from '@/ui/EmptyState';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { MentionList } from '@/ui/MentionList';
import { Page } from '@/ui/Page';
import { Pressy } from '@/ui/Pressy';
import { Segmented } from '@/ui/Segmented';
import { Spinner } from '@/ui/Spinner';
import { Spoken } from '@/ui/Spoken';
import { useLayout } from '@/ui/useLayout';
import { useNow } from '@/ui/useNow';
import { useStoryAudience } from '../audience/useStoryAudience';
import type { StoryDraft } from '../storyDraft';
import type { PickedStoryMedia } from '../storyMedia';
import { MAX_STORY_CAPTION } from '../storyPayload';
import { audienceText, todaysPrompt } from '../storyTexts';
import { MediaArea } from './MediaArea';
import { STORY_PALETTE, TextCanvas, type Words } from './TextCanvas';
import { closeComposer, usePosting } from './usePosting';

/**
 * The suggestions lie over the lower part of the canvas, so a longer list would hide more of the
 * story.
 */
const MAX_SUGGESTIONS = 5;

export function NewStoryScreen() {
  const t = useT();
  const styles = useStyles();
  const isDemo = useAuthStore((state) => state.isDemo);
  // The composer is a component of its own because hooks must not follow an early return. For a
  // demo account it isn't mounted, so its audience and posting hooks don't run.
  if (!isDemo) return <StoryComposer />;
  return (
    <Page>
      <View style={styles.topBar}>
        <IconButton icon="close" label={t('common.close')} onPress={closeComposer} />
      </View>
      <EmptyState
        icon="cloud"
        title={t('stories.title')}
        body={t('stories.demo')}
        action={
          <Button label={t('common.back')} variant="secondary" size="md" onPress={closeComposer} />
        }
      />
    </Page>
  );
}

/** Has a text mode and a media mode. Each keeps its content while the other is shown. */
function StoryComposer() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  const now = useNow();
  const params = useLocalSearchParams<{ prompt?: string }>();
  const { contacts, contactIds, privacy, ownUserId } = useStoryAudience();
  const { stage, post } = usePosting(contacts);
  // One ref serves both modes. It belongs to the input of the canvas or to the caption field,
  // whichever is mounted, so `mention` can focus it without a case for each.
  const field = useRef<ComponentRef<typeof TextInput>>(null);

  const [mode, setMode] = useState<StoryDraft['kind']>('text');
  // The content of both modes lives here, not in the canvas or the media area, because switching
  // the mode unmounts one of them and would lose its state.
  const [words, setWords] = useState<Words>({ text: '', bg: STORY_PALETTE[0], font: 'sans' });
  const [media, setMedia] = useState<PickedStoryMedia | null>(null);
  const [caption, setCaption] = useState('');
  // The route parameter only switches the question on, and an empty one counts as missing. The
  // wording comes from `todaysPrompt`, not from the parameter. It is chosen once, when the
  // composer mounts, so a later `now` doesn't change a question that is being answered.
  const [prompt, setPrompt] = useState(params.prompt ? todaysPrompt(t, now) : undefined);

  const isText = mode === 'text';
  // Trimming only decides whether there is something to post. Three spaces give null, while " Rain
  // " gives a draft that still has its spaces.
  const textDraft = words.text.trim() ? ({ kind: 'text', ...words, prompt } as const) : null;
  // A caption alone is not enough in media mode: without `media` the draft is null, whatever the
  // caption says.
  const draft = isText ? textDraft : media && ({ kind: 'media', media, caption, prompt } as const);
  const query = activeMentionQuery(isText ? words.text : caption);
  // Only null means that no mention is being typed. An empty query is a string too, so it still
  // asks for candidates and must not be caught by a check for falsy values.
  const meant = query === null ? [] : filterMentionCandidates(contacts, query, MAX_SUGGESTIONS);

  // Writes the picked name into the text of the current mode. The list needs no closing here,
  // because the next render derives the query from the new text.
  function mention(name: string) {
    if (isText) setWords({ ...words, text: insertMention(words.text, name) });
    else setCaption(insertMention(caption, name));
    // Goes back to the input, so that the person can type on after the name.
    field.current?.focus();
  }

  return (
    <Page>
      <View style={styles.topBar}>
        <IconButton icon="close" label={t('common.close')} onPress={closeComposer} />
        <View style={styles.modes}>
          <View>
            <Segmented
              label={t('stories.new')}
              options={[
                { value: 'text', label: t('stories.text') },
                { value: 'media', label: t('stories.photoVideo') },
              ]}
              value={mode}
              onChange={(chosen) => !stage && setMode(chosen)}
            />
          </View>
        </View>
      </View>
      {!!prompt && (
        <View style={styles.column}>
          <QuestionBar question={prompt} onRemove={() => setPrompt(undefined)} />
        </View>
      )}

      <View style={styles.room}>
        <View style={[styles.frame, isWide && styles.portrait]}>
          {isText ? (
            <TextCanvas
              words={words}
              onChange={(changes) => setWords((earlier) => ({ ...earlier, ...changes }))}
              inputRef={field}
            />
          ) : (
            <MediaArea media={media} onChange={setMedia} disabled={!!stage} />
          )}
        </View>
        {meant.length > 0 && (
          <View style={[styles.column, styles.suggestions]}>
            <MentionList people={meant} onPick={mention} />
          </View>
        )}
      </View>

      <View style={styles.column}>
        {!isText && (
          <TextInput
            ref={field}
            value={caption}
            onChangeText={setCaption}
            editable={!stage}
            maxLength={MAX_STORY_CAPTION}
            aria-label={t('stories.caption')}
            placeholder={t('stories.caption')}
            placeholderTextColor={c.placeholder}
            style={styles.caption}
          />
        )}
        <Footer
          audience={audienceText(t, contactIds, privacy, ownUserId)}
          isPosting={!!stage}
          onPost={draft ? () => post(draft) : undefined}
        />
        {stage && (
          <Spoken role="status">
            <Text style={styles.stage}>{t(`stories.stage_${stage}`)}</Text>
          </Spoken>
        )}
      </View>
    </Page>
  );
}

/**
 * Shows the question that the story answers. Removing it clears `prompt` in the composer, which
 * takes the question out of the draft and also hides this bar. Nothing in the composer sets it
 * again.
 */
function QuestionBar({ question, onRemove }: { question: string; onRemove: () => void }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.questionBar}>
      <Icon name="help" size={18} color={c.accentText} />
      <Text numberOfLines={2} style={styles.line}>
        {t('stories.answering', { question })}
      </Text>
      <IconButton icon="close" size={32} label={t('stories.removeQuestion')} onPress={onRemove} />
    </View>
  );
}

interface FooterProps {
  audience: string;
  /**
   * Switches both buttons off and puts a spinner in place of the send icon.
   */
  isPosting: boolean;
  /** Missing while there is nothing to post. */
  onPost?: () => void;
}

/**
 * The two buttons follow different rules. The audience is locked only during posting, so it can be
 * changed before anything is written. Sharing needs a draft as well.
 */
function Footer({ audience, isPosting, onPost }: FooterProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Both conditions are needed. The draft still exists during posting, so `onPost` is set then and
  // would not switch the button off by itself.
  const isOff = isPosting || !onPost;
  return (
    <View style={styles.footer}>
      <Pressy
        aria-label={`${t('stories.privacy')}, ${audience}`}
        disabled={isPosting}
        onPress={() => router.navigate('/stories/privacy')}
        scaleTo={0.985}
        style={styles.audience}
      >
        <Icon name="lock" size={16} color={c.success} />
        <Text numberOfLines={1} style={styles.line}>
          {audience}
        </Text>
        <Icon name="forwardChevron" size={16} color={c.faint} />
      </Pressy>
      <Pressy
        aria-label={t('stories.share')}
        aria-busy={isPosting}
        disabled={isOff}
        onPress={onPost}
        scaleTo={0.9}
        style={[styles.post, isOff && styles.off]}
      >
        {isPosting ? <Spinner color={c.onAccent} /> : <Icon name="send" color={c.onAccent} />}
      </Pressy>
    </View>
  );
}

/**
 * Some of these numbers depend on each other. `portrait` limits the height to 440 × 16 / 9, about
 * 782, which at a ratio of 9 to 16 makes the frame at most 440 wide. The negative margin of
 * `questionBar` cancels the padding of 12 at the top of `column`. `suggestions` is positioned
 * absolutely, so the canvas keeps its size when the list appears.
 */
const useStyles = makeStyles((c, type, f) => ({
  topBar: { flexDirection: 'row', alignItems: 'center', padding: 8 },
  // The padding at the end matches the button at the start, so that the modes are centred.
  modes: { flex: 1, alignItems: 'center', paddingRight: 44 },
  column: { width: '100%', maxWidth: 520, alignSelf: 'center', gap: 10, padding: 12 },
  questionBar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    marginTop: -12,
    padding: 6,
    paddingLeft: 12,
    borderRadius: 14,
    backgroundColor: c.accentTint,
  },
  line: { ...type.label, flex: 1, color: c.text },
  room: { flex: 1, justifyContent: 'center', paddingHorizontal: 12 },
  frame: { flex: 1, overflow: 'hidden', borderRadius: 22 },
  portrait: { alignSelf: 'center', aspectRatio: 9 / 16, maxHeight: (440 * 16) / 9 },
  suggestions: { position: 'absolute', bottom: 0, paddingHorizontal: 24 },
  caption: {
    height: 48,
    paddingHorizontal: 16,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.field,
    fontFamily: f.body,
    fontSize: 15,
    color: c.text,
    outlineColor: c.accentText,
  },
  footer: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  audience: {
    flex: 1,
    height: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  post: {
    width: 52,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    backgroundColor: c.accent,
  },
  off: { opacity: 0.4 },
  stage: { ...type.caption, textAlign: 'center' },
}));
